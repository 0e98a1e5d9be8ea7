// Target entries and CHAP entries, in the firmware's form and in the API's.
#pragma once
#include <array>

#include "base/bytes.h"
#include "iscsimgr/entries.h"

namespace iscsi {

constexpr u32 kEntrySize = 464;  // of a slot, what the firmware's entry takes
using FlashSlot = std::array<u8, 512>;

// Whether the entry's CHAP index lies in the model's table. The conversions make any other 0.
bool has_chap_index(u32 model, const IscsiDdbEntry& record);

// An entry is an IPv6 one by its options, on a model that knows IPv6.
void to_record(u32 model, base::Bytes entry, IscsiDdbEntry& record);
void to_block(u32 model, const IscsiDdbEntry& record, base::MutableBytes entry);

// All that to_record() fills.
void mergeFlashAndRAMDDB(u32 model, IscsiDdbEntry& destination, const IscsiDdbEntry& source);
// The settings that a new entry takes from the default one.
void translateDefaultDDB(IscsiDdbEntry& destination, const IscsiDdbEntry& source);

// Towards a slot in use, what the record does not carry stays as it is; any other is made anew. A record
// whose state is 0 makes a free slot.
void cvutil_SetFLASHDDBConversion(u32 model, const IscsiDdbEntry& record, FlashSlot& slot);
bool is_in_use(base::Bytes slot);
void mark_in_use(FlashSlot& slot, bool in_use);

struct FlashChapEntry {
    static constexpr u16 kInUse = 0x4092, kFree = 0xFFEE;
    ChapTableEntry entry;
    u16 word360, cookie;
};
static_assert(sizeof(FlashChapEntry) == 364);
void cvutil_sdmToIntCHAPConversion(const ChapTableEntry& entry, FlashChapEntry& stored);

}  // namespace iscsi
