// Reading the copies of a port's settings block.
#pragma once
#include "iscsimgr/records/init_block.h"

namespace iscsi {

Status read_running_acb(const Slot& port, InitBlock& block);
Status read_stored_block(const Slot& port, InitBlock& block, u32 options = 0);  // as an item, on either route

Status get_acb(Slot& port, AddressControlBlock& record);

// For who needs port.acbNotSupported: a port that has not told it yet is asked.
Status learn_address_block(Slot& port);

}  // namespace iscsi
