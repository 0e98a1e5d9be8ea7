// All target entries of a port: as lists, and as a map of their ids.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/targets.h"

namespace iscsi {

// Entries are stored from list[count] on. Those found before a failure stay.
Status list_ram_entries(const Slot& port, std::span<IscsiDdbEntry> list, u32& count);
Status list_flash_entries(Slot& port, std::span<IscsiDdbEntry> list, u32& count);  // counts beyond the room

Status map_target_ids(Slot& port, std::span<u8> map);

}  // namespace iscsi
