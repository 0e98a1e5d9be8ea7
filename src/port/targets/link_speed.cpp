#include "port/targets/link_speed.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/scsi.h"
#include "core/runtime/log.h"

u32 GetFCTargetADDMA(const SDMDevice& port, const SDMTarget& target, u32& code) {
    DESTINATIONADDRESS address = scsi::address_of(target.port());
    u32 status = SDGetTargetIDMALinkSpeed(port.DeviceHandle, 0, &address, &code);
    VTCXLogMessage(kDebug, "GetFCTargetADDMA: SDGetTargetLinkSpeed returned 0x%x (%s)", status,
                   SDGetErrorString(status));
    return status;
}

int GetFCTargetLinkSpeed(const SDMDevice& port, const SDMTarget& target, u32& code) {
    int status = 0;
    if (chip_of(port).reports.target_speeds == TargetSpeeds::None) {
        VTCXLogMessage(kDebug, "GetFCTargetLinkSpeed: adDMA not supported with HBA instance %d - %s",
                       port.DeviceNumber, model_text(port).c_str());
        status = kLinkSpeedNotAvailable;
    } else if (GetFCTargetADDMA(port, target, code) != SDM_OK) {
        status = kLinkSpeedReadFailed;
    } else {
        VTCXLogMessage(kDebug,
                       "GetFCTargetLinkSpeed: Target %02X-%02X-%02X-%02X-%02X-%02X-%02X-%02X addma=0x%x Gbps",
                       NAME_BYTES(target.DiscTargetProperty.PortWWN), code);
    }
    if (status) code = 0;
    VTCXLogMessage(kDebug, "GetFCTargetLinkSpeed: return %d (speed=0x%x)", status, code);
    return status;
}
