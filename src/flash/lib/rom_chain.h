// Boot code as the library looks at it: chains of PCI expansion-ROM images (base/rom.h), some with a locator
// behind.
#pragma once
#include "base/rom.h"
#include "flash/lib/boot_chips.h"
#include "flash_update.h"

namespace flash {

// For the engine and libnicmgr the walk logs its test of each image.
base::RomWalk walk_chain(BootRules rules, base::Bytes chain);

// The layout table's locator, which some chains have directly behind their last image. A chain without an end
// passes: it has failed elsewhere.
bool has_good_locator(BootRules rules, base::Bytes chain);
// The locator alone, by the rules of the engine and libnicmgr, which take its signature in any case.
bool ValidateFLTLocator(base::Bytes locator);

// base::keep_bios_defaults(), with the library's log.
bool preserve_defaults(base::Bytes current, base::MutableBytes fresh);

void log_image(const base::RomImage& image, int index);

}  // namespace flash

// Texts for logs; empty for any other value.
const char* TypeString(u8 code_type);
const char* IdentityString(u16 device);
