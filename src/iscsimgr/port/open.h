// Opening and closing a port. The open chooses the route and fills the slot.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// What the first open of a process does for all: the low-level library. The lock is held.
void set_up_once();

Status open_port(u32 instance, u32& handle);
Status close_port(Slot& port);

// A handle means the port that was opened, by its address: ISCSI_INVALID_HANDLE when another has come in its
// place. A slot that has no address yet learns it.
Status check_owner(Slot& port);

}  // namespace iscsi
