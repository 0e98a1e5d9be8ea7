#include "fc/info/beacon.h"

#include "base/text.h"
#include "port/info/beacon.h"
#include "report/report.h"

namespace {

// As the port list was built with it: a command sees one state from its start to its end.
u32 listed_state(const SDMDevice& port) { return has_beacon(port) ? port.BeaconControlFlags : kNoBeacon; }

int say(int status, const char* pattern, const SDMDevice& port) {
    return report(status, base::format(pattern, port.DeviceNumber, base::to_text(port.port()).c_str()));
}

int no_beacon(const SDMDevice& port) {
    return say(kBeaconUnsupported, "Beaconing is unsupported with current HBA (Instance %u WWPN %s)!", port);
}

}  // namespace

int SetAdapterBeacon(SDMDevice& port) {
    u32 state = listed_state(port);
    if (state != SDM_BEACON_ON && state != SDM_BEACON_OFF) return no_beacon(port);

    bool turn_on = state == SDM_BEACON_OFF;
    u32 status = SDUpdateBeaconControl(port.DeviceHandle, turn_on ? SDM_BEACON_ON : SDM_BEACON_OFF);
    if (status != SDM_OK)
        return say(kBeaconFailed,
                   turn_on ? "Failed to turn on HBA beaconning (Instance %u - WWPN %s)!"
                           : "Failed to turn off HBA beaconning (Instance %u - WWPN %s)!",
                   port);
    return say(0, turn_on ? "Beacon ON (HBA instance %u WWPN %s)" : "Beacon OFF (HBA instance %u WWPN %s)",
               port);
}

int DisplayBeaconStatusOfSingleHBA(SDMDevice& port) {
    switch (listed_state(port)) {
        case SDM_BEACON_ON:
            return say(0, "HBA instance %u (WWPN %s): Beacon is ON.", port);
        case SDM_BEACON_OFF:
            return say(0, "HBA instance %u (WWPN %s): Beacon is OFF.", port);
        default:
            return no_beacon(port);
    }
}
