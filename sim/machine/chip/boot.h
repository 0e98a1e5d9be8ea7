// Boot code: a chain of expansion ROM images, one for each kind of host firmware.
#pragma once
#include "sim/machine/chip/chip.h"

namespace sim {

// The numbers of a version text: "8.05.44" gives 8, 5, 44, 0.
std::array<u8, 4> version_numbers(std::string_view text);

// Images of the kinds whose version the card has, made for one PCI device. With `nvram`, the BIOS image
// carries the settings that a port goes back to.
std::vector<u8> new_boot_code(const ChipFacts& chip, u16 device, base::Bytes nvram = {});

// Behind the last image of some chips stands where the table of the flash layout lies.
void append_locator(std::vector<u8>& boot_code, u32 layout_table);

// Versions of the images, by the keys of an `fcport` record; empty for kinds that are missing. Nothing when
// this is no whole chain.
std::vector<VersionChange> boot_versions(base::Bytes boot_code);

}  // namespace sim
