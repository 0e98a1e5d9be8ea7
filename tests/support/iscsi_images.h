// Image files for iSCSI adapters of the first generation: 7610, 7620 and 7630. Each is good for its model.
#pragma once
#include <string_view>
#include <vector>

#include "base/bytes.h"

namespace support {

// `model` is a model code, 0x7620 for one.
std::vector<u8> iscsi_firmware(u32 model, std::string_view version = "5.1.2.3", u32 size = 100000);
std::vector<u8> iscsi_boot_rom(u32 model, u32 size = 40000);
// A BIOS image of version 2.7, with the text "2.07 of the generator", and an EFI image for any of them.
std::vector<u8> iscsi_boot_code(u32 model, u32 size_of_each = 0x6000);

}  // namespace support
