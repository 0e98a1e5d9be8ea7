#include "port/info/port_query.h"

#include "base/cli_status.h"
#include "core/runtime/log.h"
#include "port/info/port_text.h"

namespace {
u32 ask(const SDMDevice& port, u8 DEVICEPORTPROPERTY::*value, const char* caller) {
    DEVICEPORTPROPERTY now{};
    u32 status = SDGetHbaDevicePortProperty(port.DeviceHandle, 0, &now);
    if (status != SDM_OK)
        VTCXLogMessage(kDebug, "SDGetHbaDevicePortProperty on HBA %u failed (%x - %s)", port.DeviceNumber,
                       status, SDGetErrorString(status));
    u32 result = status == SDM_OK ? now.*value : status;
    VTCXLogMessage(kDebug, "%s: return 0x%x", caller, result);
    return result;
}
}  // namespace

u32 GetAdapterPortState(const SDMDevice& port) {
    return ask(port, &DEVICEPORTPROPERTY::PortState, "GetAdapterPortState");
}
u32 GetAdapterConnectionMode(const SDMDevice& port) {
    return ask(port, &DEVICEPORTPROPERTY::ConnectionMode, "GetAdapterConnectionMode");
}

int GetAdapterFlashFirmwareVersion(const SDMDevice& port, std::string& version) {
    DEVICENODEPROPERTY now{};
    u32 status = SDGetHbaDeviceNodeProperty(port.DeviceHandle, &now);
    if (status != SDM_OK) {
        VTCXLogMessage(kDebug, "GetAdapterFlashFirmwareVersion: Error %x (%s)", status,
                       SDGetErrorString(status));
        return kOptionUnrecognized;
    }
    // The answer only shows that the adapter is there; the version is the one that the list was built with.
    const DEVICENODEPROPERTY& node = port.DeviceNodeProperty;
    version = node.BIValid & 1 ? three_parts(node.BIFwVersion) : "N/A";
    return 0;
}
