// The parameter tables that a chip keeps in its flash.
#pragma once
#include <span>

#include "base/flash_regions.h"

// A version is three bytes, the major number last.
struct PreloadForm {
    u32 signature;
    const char *layout, *first_revision_layout;  // the template, and another for chip revision 1
    u32 region_size;
    u16 major;
    u16 ids;            // subsystem vendor and device; 0: at no fixed place
    u16 own, own_size;  // bytes that are the board's and no file's
    bool keeps_own;     // a load carries them over
};

// The serdes table has a region of its own, or is the second part of the FC board configuration.
struct SerdesForm {
    FlashRegionCode region;
    u32 signature;
    const char* layout;  // null: by the number of entries
    u32 region_size;
    u32 address, skipped;  // where it is read when the flash layout lacks it, and the bytes before it there
    u16 major, entries;
    u32 start = 0, end = 0;   // of the second part
    u32 other_start = 0;      // where some files have its signature
    u32 board_signature = 0;  // that a production line's file must have

    bool is_part() const { return region == kRegionFcBoardConfig; }
};

// Error correction is on when bit 1 of `field` and bit 0 of `second` are set.
struct FecBits {
    u16 field, second;
    bool may_be_absent = false;  // boards without this port have 0xFF in the field
};

struct ChipRegions {
    bool reads_tables = true;  // saves and versions are tried
    bool takes_serdes = true;  // so is a load for all adapters
    const PreloadForm* preload = nullptr;
    const SerdesForm* serdes = nullptr;
    bool tables_by_revision = false;  // version 3 is for chip revision 1, and the last that this takes
    FlashRegionCode jump_table = kRegionNone;
    u32 jump_signature = 0;
    std::span<const FecBits> fec = {};  // by port
    bool credit_recovery = false;
};

// clang-format off
namespace region_forms {
constexpr bool o = false, X = true;

//                                  signature   template              of revision 1           region   major ids    own bytes
inline constexpr PreloadForm Pre8Gb   {0xCABA3821, "fwarea.dat",        nullptr,                0x10000, 26,   0,     0,    0,  o};
inline constexpr PreloadForm PreKallor{0xCABA4821, "kallor_fwarea.dat", "kallor_fwarea_a0.dat", 0x40000, 50,   0,     148,  16, X};
inline constexpr PreloadForm PreFcoe  {0xCABA9130, "fwarea94.dat",      nullptr,                0x40000, 7,    10744, 128,  32, o};
inline constexpr PreloadForm PreOrvell{0xCABA9130, "fwarea94.dat",      nullptr,                0x40000, 7,    10744, 5440, 32, o};
inline constexpr PreloadForm PreTamber{0x4B4F5256, "pfwa68xx.dat",      nullptr,                0x40000, 7,    16,    5440, 32, o};

constexpr auto own = kRegionSerdesTable, part = kRegionFcBoardConfig;
//                                       signature   template                   region   address         major entries second part
inline constexpr SerdesForm Ser8Gb   {own,  0x53434656, nullptr,                   0x8000,  0x140000, 0x8000, 5, 8};
inline constexpr SerdesForm SerKallor{own,  0x53434656, nullptr,                   0x8000,  0x360000, 0x8000, 5, 8};
inline constexpr SerdesForm SerOrvell{part, 0x53434656, "serdes_table_orvell.dat", 0x3000,  0x9E0000, 0,      7, 2058, 2048, 12288, 0, 0x42434647};
inline constexpr SerdesForm SerTamber{part, 0x27534C55, "fbc68xx.dat",             0x20000, 0x9D0000, 0,      7, 4630, 4608, 60928, 65532};

inline constexpr FecBits FecOrvell[] = {{1018, 130}, {2042, 1154}};
inline constexpr FecBits FecTamber[] = {{822, 818}, {1782, 1778}, {2742, 2738, X}, {3702, 3698, X}};
}  // namespace region_forms
// clang-format on

// Chips without a table of their own are asked like the 8 Gb ones.
inline const SerdesForm& serdes_form(const ChipRegions& chip) {
    return chip.serdes ? *chip.serdes : region_forms::Ser8Gb;
}
