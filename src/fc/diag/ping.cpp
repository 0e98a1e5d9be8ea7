/*
 * Asks the fabric's configuration server to ping a port or to trace the way to it. SendFCP and
 * GetFTRList each lay out one request and carry it once; poll repeats either of them while the
 * answer gives one of two busy reasons. CTDoFCPing and CTGetTraceRoutePath hand poll an Operation,
 * which says what to send and where the answer holds its token, and then turn a refused answer
 * into nothing. A trace without entries counts as a failure too.
 */
#include "fc/diag/ping.h"

#include <random>

#include "base/host.h"
#include "core/runtime/log.h"

namespace {

enum Command : u16 { kTraceRoute = 0x0400, kPing = 0x0401 };
// An entry is 36 bytes because path_entry reads 8 + 4 + 8 + 4 + 8 + 4 of them; the two have to
// change together.
constexpr std::size_t kPathCountAt = 44, kPathEntrySize = 36;
constexpr char CtVendorText[] = "Corvane ";

ct::Request request_of(Command command, std::size_t size, std::size_t answer_size) {
    constexpr u32 kRevision = 1;
    ct::Request request(ct::kConfigurationServer, command, size, answer_size);
    base::store_be32(request.bytes, ct::kPayload, kRevision);
    return request;
}

// Takes 12 bytes: two for the kind of name, two for its length and eight for the name. A name
// stored at 20 therefore ends where the next field begins, at 32.
void store_port_name(ct::Request& request, std::size_t at, const base::Wwn& name) {
    constexpr u16 kByPortName = 2;
    base::store_be16(request.bytes, at, kByPortName);
    base::store_be16(request.bytes, at + 2, static_cast<u16>(name.bytes.size()));
    base::store_bytes(request.bytes, at + 4, name.bytes);
}

struct Operation {
    std::optional<ct::Answer> (*send)(u32 handle, const base::Wwn& port_name, u32 token);
    const char* who;  // in the log
    std::size_t token_at;
    bool has_path;
};

// The last answer.
std::optional<ct::Answer> poll(const Operation& operation, u32 handle, const base::Wwn& port_name) {
    constexpr u8 kLogicalError = 3, kLogicalBusy = 5;  // the fabric says both while it is at work
    constexpr int kRepetitions = 5;
    // Drawn once, outside the loop, so that each repeat carries the token of the first request.
    // The seed is the clock, so two calls within the same second draw the same token.
    const u32 token = std::minstd_rand(static_cast<u32>(base::host::wall_clock()))() % 65536;
    for (int repeated = 0;; ++repeated) {
        std::optional<ct::Answer> answer = operation.send(handle, port_name, token);
        if (!answer) return answer;
        auto log_path_count = [&] {
            if (operation.has_path)
                CoreLogMessage(kDebug, "%s pPaths->Number_Path_Entries %d", operation.who,
                               base::load_be32(answer->bytes, kPathCountAt));
        };
        CoreLogMessage(kDebug, "%s Command Response 0x%x - Reason Code %x", operation.who, answer->code(),
                       answer->reason());
        log_path_count();
        CoreLogMessage(kDebug, "%s Got data:  iStatus:  %x.", operation.who, answer->reason());
        if (answer->reason() != kLogicalError && answer->reason() != kLogicalBusy) {
            CoreLogMessage(kDebug, "%s Got data:  token:  %x.", operation.who,
                           base::load_be32(answer->bytes, operation.token_at));
            log_path_count();
            return answer;
        }
        // Counts repeats and not sends: at most six requests go out, with five waits of a second
        // between them. The check stands before the wait, so no time is lost after the last
        // request. The busy answer is returned as it is, and the caller's accepted() decides.
        if (repeated == kRepetitions) return answer;
        base::host::wait(std::chrono::seconds(1));
    }
}

TraceRoutePathEntry path_entry(base::Bytes entry) {
    return {base::load_record<base::Wwn>(entry, 0),  base::load_record<std::array<u8, 4>>(entry, 8),
            base::load_record<base::Wwn>(entry, 12), base::load_be32(entry, 20),
            base::load_record<base::Wwn>(entry, 24), base::load_be32(entry, 32)};
}

}  // namespace

std::optional<ct::Answer> SendFCP(u32 handle, const base::Wwn& port_name, u32 token) {
    ct::Request request = request_of(kPing, 36, 20);
    store_port_name(request, 20, port_name);
    base::store_be32(request.bytes, 32, token);

    auto [status, port_known, answer] = ct::carry(handle, request);
    if (port_known && (status != HBA_STATUS_OK || !answer.accepted()))
        CoreLogMessage(kDebug, "SendFCP Command Response 0x%x - Reason Code %x, Explanation %x",
                       answer.code(), answer.reason(), answer.explanation());
    if (status == HBA_STATUS_OK) return answer;
    CoreLogMessage(kDebug, "SendFCP - Status Error %x", status);
    return std::nullopt;
}

std::optional<ct::Answer> GetFTRList(u32 handle, const base::Wwn& port_name, u32 token) {
    HBA_PORTATTRIBUTES own{};
    // The trace request names both ends of the path, this port at 20 and the target at 32, so
    // without its own name nothing is sent.
    if (u32 status = HBA_GetAdapterPortAttributes(handle, 0, &own)) {
        CoreLogMessage(kDebug, "GetFTRList - Status Error %x", status);
        return std::nullopt;
    }
    constexpr u8 kLongestPath = 50;
    ct::Request request = request_of(kTraceRoute, 68, 1884);
    store_port_name(request, 20, base::Wwn(own.PortWWN.wwn));
    store_port_name(request, 32, port_name);
    base::store_be32(request.bytes, 44, token + 1);
    base::store_text(request.bytes, 48, CtVendorText);
    base::store_u8(request.bytes, 64, kLongestPath);

    auto [status, port_known, answer] = ct::carry(handle, request);
    CoreLogMessage(kDebug, "GetFTRList - Status  %x", status);
    if (status == HBA_STATUS_OK && answer.accepted())
        CoreLogMessage(kDebug, "GetFTRList: Got %d Paths.", base::load_be32(answer.bytes, kPathCountAt));
    else
        CoreLogMessage(kDebug, "GetFTRList Command Response 0x%x - Reason Code %x - Explanation %x",
                       answer.code(), answer.reason(), answer.explanation());
    // A refusal that came with HBA_STATUS_OK is still returned, since poll needs its reason to
    // tell a busy fabric from a final no.
    if (status != HBA_STATUS_OK) return std::nullopt;
    return answer;
}

std::optional<ct::Answer> CTDoFCPing(u32 handle, const base::Wwn& port_name) {
    std::optional<ct::Answer> answer = poll({SendFCP, "CTDoFCPing: SendFCP", 16, false}, handle, port_name);
    return answer && answer->accepted() ? answer : std::nullopt;
}

std::optional<TraceRoutePathList> CTGetTraceRoutePath(u32 handle, const base::Wwn& port_name) {
    auto answer = poll({GetFTRList, "CTGetTraceRoutePath: GetFTRList", 20, true}, handle, port_name);
    TraceRoutePathList path;
    if (answer && answer->accepted())
        for (base::Bytes entry : answer->entries(kPathCountAt, kPathEntrySize))
            path.push_back(path_entry(entry));
    // Covers no answer, a refusal and an accepted answer without entries alike, so a list that is
    // returned has at least one entry.
    if (path.empty()) {
        CoreLogMessage(kDebug, "CTGetTraceRoutePath: Failed. \n");
        return std::nullopt;
    }
    CoreLogMessage(kDebug, "CTGetTraceRoutePath: END. HBA_STATUS_OK\n");
    return path;
}
