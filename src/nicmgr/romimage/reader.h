// Reads a unified ROM image file. Nothing is handed out before its digest is checked; what fails says why on
// standard output.
#pragma once
#include <vector>

#include "nicmgr/romimage/format.h"

namespace nic {

struct romDirectory {
    base::Bytes romimage;
    fileHeader fhdr;
    std::vector<directoryEntry> directory;
};

std::optional<romDirectory> readDirectory(base::Bytes romimage);
const directoryEntry* findDirectoryEntry(const romDirectory& rdir, sectionType type);
std::optional<std::vector<productEntry>> readProductTable(const romDirectory& rdir);
std::optional<std::vector<dataDescr>> readDataTable(const romDirectory& rdir, sectionType type);
std::optional<std::vector<u8>> readStringTable(const romDirectory& rdir);

// Directory, products and strings: where every use of a file begins.
struct UnifiedRom {
    romDirectory rdir;
    std::vector<productEntry> products;
    std::vector<u8> strings;

    std::string text(u32 offset) const { return lookupString(strings, offset).value_or("(null)"); }
};
std::optional<UnifiedRom> open_unified_rom(base::Bytes romimage, const char* operation);

// The row of a product's piece, and its bytes: none for a product without a piece of the type.
std::optional<dataDescr> find_piece(const UnifiedRom& rom, const productEntry& product, sectionType type);
std::optional<base::Bytes> readDataSection(const UnifiedRom& rom, const productEntry& product,
                                           sectionType type);

}  // namespace nic
