// From which targets a port boots.
#pragma once
#include "iscsimgr/boot.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status get_boot_info(Slot& port, BootcodeInfo& info);
Status set_boot_info(Slot& port,
                     const BootcodeInfo& info);  // writes nothing when a read gives the same record

}  // namespace iscsi
