// A unified ROM image file: the flash contents of several R7 boards, each piece stored once. Behind the
// header stand the directory, the product table, a table for each type of piece, the pieces, and the
// scrambled strings. The header carries the digest of the directory, the directory those of the tables, and
// the tables those of the pieces.
#pragma once
#include <array>
#include <optional>
#include <string>

#include "base/bytes.h"

namespace nic {

using Digest = std::array<u8, 16>;  // MD5
Digest md5_of(base::Bytes data);

constexpr u32 kNone = 0xFFFFFFFF;  // in place of a string's offset, a row's number or an id

// Versions are packed: major in the highest byte, minor, then 16 bits of sub-version.
constexpr u32 romFileVersion() { return 0x01000002; }
std::optional<u32> string2version(std::string_view text);
std::string version2string(u32 version);

enum sectionType : u32 {
    DIR_SECT_PRODUCT_TBL,
    DIR_SECT_CRBINIT0,
    DIR_SECT_CRBINIT1,
    DIR_SECT_CRBINIT2,
    DIR_SECT_BRDCFG,
    DIR_SECT_PEGTUNE,
    DIR_SECT_BOOTLD,
    DIR_SECT_FW,
    DIR_SECT_VPD,
    DIR_SECT_PXE,
    DIR_SECT_STRING,
    DIR_SECT_INVALID,
};
constexpr sectionType kPieceTypes[] = {DIR_SECT_CRBINIT0, DIR_SECT_CRBINIT1, DIR_SECT_CRBINIT2,
                                       DIR_SECT_BRDCFG,   DIR_SECT_PEGTUNE,  DIR_SECT_BOOTLD,
                                       DIR_SECT_FW,       DIR_SECT_VPD,      DIR_SECT_PXE};
const char* getSectionString(sectionType type);

struct tableDescr {
    u32 findex;  // offset in the file
    u32 numEntries, entrySize, name;
    Digest table_md5;
};
struct fileHeader {
    tableDescr directory;
    u32 fileVer;
    u32 buildTime;  // its lowest byte is the key of the strings
    Digest md5;     // of the header while this is zero
};
struct directoryEntry {
    tableDescr tabDescr;
    u32 tabType;
};
struct dataDescr {
    u32 findex, size, name;
    Digest data_md5;
};

struct productEntry {
    static constexpr u32 kFlashable = 0x1;
    struct Piece {
        u32 idx = kNone;  // row in the table of its type
        u32 offs = 0;     // place in the flash
    };

    u32 chipName = 0, revName = 0, boardName = 0, fwType = 0, humanName = 0, vendor = 0, baseName = 0;
    u32 subsys = 0, subvend = 0, boardtype = 0, chiprev = 0, flags = 0;
    u32 biosVer = 0, releaseVer = 0, buildNum = 0, buildTime = 0;
    u32 digest_offs = 0;                      // of the board data block
    Piece pieces[17];                         // by type; the last eight are reserved
    u32 subsys_flash = 0, subvend_flash = 0;  // kNone: the board's own
    u32 pxe_enables = 0, downloadName = 0;

    Piece& piece(sectionType type) { return pieces[type - DIR_SECT_CRBINIT0]; }
    const Piece& piece(sectionType type) const { return pieces[type - DIR_SECT_CRBINIT0]; }
};
static_assert(sizeof(fileHeader) == 56 && sizeof(directoryEntry) == 36 && sizeof(dataDescr) == 28 &&
              sizeof(productEntry) == 220);

void scrambleStringSect(base::MutableBytes strings, u32 key);  // and back
std::optional<std::string> lookupString(base::Bytes strings, u32 offset);

// To standard output, under the name of the operation that met it.
void warn(const char* operation, const std::string& message);
void complain(const char* operation, const std::string& message);

}  // namespace nic
