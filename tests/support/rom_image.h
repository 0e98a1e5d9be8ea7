// Unified ROM image files for the R7 card of the default machine, made by the library's own writer.
#pragma once
#include "nicmgr/romimage/writer.h"

namespace support {

// Three products: the card's, not to be flashed; another board's; and the card's with firmware 4.0.600.
// Tests change what they need before they write it.
struct RomImageFile {
    explicit RomImageFile(u32 firmware_size = 0x1000);

    nic::productEntry& product() { return products.back(); }
    std::vector<u8>& piece(nic::sectionType type) { return pieces.by_type[type][0].data; }
    std::vector<u8> bytes() const { return nic::unified_rom(pieces, products, strings, kBuildTime); }

    static constexpr u32 kBuildTime = 1'414'000'021, kFirmwareAt = 0x50000;
    nic::directoryList pieces;
    std::vector<nic::productEntry> products;
    nic::Strtab strings;
};

}  // namespace support
