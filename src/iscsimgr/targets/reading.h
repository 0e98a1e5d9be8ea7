// Reading one target entry: as it runs, as a new one begins, as it is stored.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/targets.h"

namespace iscsi {

Status get_entry(const Slot& port, IscsiDdbEntry& entry, u32 id);
Status get_default_entry(const Slot& port, IscsiDdbEntry& entry, u32 ipv6);
Status get_initial_entry(Slot& port, IscsiDdbEntry& entry, u32 id);

struct EntryLists {
    std::span<const IscsiDdbEntry> ram, flash;
};
Status initial_entry_from(const Slot& port, const EntryLists& lists, u32& id, IscsiDdbEntry& in_ram,
                          IscsiDdbEntry& initial);

// An id, -1 when there is none, or the status of a failure.
u32 first_free_id(const Slot& port);

}  // namespace iscsi
