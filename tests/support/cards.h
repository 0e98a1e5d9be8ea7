// Cards of the simulated machine, for tests that look at single chips.
#pragma once
#include "sim/machine/chip/chip.h"

namespace support {

// A card of a kind of chip, with two ports of each protocol that it speaks.
sim::ChipFacts card(std::string family, u16 fc_device, u16 nic_device = 0, u16 iscsi_device = 0,
                    u16 subdevice = 0x0140, u8 ports = 2);

// The card that has a converged function, or the Fibre Channel function of such a chip.
sim::ChipFacts card_with(u16 device);

}  // namespace support
