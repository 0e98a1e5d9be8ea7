// This process as a reader of a port's events. Whoever finds that nobody has fetched since its own last read
// empties the driver's queue into the shared ring; each reads the ring from its own place. The lock is held.
#pragma once
#include <span>

#include "iscsimgr/events.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status enable_events(const Slot& port, u32 interval_ms);
Status disable_events(const Slot& port, bool force);
Status read_events(const Slot& port, std::span<AenQueueEntry> events, u32& count, u32& overflow);

Status set_valid_time(const Slot& port, const AenTime* time);  // null: now
Status set_interval(const Slot& port, u32 interval_ms);

}  // namespace iscsi
