// Whether the failover driver keeps statistics.
#include "base/guard.h"
#include "core/driver/failover.h"
#include "core/runtime/at_work.h"
#include "core/runtime/log.h"
#include "hbacli/host.h"

// Only the first adapter's driver is asked; mode 1 ends the statistics.
int CoreFOSetParameters(int mode) {
    const BackgroundTurn turn;
    return base::guarded(-1, [&] {
        if (GetDeviceList().empty()) return -1;
        const SDMDevice& device = *GetDeviceList()[0];
        if (!(device.DeviceStateFlags & (kTargetFailover | kLunFailover))) return -1;
        FOPARAMS parameters{};
        if (u32 status = ISDFoGetSysParams(device.DeviceHandle, &parameters, 0)) {
            VTCXLogMessage(kInfo, "ISDFoGetSysParams: Unable to query system paramters (0x%x) (%s)", status,
                           SDGetErrorString(status));
            return -1;
        }
        u32 wanted = mode == 1 ? 0 : 2;
        if (parameters.Flags == wanted) return 0;
        parameters.Flags = wanted;
        u32 status = ISDFoSetSysParams(device.DeviceHandle, &parameters, 0);
        if (status)
            CoreLogMessage(kError, "ISDFoSetSysParams: Unable to update system paramters (0x%x) (%s)", status,
                           SDGetErrorString(status));
        return status ? -1 : 0;
    });
}
int CoreFOStopStatistics() { return CoreFOSetParameters(1); }
