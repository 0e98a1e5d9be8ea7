// NVRAM images of FC ports: one map of their variables for the images themselves, for what the
// device-management library reads and writes in them, and for the definition files of the installation
// directory.
#pragma once
#include "sim/machine/chip/fields.h"

namespace sim {

constexpr u32 kSmallNvram = 256, kLargeNvram = 512;  // chips of the 2 Gb lines; all later ones

// Variables that are asked for by number here.
constexpr u32 kPortNameVariable = 24, kNodeNameVariable = 35, kSubvendorVariable = 127,
              kSubdeviceVariable = 128;

// An image with the values that every port starts with. Names and ids are the port's own: 0 here.
std::vector<u8> new_nvram(u32 size);
void set_checksum(base::MutableBytes image);

// The lines of a definition file, from the first byte to the last.
std::vector<Field> nvram_fields(u32 size);

}  // namespace sim
