// The flash of a first-generation adapter has fixed areas: two firmware images and the boot code.
#pragma once
#include "iscsimgr/route/items.h"

namespace iscsi {

// The numbers are the driver's, for a write.
enum class FlashArea : u32 { PrimaryFirmware = 1, SecondaryFirmware = 5, BootCode = 6 };

constexpr u32 kBootCodeRoom = 0x20000, kBootRomRoom = 0x20000;
constexpr u32 firmware_room(u32 model) { return model == ISCSI_MODEL_7610 ? 0xC0000 : 0x80000; }

// What the low-level library wants in place of offset 0 when the primary firmware is read.
constexpr u32 primary_firmware_address(u32 model) { return model == ISCSI_MODEL_7610 ? 0x80000 : 0xC0000; }

// The first chunk of a firmware image.
Status cvutil_GetFLASH(const Slot& port, FlashArea area, std::vector<u8>& head);

// From the start of the area.
Status cvutil_setFlashImage(const Slot& port, FlashArea area, base::Bytes image);

}  // namespace iscsi
