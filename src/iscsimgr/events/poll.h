// A thread for each port that reads its events and hands them to the host's callback.
#pragma once
#include "iscsimgr/events.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status start_poll(const Slot& port, u32 interval_ms, AenCallback callback);  // the lock is held

// Returns when the callback will not be called again; the callback itself may stop its poll. The lock must
// not be held, because the thread may be waiting for it.
void stop_poll(const Slot& port);

}  // namespace iscsi
