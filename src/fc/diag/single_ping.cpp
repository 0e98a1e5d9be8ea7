/*
 * Checks the one target that a host has named, then sends it a series of pings or trace requests
 * and sums them up in a PingOutcome. find_pinged does the checks for both entry points, with a
 * Refusals table supplying the statuses and wording of each. repeat runs the requests and watches
 * the same stop state as the longer tests, so a stop ends a series early.
 */
#include "fc/diag/single_ping.h"

#include "base/cli_status.h"
#include "base/host.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"
#include "fc/diag/ping.h"
#include "fc/diag/run.h"
#include "fc/diag/target_passes.h"
#include "port/fabric/adapter.h"
#include "port/targets/link_errors.h"
#include "port/targets/lookup.h"

namespace {

// Each of the two calls has statuses of its own for the same refusals.
struct Refusals {
    int unreachable, bad_name, no_lun;
    const char *request, *full_stop;
};
constexpr Refusals kFcRefusals = {kDiagTargetMissing, kTargetNameInvalid, kLunNotFound, "Pass-Thru Inquiry",
                                  "."};
constexpr Refusals kCtRefusals = {kCtTargetOffline, kCtTargetInvalid, kCtLunMissing, "CT command", ""};

// Gives the refusal, or nothing once target points to a present device with a LUN 0. The target
// still belongs to port.Targets. A well-formed name that no target has gives no_lun and not
// bad_name, which is kept for text that is empty or can't be read.
std::optional<PingOutcome> find_pinged(const SDMDevice& port, const std::string& text, const Refusals& says,
                                       SDMTarget*& target) {
    if (port.Targets->empty()) return {{says.unreachable, "Unable to find any target device."}};
    if (text.empty()) return {{says.bad_name, "Invalid target WWPN!"}};
    base::Wwn name;
    if (!read_typed_name(text, name.bytes)) return {{says.bad_name, "Invalid World Wide Port Name!"}};
    target = port.Targets->find(name);
    if (!target || !find_lun(*target, 0))
        return {
            {says.no_lun, base::format("Unable to send %s on selected target device (LUN 0 not available).",
                                       says.request)}};
    if (!is_present(*target))
        return {{says.unreachable, "Target " + lower_name(*target) + " is offline" + says.full_stop}};
    return std::nullopt;
}

struct Series {
    int replies = 0;
    std::optional<bool> last_answered;
    u32 elapsed_ms = 0;
};

// A negative count sends 100 requests and 0 sends none. last_answered stays empty until something
// is sent, which lets the callers tell "nothing sent" from "failed". The time covers failed
// requests too and is cut to whole milliseconds.
template <typename Request>
Series repeat(int count, bool stop_on_error, Request request) {
    Series series;
    const u64 start = base::host::now_us();
    for (int left = count < 0 ? 100 : count; left > 0 && !test_is_stopped(); --left) {
        series.last_answered = request();
        if (*series.last_answered)
            ++series.replies;
        else if (stop_on_error)
            break;
    }
    series.elapsed_ms = static_cast<u32>((base::host::now_us() - start) / 1000);
    return series;
}

PingOutcome fc_ping(const SDMDevice& port, const std::string& name, int count, bool stop_on_error) {
    SDMTarget* target = nullptr;
    if (auto refused = find_pinged(port, name, kFcRefusals, target)) return *refused;
    const Series series = repeat(count, stop_on_error, [&] { return send_fc_ping(port, *target) == SDM_OK; });
    // An empty last_answered differs from true, so a series that sent nothing fails here. Earlier
    // failures don't matter: yes, no, yes gives "2 replies" and status 0, while yes, yes, no gives
    // "Failed".
    if (series.last_answered != true) return {kFcPingFailed, "Failed"};
    return {0, base::format("%d replies in %d ms", series.replies, series.elapsed_ms), series.elapsed_ms};
}

}  // namespace

PingOutcome DiagnosticsFCPing(const SDMDevice& port, const std::string& targetWwpn, int count,
                              bool stopOnError) {
    VTCXLogMessage(kDebug, "DiagnosticsFCPing: Enter...");
    PingOutcome outcome = fc_ping(port, targetWwpn, count, stopOnError);
    VTCXLogMessage(kDebug, "DiagnosticsFCPing: return %d", outcome.status);
    return outcome;
}

// Unlike the FC ping it succeeds when it has sent nothing.
PingOutcome DiagnosticsCTCommand(const SDMDevice& port, const std::string& targetWwpn, int count,
                                 bool stopOnError, CtCommand which) {
    SDMTarget* target = nullptr;
    if (auto refused = find_pinged(port, targetWwpn, kCtRefusals, target)) return *refused;
    // Opened once, and its handle serves the whole series.
    const HbaApiAdapter adapter(port.port());
    if (!adapter) {
        VTCXLogMessage(kDebug, "DiagnosticsCTCommand: Unable to open the specified adapter:  %s",
                       adapter.name().c_str());
        return {kCtPingFailed, ""};
    }
    const bool ping = which == CtCommand::Ping;
    const Series series = repeat(count, stopOnError, [&] {
        return ping ? CTDoFCPing(adapter.handle(), target->port()).has_value()
                    : CTGetTraceRoutePath(adapter.handle(), target->port()).has_value();
    });
    // Compares with false and not with true, so an empty last_answered passes as a success.
    if (series.last_answered == false) return {ping ? kCtPingFailed : kCtTraceFailed, "Failed"};
    return {0, "Success", series.elapsed_ms};
}
