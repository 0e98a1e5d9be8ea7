// A port's CHAP table. Nothing here may give a secret to the trace.
#pragma once
#include "iscsimgr/chap.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// `count` is the room, and afterwards the places filled.
Status get_chap_packed(const Slot& port, ChapTableEntry* entries, u32& count);
Status get_chap_in_place(Slot& port, ChapTableEntry* entries, u32& count);
Status count_chap_entries(const Slot& port, u32& count);
Status get_chap_entry(Slot& port, ChapTableEntry& entry, u32 index);

// Whether entry 0 is in use when it has only a secret.
enum class FirstEntry { MayLackName, LikeOthers };
Status set_chap_table(const Slot& port, std::span<const ChapTableEntry> entries, FirstEntry first,
                      const char* caller);
Status set_chap_entry(Slot& port, const ChapTableEntry& entry, u32 index);

}  // namespace iscsi
