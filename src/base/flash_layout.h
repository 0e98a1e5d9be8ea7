// The flash layout table: an adapter's own list of its regions, as it lies in its flash.
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "base/bytes.h"

constexpr u32 FlashLayoutAddress = 0x3F1000;  // on R7V, Orvell and Breska

struct FlashLayoutTableHeader {
    u16 fltVersion;
    u16 fltLength;  // bytes of the entries behind the header
    u16 checksum;
    u16 reserved;
};
struct FlashLayoutTableEntry {
    u8 region_code;
    u8 reserved_1;
    u8 attribute;
    u8 reserved_2;
    u32 size;
    u32 begin_address;
    u32 end_address;  // of the last byte
};
static_assert(sizeof(FlashLayoutTableHeader) == 8 && sizeof(FlashLayoutTableEntry) == 16);

namespace base {

// A table is its bytes, header first. It has as many entries as the header counts and the bytes hold.
std::vector<FlashLayoutTableEntry> flash_layout_entries(Bytes table);

// The first entry of a region. Its size and addresses are as the flash has them: not checked.
std::optional<FlashLayoutTableEntry> find_flash_region(Bytes table, u32 region_code);

// Whether the table sums to zero. The sum covers the 16 bytes behind the last entry, too. The table must hold
// a header to be asked for how many bytes that makes.
u64 flash_layout_summed(Bytes table);
bool flash_layout_is_valid(Bytes table);

// Whether the adapter has a sound table without this region. `read` fills in the bytes from its start.
bool flash_lacks_region(u32 region_code, const std::function<bool(MutableBytes table)>& read);

}  // namespace base
