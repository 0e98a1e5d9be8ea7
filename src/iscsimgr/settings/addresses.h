// A port's settings block: reading its copies, changing them, going back to the defaults.
#pragma once
#include "iscsimgr/records/init_block.h"

namespace iscsi {

Status get_running_settings(Slot& port, InitFwControlBlock& record);
Status get_stored_settings(Slot& port, InitFwControlBlock& record);
Status get_default_settings(const Slot& port, InitFwControlBlock& record);

// These write only a block that has changed.
Status store_settings(const Slot& port, InitFwControlBlock& record);
Status set_acb(Slot& port, AddressControlBlock& record, u32 copies);

Status disable_acb(const Slot& port);

Status get_boot_dhcp(Slot& port, BootcodeDhcpSettings& record);
Status set_boot_dhcp(const Slot& port, BootcodeDhcpSettings& record);

// The masks' bits are the firmware's.
Status restore_defaults_without_acb(Slot& port, u32 blocks, u32 fields);
Status restore_defaults_with_acb(Slot& port, u32 blocks, u32 fields1, u32 fields2);

}  // namespace iscsi
