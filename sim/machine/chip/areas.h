// Parameter areas of the flash that people save, edit and load as text. The templates of the installation
// directory are made from the same fields, so that a new card's area and its template agree.
#pragma once
#include "sim/machine/chip/chip.h"
#include "sim/machine/chip/fields.h"

namespace sim {

struct Area {
    std::vector<u8> image;
    std::vector<Field> fields;  // those with a name, in any order
};

// Each is made for a card. Without its ids and addresses, for a card of the same family, it is the template.
Area new_preload_table(const ChipFacts& chip);
constexpr u32 kNewSerdesEntries = 16;
Area new_serdes_table(const ChipFacts& chip, u32 entries = kNewSerdesEntries);
Area new_fc_configuration(const ChipFacts& chip);     // Orvell and Tamber
Area new_board_configuration(const ChipFacts& chip);  // the later converged chips
Area new_mpi_configuration(const ChipFacts& chip);    // Kallor
Area new_jump_table(const ChipFacts& chip);           // Orvell and Tamber
Area new_feature_configuration(const ChipFacts& chip);
Area new_xtb_configuration(const ChipFacts& chip);

// The addresses of a converged card's functions, in the order in which the board configuration has them.
constexpr u32 kMacEntries = 16;
std::vector<base::Mac> macs_of(const ChipFacts& chip);

}  // namespace sim
