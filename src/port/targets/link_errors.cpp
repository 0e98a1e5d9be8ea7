#include "port/targets/link_errors.h"

#include "base/text.h"
#include "core/model/scsi.h"
#include "core/runtime/log.h"

u32 read_link_errors(const SDMDevice& port, const SDMTarget& target, STATISTICS& counters) {
    DESTINATIONADDRESS address = scsi::address_of(target.port());
    const u32 status = SDGetPortStatisticsFC(port.DeviceHandle, 0, &address, &counters);
    if (status != SDM_OK)
        VTCXLogMessage(kDebug, "Debug: Unable to query target (%s) for pre link test status (0x%x) (%s)",
                       lower_name(target).c_str(), status, SDGetErrorString(status));
    return status;
}

const char* link_query_failure(u32 status) {
    return status == SDM_MAILBOX_FAILED ? "Device has been removed" : "Get link stats failed";
}

std::string link_query_detail(u32 status, const char* when) {
    const std::string what = status == SDM_MAILBOX_FAILED
                                 ? link_query_failure(status)
                                 : base::format("Unable to query target for %slink status", when);
    return what + base::format(" (0x%x) (%s)", status, SDGetErrorString(status));
}

std::string target_absent(const SDMTarget& target) {
    return "Target (" + lower_name(target) + ") not present. Skipping...";
}

std::string lower_name(const SDMTarget& target) { return base::lower(base::to_text(target.port())); }
