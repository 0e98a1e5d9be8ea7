// Files to flash for the cards of a simulated machine. They bring newer versions than the default machine
// has: 9.01.02 of every component, and 5.02.07 of the whole.
#pragma once
#include "sim/machine/description.h"
#include "tests/support/image_builder.h"

namespace support {

sim::ChipFacts chip_of_card(sim::Description& machine, std::string_view card);

// For a converged or Tamber card: what its file holds, for a test to change.
ImageSpec multiboot_spec(const sim::ChipFacts& chip);

// "image": what `-b` takes, be it a BIOS, a whole image of 1 MB or a multiboot file. "boot", "fw", "fcoe":
// boot code, FC firmware or FCoE firmware alone. A card for iSCSI alone has "fw", "boot" and "rom".
// Throws std::invalid_argument where there is no such file.
std::vector<u8> file_for(const sim::ChipFacts& chip, std::string_view kind = "image");

}  // namespace support
