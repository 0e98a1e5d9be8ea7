// Writes a unified ROM image file.
#pragma once
#include <vector>

#include "nicmgr/romimage/format.h"

namespace nic {

// Strings end to end, the empty one first. Equal strings are stored again.
struct Strtab {
    std::vector<u8> strbuf = {0};
};
u32 enter_str_table(std::optional<std::string_view> text, Strtab& strings);  // its offset; kNone for none

// A product with its strings in another table, and without pieces.
productEntry makeDuplicateProductEntry(const productEntry& product, base::Bytes old_strings,
                                       Strtab& new_strings);

struct dataSection {
    sectionType type;
    std::string fileName;
    std::vector<u8> data;
};
struct directoryList {
    std::array<std::vector<dataSection>, DIR_SECT_INVALID> by_type;
};
u32 directoryListInsert(directoryList& pieces, dataSection piece);  // the row by which products name it

std::vector<u8> unified_rom(const directoryList& pieces, const std::vector<productEntry>& products,
                            Strtab strings, u32 buildTime);
bool dumpUnifiedRom(const directoryList& pieces, const std::vector<productEntry>& products,
                    const Strtab& strings, const std::string& path, u32 buildTime);

}  // namespace nic
