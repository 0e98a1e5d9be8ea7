// The chips whose boot code is updated, and the common boot images that can be made for them. The library's
// own functions, the engine's updates and those of libnicmgr grew apart and know different ones.
#pragma once
#include <string_view>

#include "base/types.h"

namespace flash {

// Whose tables and wordings apply. Bits, so that a row can name several.
enum BootRules : u8 { kLibraryRules = 1, kEngineRules = 2, kNicRules = 4 };

struct BootChip {
    const char* name;
    // Type code of a BIOS in its Fibre Channel and FCoE form, and in its iSCSI form. 0: the image takes the
    // device id, but the patch fails.
    u8 type, iscsi_type;
    bool library_keeps_type;      // leaves the one that the image has
    u8 bios, iscsi, efi, fcode;   // who can make such an image for the chip
    u8 common_efi, common_fcode;  // and who takes it for one that serves several chips
    u16 other_fcode = 0;          // to the engine, FCode with this device id serves the chip as it is
    bool firmware = false;        // the engine checks firmware for it

    u16 device() const;
};
const BootChip* find_boot_chip(std::string_view name);  // "6440S"

// Whether FCode must be made for this chip, not for one of its generation.
bool needs_own_fcode(std::string_view chip);

// Type codes that a common BIOS must have, or must not have, to serve a chip.
struct BiosRule {
    enum Named : bool { kIs, kHas };  // the chip: by its whole text, or by a part of it
    enum Codes : bool { kOneOf, kNoneOf };
    enum Says : u8 { kNothing, kItsType, kRefusal };  // in the log

    u8 rules;
    Named named;
    const char* chips[5];
    Codes codes;
    u8 types[13];  // 0: unused
    Says says = kNothing;

    bool accepts(u8 type) const;
};
const BiosRule* find_bios_rule(BootRules rules, std::string_view chip);

}  // namespace flash
