#include "port/info/beacon.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/adapters.h"
#include "core/runtime/log.h"

bool has_beacon(const SDMDevice& port) {
    return chip_traits(port).beacon && !isNorletRackholdHBA(&port) && !isMezzHBA(&port) &&
           !isVirtualPortHBA(&port) && !isFCOeHBA(&port);
}

u32 GetAdapterBeaconStatus(const SDMDevice& port, u32& state) {
    state = kNoBeacon;
    if (!has_beacon(port)) return 0;
    state = kBeaconUnknown;
    u32 status = SDGetBeaconControl(port.DeviceHandle, &state);
    if (status != SDM_OK) VTCXLogMessage(kDebug, "SDGetBeaconControl: %s", SDGetErrorString(status));
    if (state != SDM_BEACON_ON && state != SDM_BEACON_OFF && state != kNoBeacon) state = kBeaconUnknown;
    return status;
}

u32 UpdateAdapterBeacon(const SDMDevice& port, u32 wanted) {
    u32 state = kBeaconUnknown;
    GetAdapterBeaconStatus(port, state);
    if (state != SDM_BEACON_ON && state != SDM_BEACON_OFF) return kBeaconUnsupported;
    if (state == wanted || (wanted != SDM_BEACON_ON && wanted != SDM_BEACON_OFF)) return 0;
    return SDUpdateBeaconControl(port.DeviceHandle, wanted) == SDM_OK ? 0 : 242;
}

u32 GetAdapterBeaconState(const SDMDevice& port) {
    const AdapterEntry* entry = FindAdapterInAdapterListBySDMDevice(&port);
    return entry ? entry->BeaconStatus : SDM_BEACON_OFF;
}

int UpdateAdapterBeaconState(const SDMDevice& port, u32 state) {
    AdapterEntry* entry = FindAdapterInAdapterListBySDMDevice(&port);
    if (!entry) return kBeaconFailed;
    entry->BeaconStatus = state;
    return 0;
}
