// The flash-update library's way to the flash of an iSCSI function.
#pragma once
#include "base/converged.h"
#include "flash_update.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

void cvfuISCSIInit();  // adds the callbacks, unless they are there

// What that library hands back to the callbacks: the address of a handle.
class FlashPortId {
  public:
    explicit FlashPortId(const Slot& port) : handle_(port.device()) { cvfuISCSIInit(); }
    operator void*() { return &handle_; }

  private:
    u32 handle_;
};

Status cnaCVFUStatusToIscsiMgrStatus(CVFU_STATUS status);

// As the chip tells it, else by the firmware region that the flash has; 0 when neither says.
u32 chip_revision(Slot& port, const char* caller);

}  // namespace iscsi
