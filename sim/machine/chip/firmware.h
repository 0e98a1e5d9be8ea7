// Firmware of the chips' processors, with the heads and sums by which it is known.
#pragma once
#include "sim/machine/chip/chip.h"

namespace sim {

// All of a region's content that is not 0xFF, by place in the region.
using Content = std::vector<Piece>;

Content new_fc_firmware(const ChipFacts& chip, const Region& region);
Content new_section(const ChipFacts& chip, const Region& region);  // start-up code of the network processor
Content new_nic_firmware(const ChipFacts& chip, const Region& region);  // and what it runs
Content new_mpi_firmware(const ChipFacts& chip, const Region& region);
Content new_phy_firmware(const ChipFacts& chip, const Region& region);

// The version in the head of FC, network or MPI firmware; empty when this is none.
std::string firmware_version(const Region& region, base::Bytes data);

// Chips of the 4 and 8 Gb lines keep the version of the whole flash image in their firmware region, and by
// themselves a copy at the end of the boot code region.
constexpr u32 kVersionMark = 0x3FFC0, kVersionMarkSize = 64;
bool has_version_mark(const ChipFacts& chip);
Piece new_version_mark(const ChipFacts& chip);

}  // namespace sim
