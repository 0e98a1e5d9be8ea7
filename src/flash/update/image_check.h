// Whether a file suits an FC adapter of 8 Gb or less: boot code, firmware, or a whole image with both. Boot
// images that serve several boards are made fit for the adapter on the way.
#pragma once
#include <array>
#include <string>

#include "base/rom.h"
#include "core/board/board.h"
#include "core/board/subsystem.h"
#include "flash_update.h"

struct BootTarget {
    BootTarget(const SDMDevice& port, Subsystem ids);

    u16 vendor, subsystem_vendor;
    std::string model;
    std::string chip, kxp;  // "6540", "KXP6540"
};

constexpr u32 kWholeImageSize = 0x100000, kBootCodeSize = 0x40000, kBiosSize = 0x20000;
constexpr u32 kFirmwareOffset = 0x80000, kLargestFirmware = 0x40000;  // in a whole image

// Results are statuses: kSuccess or kFirmwareValid when the file may be written.
bool is_accepted(int result);

// A file for one region or for the whole flash. Where firmware can be checked alone, that of a whole image is
// checked, too.
int validateUpdateMultibootOptionROM(const BootTarget& target, base::MutableBytes image, u32 region);
// The option ROM of a 2 Gb adapter: a file of `file_size` bytes, filled up with zeros.
int validateUpdateOptionROM(const BootTarget& target, base::MutableBytes image, std::size_t file_size,
                            u32 region);

// Firmware begins with two segments. Nothing when they do not lie whole in the file.
std::optional<std::array<base::Bytes, 2>> firmware_segments(base::Bytes image);

// Firmware is known by a tag with its chip's generation, and has two segments that each sum to zero.
int validateFirmware(base::Bytes image, const std::string& kxp);

// Why a chain of option ROMs ends before its last image: 0, kImageHeaderInvalid or kImageDataInvalid.
int broken_chain(const base::RomWalk& walk);
