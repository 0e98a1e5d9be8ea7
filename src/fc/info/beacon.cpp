#include "fc/info/beacon.h"

#include "base/text.h"
#include "core/runtime/log.h"
#include "port/info/beacon.h"
#include "report/report.h"

namespace {

// As the port list was built with it: a command sees one state from its start to its end.
u32 listed_state(const SDMDevice& port) {
    u32 state = has_beacon(port) ? port.BeaconControlFlags : kNoBeacon;
    VTCXLogMessage(kDebug, "HBA instance %u: beacon state 0x%x", port.DeviceNumber, state);
    return state;
}

int say(int status, const char* pattern, const SDMDevice& port) {
    return report(status, base::format(pattern, port.DeviceNumber, base::to_text(port.port()).c_str()));
}

}  // namespace

int SetAdapterBeacon(SDMDevice& port) {
    BeaconOutcome outcome = switch_beacon_over(port, listed_state(port));
    return report(outcome.status, outcome.message);
}

int DisplayBeaconStatusOfSingleHBA(SDMDevice& port) {
    switch (listed_state(port)) {
        case SDM_BEACON_ON:
            return say(0, "HBA instance %u (WWPN %s): Beacon is ON.", port);
        case SDM_BEACON_OFF:
            return say(0, "HBA instance %u (WWPN %s): Beacon is OFF.", port);
        default:
            return say(kBeaconUnsupported, kNoBeaconText, port);
    }
}
