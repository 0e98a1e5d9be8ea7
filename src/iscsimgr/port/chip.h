// Which chip and board a port is. All that later depends on the model hangs on what this writes into the
// slot.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/properties.h"

namespace iscsi {

Status get_chip_property(Slot& port, HbaChipProperty& chip);

std::string board_name(Slot& port);  // which updates write into the boot code

// Sets the slot's model code, also for an adapter that the feature bits then refuse.
Status cvutil_GetHbaModel(Slot& port);
Status get_type(Slot& port, u32& type);

Status get_chip_type(const Slot& port, u8 (&text)[4]);
std::string chip_type_or_none(const Slot& port);  // "N/A" when it cannot be read

}  // namespace iscsi
