// PCI expansion ROMs: boot code regions and files hold a chain of images, one for each kind of system
// firmware.
#pragma once
#include <optional>
#include <vector>

#include "base/bytes.h"

namespace base {

struct RomImage {
    std::size_t offset, length;
    u8 code_type;  // 0 x86 BIOS
};

// Nothing when an image has no length or its headers lie outside.
std::optional<std::vector<RomImage>> rom_chain(Bytes rom);

// Carries what belongs to the adapter from its current boot code into the BIOS images of a new one: the
// subsystem vendor id and the BIOS settings that its user has made. Without them the new ones stay. False for
// a broken chain.
bool keep_bios_defaults(Bytes current, MutableBytes fresh);

}  // namespace base
