// The flash of an R7 board holds a digest of each of its 64 sectors, at the start of the board data block.
#pragma once
#include "nicmgr/chip/regions.h"
#include "nicmgr/chip/serial_flash.h"
#include "nicmgr/romimage/format.h"

namespace nic {

constexpr u32 kSectors = 64, kR7FlashSize = kSectors * kFlashSector;
constexpr u32 flashSectorNum(u32 offset) { return offset < kR7FlashSize ? offset / kFlashSector : kNone; }
constexpr u32 kBoardSector = flashSectorNum(kR7BoardData);
constexpr u32 digest_slot(u32 sector) { return sector * sizeof(Digest); }  // in the board data block

template <typename Image>
auto sector_of(Image& image, u32 sector) {
    return std::span(image).subspan(sector * kFlashSector, kFlashSector);
}

// Renews all digests of an image, in the form that the flash holds.
void write_all_md5_to_mem(base::MutableBytes image);

// Whether the sectors of the flash agree with the digests in it; those that do not are named on standard
// error.
bool is_sector_intact(SerialFlash& flash, u32 sector);
bool is_flash_intact(SerialFlash& flash);

// One line on standard output, which is overwritten as the work goes on.
void show_progress_percent(u32 total, u32 done, bool final = false);

}  // namespace nic
