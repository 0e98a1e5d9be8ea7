// Writing a target entry to the firmware's RAM and to flash.
#pragma once
#include "base/outside/iscsi_driver.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/records/entry.h"
#include "iscsimgr/targets.h"

namespace iscsi {

Status set_entry(Slot& port, const IscsiDdbEntry& entry, u32 id);
Status set_entry_in_flash(Slot& port, const IscsiDdbEntry& entry, u32 id);
Status reserve_id(Slot& port, const IscsiDdbEntry& entry, u32 id);

// ISCSI_INVALID_PARAMETER for an entry that lives in RAM only, which is no failed step.
Status flash_step(Slot& port, const IscsiDdbEntry& entry, u32 id, u8& failed_steps);

// An entry in the firmware's form, and as the low-level library takes it.
FlashSlot slot_of(const Slot& port, const IscsiDdbEntry& entry, const FlashSlot& stored = {});
RamDdbRecord library_record(const IscsiDdbEntry& entry, u32 id, const FlashSlot& slot);

}  // namespace iscsi
