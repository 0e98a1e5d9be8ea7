/*
 * Runs one pass of a test over the targets of a port and returns a result for each one tested. The
 * four entry points give each_target a function for a single target; it skips excluded targets,
 * wraps each of the others in a Trial and collects the results. A typical trial checks that the
 * target is present, reads its link errors, sends its requests and reads the link errors again.
 * The caller's TargetTest is passed by reference and carries the error flag, the pattern, the
 * baselines and the adapter index from target to target and from pass to pass.
 */
#include "fc/diag/target_passes.h"

#include "base/host.h"
#include "base/text.h"
#include "core/model/scsi.h"
#include "core/runtime/log.h"
#include "fc/diag/exclusions.h"
#include "fc/diag/ping.h"
#include "fc/diag/run.h"
#include "port/fabric/adapter.h"
#include "port/targets/link_errors.h"
#include "port/targets/lookup.h"

namespace {

enum ResultCode : u32 { kPassed = 0, kFailed = 42, kMiscompared = 43, kAbsent = 44 };
constexpr i32 kLargestBuffer = 128;
constexpr char kNoBufferTest[] = "R/W Buffer not supported";

std::string status_words(u32 status) { return base::format("(0x%x) (%s)", status, SDGetErrorString(status)); }

// One target in one pass.
struct Trial {
    // Made anew for each target. The three references reach the caller's objects, so a flag or
    // pattern changed through them outlives the trial; only result is its own.
    const SDMDevice& port;
    SDMTarget& target;
    TargetTest& test;
    RWBufferTestResult result{};

    scsi::Lun lun() const { return {port.DeviceHandle, target.port(), 0}; }

    // Whether request number `sent`, from 0, is to go out.
    bool wants(int sent) const {
        // A continuous request has a count of 0, so 100 requests stand for one pass over a target.
        // A count of 5 allows numbers 0 to 4.
        return sent < (test.request.continuous ? 100 : test.request.test_count) && !test_is_stopped();
    }

    // Replaces what an earlier call has set, so the last verdict wins. It leaves result_code
    // alone, which stays kFailed unless pass() or the caller changes it.
    void end(TargetStatus status, const std::string& text, const std::string& message) {
        result.status = status;
        base::set_field(result.status_text, text);
        base::set_field(result.message, message);
    }
    void pass(const std::string& text) {
        end(kTargetPassed, text, "");
        result.result_code = kPassed;
    }

    // The caller picks the status, as the tests differ: the FC ping reports kTargetNotPresent,
    // while the others keep kTargetPassed and show the absence only in result_code and the texts.
    bool is_there(TargetStatus otherwise) {
        if (is_present(target)) return true;
        end(otherwise, kTargetAbsent, target_absent(target));
        result.result_code = kAbsent;
        test.g_bDiagErr = true;
        return false;
    }

    // On a failed query this has already written the verdict, so callers just return. Only a
    // failure before the test raises g_bDiagErr.
    std::optional<LinkErrors> link_errors(bool before) {
        STATISTICS read{};
        const u32 status = read_link_errors(port, target, read);
        if (status == SDM_OK)
            return {
                {read.LinkFailureCount, read.LossOfSyncCount, read.LossOfSignalCount, read.InvalidCRCCount}};
        end(kTargetQueryFailed,
            before || status == SDM_MAILBOX_FAILED ? link_query_failure(status) : "Failed",
            link_query_detail(status, before ? "pre-test " : "post-test "));
        test.keep_pattern();
        test.g_bDiagErr |= before;
        return std::nullopt;
    }

    bool read_errors_before() {
        const std::optional<LinkErrors> errors = link_errors(true);
        if (errors) result.link = *errors;
        return errors.has_value();
    }

    // Queries only while the status is still kTargetPassed, so an earlier failure keeps its own
    // text. False means that a verdict already stands. On success result.link changes from a
    // reading to the rise since before, which is a copy and so stays whole when the caller passes
    // result.link itself.
    bool read_errors_since(const LinkErrors before) {
        const std::optional<LinkErrors> now =
            result.status == kTargetPassed ? link_errors(false) : std::nullopt;
        if (now)
            result.link = {now->link_failures - before.link_failures, now->loss_of_sync - before.loss_of_sync,
                           now->loss_of_signal - before.loss_of_signal,
                           now->invalid_crc - before.invalid_crc};
        return now.has_value();
    }

    // Needs read_errors_before first, which leaves the starting counts in result.link. If
    // invalid_crc was 7 and is now 9, the rise is 2 and the target gets kLinkErrors.
    void judge_link() {
        if (!read_errors_since(result.link)) return;
        const LinkErrors& rise = result.link;
        if (rise == LinkErrors{}) return pass("Success");
        end(kLinkErrors, "Error ",
            base::format("\tLnkFailure: %d SyncLoss: %d SignalLoss: %d InvalidCRC: %d\n", rise.link_failures,
                         rise.loss_of_sync, rise.loss_of_signal, rise.invalid_crc));
    }
};

// The request's list ends at the first empty id, and without the 'D' marker it is not read at all.
// In both cases the list of disabled devices is still asked.
bool is_excluded(const SDMTarget& target, const DiagTestRequest& request) {
    for (const auto& id : request.excluded_port_ids) {
        if (request.excluded_marker != 'D' || base::PortId(id).empty()) break;
        if (base::PortId(id) == target.port_id()) return true;
    }
    return FindDeviceInDisableDiagList(target.port());
}

RWBufferTestResultList each_target(const SDMDevice& port, TargetTest& test, void (*exercise)(Trial&)) {
    RWBufferTestResultList list;
    for (const auto& target : *port.Targets) {
        if (is_excluded(*target, test.request)) continue;
        test.broken_off = test_is_stopped();
        if (test.broken_off) break;
        // After an error on an earlier target the pattern that was in use is held on to, if the
        // policy is to loop on errors.
        if (test.g_bDiagErr) test.keep_pattern();
        Trial trial = {port, *target, test};
        RWBufferTestResult& result = trial.result;
        result.port_id = target->port_id();
        // 0xFFFF marks a target without a loop id; the number of its port id is reported instead.
        result.loop_id =
            target->TargetLoopID != 0xFFFF ? target->TargetLoopID : port_id_number(result.port_id);
        result.node_name = target->node();
        result.port_name = target->port();
        // The trial starts as failed in code and text but with the status kTargetPassed, because
        // read_errors_since takes its second reading only under that status. A test has to call
        // pass() to turn the code into kPassed.
        result.result_code = kFailed;
        trial.end(kTargetPassed, "Failed", "");
        exercise(trial);
        // A target has not passed a test that was broken off.
        test.broken_off = test_is_stopped() && result.status == kTargetPassed;
        // A target that had already failed when the stop came is still reported.
        if (!test.broken_off) list.append(result);
    }
    return list;
}

// The buffer test.

void buffer_command_failed(Trial& trial, const scsi::Answer& answer, bool writing) {
    if (!writing && answer.check())
        VTCXLogMessage(kWarning, "DiagRWBufferTest: Sense Key:  0x%x, asc:  0x%x, ascq:  0x%x.", answer.key,
                       answer.code, answer.qualifier);
    if (answer.illegal_request()) {
        // Remembered in the target itself, so that test_buffer skips it in later passes and sends
        // no more commands that it rejects.
        trial.target.TargetAbilityFlags &= ~kTargetBufferTest;
        trial.end(kNoBufferCommands, kNoBufferTest,
                  writing ? "SCSI Cmd WRITE_DATA_BUFF is not supported on target"
                          : "DiagRWBufferTest: SCSI Cmd READ_DATA_BUFF is not supported on target");
    } else if (writing) {
        trial.end(kWriteBufferFailed, "Write buffer failed",
                  "Unable to send Pass-Thru WRITE_DATA_BUFF on target " + status_words(answer.status));
    } else {
        trial.end(kReadBufferFailed, "Read buffer failed ",
                  "Unable to send Pass-Thru READ_DATA_BUFF on target (" + lower_name(trial.target) + ") " +
                      status_words(answer.status));
    }
}

// Logs whole groups of eight bytes only: of 12 bytes the last four are compared but not logged.
// The result keeps the data of the latest mismatch, while miscompares counts them all.
void note_miscompare(Trial& trial, base::Bytes sent, base::Bytes received) {
    for (std::size_t at = 0; at + 8 <= sent.size(); at += 8) {
        VTCXLogMessage(kDebug, "*** Send Test Pattern %zu *** (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)",
                       at / 8, NAME_BYTES(&sent[at]));
        VTCXLogMessage(kDebug, "*** Recv Test Pattern %zu *** (%02x-%02x-%02x-%02x-%02x-%02x-%02x-%02x)",
                       at / 8, NAME_BYTES(&received[at]));
    }
    ++trial.result.miscompares;
    trial.result.data_length = static_cast<u32>(sent.size());
    base::store_bytes(trial.result.received, 0, received);
    trial.test.g_bDiagErr = true;
}

void write_and_read_back(Trial& trial) {
    // Relies on the clamp in DiagnosticsReadWriteBufferTest; a negative size would turn into a
    // huge one in the cast.
    std::vector<u8> sent(static_cast<std::size_t>(trial.test.request.data_size)), received(sent.size());
    repeat_pattern(trial.test.request.pattern, sent);
    for (int pairs = 0; trial.wants(pairs); ++pairs) {
        base::store_bytes(trial.result.expected, 0, sent);
        if (auto answer = scsi::write_buffer(trial.lun(), sent); !answer.good())
            return buffer_command_failed(trial, answer, true);
        if (auto answer = scsi::read_buffer(trial.lun(), received); !answer.good())
            return buffer_command_failed(trial, answer, false);
        // A mismatch doesn't end the loop, unlike a command that fails.
        if (received != sent) note_miscompare(trial, sent, received);
    }
}

void test_buffer(Trial& trial) {
    if (!trial.is_there(kTargetPassed)) return;
    if (!(trial.target.TargetAbilityFlags & kTargetBufferTest)) {
        VTCXLogMessage(kDebug, "Debug: Skipping Target (%s) R/W buffer test not supported.",
                       lower_name(trial.target).c_str());
        return trial.end(kNoBufferCommands, kNoBufferTest,
                         "Cmd READ/WRITE DATA_BUFF is unsupported on target");
    }
    if (!trial.read_errors_before()) return;
    write_and_read_back(trial);
    trial.judge_link();
    // Comes last so that wrong data outweighs the verdict on the link, and also a command that
    // failed after a mismatch.
    if (trial.result.miscompares == 0) return;
    trial.end(kDataMiscompare, "Data mis-compare", "Data mis-compare occurred");
    trial.result.result_code = kMiscompared;
}

// The pings. Link errors do not fail an FC ping.

void ping_target(Trial& trial) {
    if (!trial.is_there(kTargetNotPresent) || !trial.read_errors_before()) return;
    // try_emplace keeps the first reading of each target, so the rise counts from the first pass
    // and not from this one: with 3 errors then and 5 now, it is 2. The key is the target's
    // address, so targets must stay in place as long as the baselines are used.
    const LinkErrors baseline =
        trial.test.baselines.try_emplace(&trial.target, trial.result.link).first->second;
    const u64 start = base::host::now_us();
    int replies = 0;
    for (; trial.wants(replies); ++replies)
        if (u32 error = send_fc_ping(trial.port, trial.target))
            return trial.end(kTargetQueryFailed, "Failed",
                             base::format("FCping failed on target (%s) Error=0x%x (%s)",
                                          lower_name(trial.target).c_str(), error, SDGetErrorString(error)));
    // A failed ping has returned by now, so replies is also the number of pings sent.
    const u64 elapsed_ms = (base::host::now_us() - start) / 1000;
    if (trial.read_errors_since(baseline))
        trial.pass(base::format("%d replies in %lu ms", replies, elapsed_ms));
}

// The adapter index is looked up once and kept in the test for later targets and passes, while the
// adapter is opened for each request. If opening fails, the index is dropped so that the next
// request looks it up again. That failure uses up one request but doesn't end the loop; its
// verdict stays even if later requests succeed, since judge_link then takes no second reading.
template <auto kAsk>
void ask_fabric(Trial& trial, const char* request_name) {
    if (!trial.is_there(kTargetPassed) || !trial.read_errors_before()) return;
    std::optional<u32>& index = trial.test.adapter_index;
    for (int sent = 0; trial.wants(sent); ++sent) {
        if (!index) index = SDGetHBAAPIIndexUsingSDMIndex(trial.port.port());
        std::optional<HbaApiAdapter> adapter;
        if (index) adapter.emplace(*index);
        if (!adapter || !*adapter) {
            index.reset();
            trial.end(kAdapterNotOpened, "Failed!",
                      "Unable to open the specified adapter:  " + (adapter ? adapter->name() : ""));
        } else if (!kAsk(adapter->handle(), trial.target.port())) {
            // kAsk says only whether it succeeded, so the -1 stands in for an error code and
            // prints as 0xffffffff.
            return trial.end(kFabricRequestFailed, "Failed!",
                             base::format("Unable to send %s to target (0x%x)!", request_name, -1));
        }
    }
    trial.judge_link();
}

}  // namespace

// Only kRandomPattern makes the buffer test draw new bytes, so changing the type is enough to have
// later passes send the same ones.
void TargetTest::keep_pattern() {
    if (request.on_error == kLoopOnError && request.pattern_type == kRandomPattern)
        request.pattern_type = kKeptPattern;
}

// The named patterns have no form here: they send the request's eight bytes.
RWBufferTestResultList DiagnosticsReadWriteBufferTest(const SDMDevice& port, TargetTest& test) {
    DiagTestRequest& request = test.request;
    if (request.data_size > kLargestBuffer)
        VTCXLogMessage(kDebug, "DiagnosticsReadWriteBufferTest: Modified data size to %d (Max)\n",
                       kLargestBuffer);
    // Changes the caller's request, so later passes and printouts see the clamped size: 4 becomes
    // 8 and 2048 becomes 128.
    request.data_size = std::clamp(request.data_size, 8, kLargestBuffer);
    // Drawn before the walk, so all targets of a pass get the same bytes.
    if (request.pattern_type == kRandomPattern) request.pattern = GenerateRandomPattern();
    return each_target(port, test, test_buffer);
}

RWBufferTestResultList DiagnosticsFCPingTest(const SDMDevice& port, TargetTest& test) {
    return each_target(port, test, ping_target);
}

// each_target takes a plain function pointer, so the lambda must not capture anything.
RWBufferTestResultList DiagnosticsCTPingTest(const SDMDevice& port, TargetTest& test) {
    return each_target(port, test, [](Trial& trial) { ask_fabric<CTDoFCPing>(trial, "CT Ping"); });
}

// Only whether a path came back counts here; the switches on it are not reported.
RWBufferTestResultList DiagnosticsCTFabricTraceRouteTest(const SDMDevice& port, TargetTest& test) {
    return each_target(port, test, [](Trial& trial) { ask_fabric<CTGetTraceRoutePath>(trial, "CT FTR"); });
}

// SDM_OK, the success value, must be zero: ping_target takes any other status as an error. Sense
// data goes to the log only, as the caller gets just the status.
u32 send_fc_ping(const SDMDevice& port, const SDMTarget& target) {
    const scsi::Answer answer = scsi::ping({port.DeviceHandle, target.port(), 0});
    if (answer.check())
        VTCXLogMessage(kDebug, "FC ping: Sense Key:  0x%x, asc:  0x%x, ascq:  0x%x.", answer.key, answer.code,
                       answer.qualifier);
    return answer.status;
}
