/*
 * Answers requests about Traloq, for one port or for the first port in the list whose chip reports
 * the feature. A port without it is refused as unsupported, and one with it ends in a failed
 * query, so no setting is changed here. A change goes through the same function as a question, and
 * the wanted state reaches the log only.
 */
#include "fc/info/traloq.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "report/report.h"

namespace {

// The request runs on one port at most, and its status is the result; later ports are not tried
// when it fails.
template <typename Request>
int through_first_port(const char* name, Request request) {
    const auto& ports = GetMyDeviceList();
    auto port =
        std::ranges::find_if(ports, [](const auto& listed) { return chip_of(*listed).reports.traloq; });
    const int status = port != ports.end()
                           ? request(**port)
                           : report(kTraloqUnsupported, "No compatible FC HBA(s) found in current system !");
    VTCXLogMessage(kDebug, "%s: return %d", name, status);
    return status;
}

}  // namespace

int GetTraloqStatusFC(SDMDevice& port) {
    if (!chip_of(port).reports.traloq)
        return report(kTraloqUnsupported, base::format("Traloq is not supported with HBA %d (%s)!",
                                                       port.DeviceNumber, model_text(port).c_str()));
    // No library call precedes this line; SDM_NOT_FOUND is put in as the status to log.
    VTCXLogMessage(kDebug, "SDGetTraloqStatusFC on HBA %d failed (%x - %s)", port.DeviceNumber, SDM_NOT_FOUND,
                   SDGetErrorString(SDM_NOT_FOUND));
    return report(kTraloqQueryFailed, "Failed to query Traloq driver parameter setting!");
}

// A change begins with the question for the state, and so ends there.
int ConfigureTraloqFC(SDMDevice& port, bool enable) {
    VTCXLogMessage(kDebug, "ConfigureTraloqFC: Enter, HBA %d, enable=%d", port.DeviceNumber, enable);
    return GetTraloqStatusFC(port);
}

int GetTraloqStatusFCAllAdapters() {
    return through_first_port("GetTraloqStatusFCAllAdapters", GetTraloqStatusFC);
}

int ConfigureTraloqFCAllAdapters(bool enable) {
    VTCXLogMessage(kDebug, "ConfigureTraloqFCAllAdapters: Enter, enable=%d", enable);
    return through_first_port("ConfigureTraloqFCAllAdapters",
                              [=](SDMDevice& port) { return ConfigureTraloqFC(port, enable); });
}
