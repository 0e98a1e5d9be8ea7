#pragma once
#include <algorithm>

#include "base/outside/sdm.h"

// Which port of its board an FC function is, from 1.
inline int board_port(const CHIPPROPERTY& chip) {
    // Functions 4 and 5 tell nothing here: on converged adapters they are no FC functions.
    constexpr int kByFunction[8] = {1, 2, 1, 2, 0, 0, 1, 2};
    return std::max<int>(chip.PortNumber, kByFunction[chip.PciSlotNumber & 7]);
}
