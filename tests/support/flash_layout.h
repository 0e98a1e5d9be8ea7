// A board whose flash lacks a region: its layout table does not list it.
#pragma once
#include "base/flash_layout.h"
#include "base/flash_regions.h"

inline void unlist_region(base::MutableBytes flash, u32 region) {
    const base::MutableBytes table = flash.subspan(FlashLayoutAddress);
    std::size_t entry = sizeof(FlashLayoutTableHeader);
    while (table[entry] != region) entry += sizeof(FlashLayoutTableEntry);
    table[entry] = kRegionNone;
    constexpr std::size_t kChecksum = offsetof(FlashLayoutTableHeader, checksum);
    base::store_le16(table, kChecksum,
                     static_cast<u16>(base::load_le16(table, kChecksum) + region - kRegionNone));
}
