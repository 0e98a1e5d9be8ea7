#include "base/flash_layout.h"

#include "base/checksum.h"

namespace base {

namespace {
constexpr u64 kHeader = sizeof(FlashLayoutTableHeader), kEntry = sizeof(FlashLayoutTableEntry);
}

std::vector<FlashLayoutTableEntry> flash_layout_entries(Bytes table) {
    if (!holds(table, 0, kHeader)) return {};
    const u64 length =
        std::min<u64>(load_record<FlashLayoutTableHeader>(table).fltLength, table.size() - kHeader);
    std::vector<FlashLayoutTableEntry> entries;
    for (u64 i = 0; i < length / kEntry; ++i)
        entries.push_back(load_record<FlashLayoutTableEntry>(table, kHeader + i * kEntry));
    return entries;
}

std::optional<FlashLayoutTableEntry> find_flash_region(Bytes table, u32 region_code) {
    for (const FlashLayoutTableEntry& entry : flash_layout_entries(table))
        if (entry.region_code == region_code) return entry;
    return std::nullopt;
}

u64 flash_layout_summed(Bytes table) {
    return (kHeader + load_record<FlashLayoutTableHeader>(table).fltLength + kEntry) / 2 * 2;
}

bool flash_layout_is_valid(Bytes table) {
    if (!holds(table, 0, kHeader)) return false;
    const auto summed = part(table, 0, flash_layout_summed(table));
    return summed && sum16(*summed) == 0;
}

bool flash_lacks_region(u32 region_code, const std::function<bool(MutableBytes)>& read) {
    std::vector<u8> table(4096);
    return read(table) && flash_layout_is_valid(table) && !flash_layout_entries(table).empty() &&
           !find_flash_region(table, region_code);
}

}  // namespace base
