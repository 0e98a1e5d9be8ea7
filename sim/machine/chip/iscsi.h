// The iSCSI side of a chip: what a port is set to, which targets it knows, how it logs in.
#pragma once
#include "sim/machine/chip/firmware.h"

namespace sim {

std::vector<u8> new_init_block(const IscsiFunction& port);

// Blocks of the ports, in the regions of converged chips (both ports) and in the rows of older ones (one
// each).
Content new_init_blocks(const ChipFacts& chip, const Region& region);
Content new_target_slots(const ChipFacts& chip, const Region& region);
Content new_chap_table(const ChipFacts& chip, const Region& region);
Content new_iscsi_parameters(const ChipFacts& chip, const Region& region);
Content new_iscsi_defaults(const ChipFacts& chip, const Region& region);

// Firmware of the first generation.
Content new_iscsi_firmware(const ChipFacts& chip, const Region& region);

}  // namespace sim
