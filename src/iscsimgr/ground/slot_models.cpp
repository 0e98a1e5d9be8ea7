#include "iscsimgr/ground/slot_models.h"

#include "iscsimgr/ground/trace.h"

namespace iscsi {

bool cvutil_IsCV7xxxCard(const Slot& port) {
    TRACE(kDetails,
          "cvutil_IsCV7xxxCard: DevInst=%d; Model=0x%x; DevID=0x%x; PortCnt=%d; PortNum=%d; FunctID=%d\n",
          port.device(), port.hbaModel.get(), port.DeviceID, port.PhysPortCount.get(), port.physicalPortNum,
          port.pciFunctionNum);
    return is_first_generation(port.hbaModel);
}

std::optional<u32> UtilGetModelFromTDRDevice(u32 low_level_handle) {
    const Slot* port = UtilGetISCSIMGRDeviceFromTDRDevice(low_level_handle);
    return port ? std::optional(port->hbaModel.get()) : std::nullopt;
}

bool UtilIsiSCSIGen2TDRChipSupported(u32 low_level_handle) {
    const u32 model = UtilGetModelFromTDRDevice(low_level_handle).value_or(kUnknownModel);
    return model == kUnknownModel || is_converged(model);
}

}  // namespace iscsi
