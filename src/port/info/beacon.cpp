#include "port/info/beacon.h"

#include "base/cli_status.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/log.h"

namespace {

bool is_board_with_beacon(const SDMDevice& port) {
    return !isNorletRackholdHBA(port) && !isMezzHBA(port) && !isVirtualPortHBA(port) && !isFCOeHBA(port);
}

u32 read_beacon(const SDMDevice& port, u32& state) {
    state = kBeaconUnknown;
    u32 status = SDGetBeaconControl(port.DeviceHandle, &state);
    if (status != SDM_OK) VTCXLogMessage(kDebug, "SDGetBeaconControl: %s", SDGetErrorString(status));
    if (state != SDM_BEACON_ON && state != SDM_BEACON_OFF && state != kNoBeacon) state = kBeaconUnknown;
    return status;
}

}  // namespace

bool has_beacon(const SDMDevice& port) { return chip_of(port).beacon && is_board_with_beacon(port); }

u32 GetAdapterBeaconStatus(const SDMDevice& port, u32& state) {
    state = kNoBeacon;
    return has_beacon(port) ? read_beacon(port, state) : 0;
}

u32 beacon_to_locate(const SDMDevice& port) {
    if (!is_board_with_beacon(port) || (!chip_of(port).beacon && !isR7VHBA(port))) return kNoBeacon;
    u32 state;
    const u32 status = read_beacon(port, state);
    if (status == SDM_NOT_SUPPORTED) return kNoBeacon;
    return status == SDM_OK ? state : kBeaconUnknown;
}

BeaconOutcome switch_beacon_over(const SDMDevice& port, u32 state) {
    auto outcome = [&port](int status, const char* pattern) {
        return BeaconOutcome{status,
                             base::format(pattern, port.DeviceNumber, base::to_text(port.port()).c_str())};
    };
    if (state != SDM_BEACON_ON && state != SDM_BEACON_OFF) return outcome(kBeaconUnsupported, kNoBeaconText);
    bool turn_on = state == SDM_BEACON_OFF;
    if (SDUpdateBeaconControl(port.DeviceHandle, turn_on ? SDM_BEACON_ON : SDM_BEACON_OFF) != SDM_OK)
        return outcome(kBeaconFailed, turn_on ? "Failed to turn on HBA beaconning (Instance %u - WWPN %s)!"
                                              : "Failed to turn off HBA beaconning (Instance %u - WWPN %s)!");
    return outcome(kSuccess,
                   turn_on ? "Beacon ON (HBA instance %u WWPN %s)" : "Beacon OFF (HBA instance %u WWPN %s)");
}

u32 UpdateAdapterBeacon(const SDMDevice& port, u32 wanted) {
    u32 state = kBeaconUnknown;
    GetAdapterBeaconStatus(port, state);
    bool stays = (state == SDM_BEACON_ON && wanted != SDM_BEACON_OFF) ||
                 (state == SDM_BEACON_OFF && wanted != SDM_BEACON_ON);
    BeaconOutcome outcome = stays ? BeaconOutcome{} : switch_beacon_over(port, state);
    if (!stays) VTCXLogMessage(kDebug, "%s", outcome.message.c_str());
    VTCXLogMessage(kDebug, "UpdateAdapterBeacon: returnVal=%d\n", outcome.status);
    return static_cast<u32>(outcome.status);
}
