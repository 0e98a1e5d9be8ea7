// Reading one target entry from the firmware's RAM, and what the driver adds to it.
#pragma once
#include "base/outside/iscsi_driver.h"
#include "iscsimgr/entries.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// On either route. A free id is read like any other, with state 0. `in_use` counts all entries of the port.
// When `entry` comes marked as disabled, the firmware's refusal is no failure.
Status cvutil_GetDDBEntryPassthru(const Slot& port, IscsiDdbEntry& entry, u32 id, u32& in_use);

// The same as the firmware has it, for the id of `record`.
Status read_ram_entry(const Slot& port, bool disabled, RamDdbRecord& record);

Status count_entries(const Slot& port, u32& count);

Status get_discovered_portal(const Slot& port, u32 id, DiscPortalProperty& portal);
Status get_discovered_node(const Slot& port, u32 id, DiscNodeProperty& node);

}  // namespace iscsi
