// Data of a card's ports: settings, product data, transceivers.
#pragma once
#include "sim/machine/chip/chip.h"

namespace sim {

// An FC port's NVRAM image; without a port the defaults, which hold no more of the card than its ids.
std::vector<u8> new_port_nvram(const ChipFacts& chip, const FcFunction* port);

// Vital product data of the card. The short form names the card but no versions.
enum class Vpd : u8 { Long, Short };
std::vector<u8> new_vpd(const ChipFacts& chip, Vpd form = Vpd::Long);

// Both pages of a transceiver's memory (SFF-8472).
std::vector<u8> new_transceiver(const ChipFacts& chip, const FcFunction& port);

// The address of an FCoE function is a part of its port name.
base::Mac mac_of(const FcFunction& port);

}  // namespace sim
