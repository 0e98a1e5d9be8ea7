// The slots in flash from which a port loads its target entries.
#pragma once
#include <functional>

#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/records/entry.h"

namespace iscsi {

constexpr u32 kSlotsOfChunk = 32;

// The slot of an entry is its id, whatever its link says. Entries behind the last slot live in RAM alone.
inline bool has_slot(const Slot& port, u32 id) { return i64{id} < port.maxFlashDDBs.get(); }

// Converged chips reach their slots by flash address, unless the host wants the driver to find them.
bool slots_are_raw_flash(const Slot& port);
Status read_raw_slots(Slot& port, u32 first, base::MutableBytes slots);
Status write_raw_slot(Slot& port, u32 index, const FlashSlot& slot);

// By their numbers.
Status cvutil_GetSpecifiedFLASHDDBs(const Slot& port, base::MutableBytes slots, u32 first);
Status cvutil_SetOneFLASHDDB(const Slot& port, base::Bytes slot, u32 index);
Status read_all_slots(const Slot& port, u8* slots);
Status write_first_slots(const Slot& port, const u8* slots);
// The result of a write that has ended with `status`, whichever way it took (route/settle.h).
Status settle_slot(Status status, const Slot& port, u32 index, const FlashSlot& old, const FlashSlot& fresh);

// By the low-level library's own calls for stored entries. It has a mode for reading and one for changing.
bool library_reads_slots(const Slot& port);
bool library_writes_slots(const Slot& port);
u32 library_read_mode();
u32 library_write_mode();
Status read_library_slot(const Slot& port, u32 index, IscsiDdbEntry& entry);

// Visits those in use among the first `slots`, reading whole chunks of raw flash. `caller` names the lines of
// the trace.
Status walk_slots(Slot& port, u32 slots, const char* caller,
                  const std::function<void(u32 index, base::Bytes slot)>& visit);

}  // namespace iscsi
