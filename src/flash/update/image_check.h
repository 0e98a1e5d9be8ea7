// Whether a file suits an FC adapter of 8 Gb or less: boot code, firmware, or a whole image with both. Boot
// images that serve several boards are made fit for the adapter on the way.
#pragma once
#include <string>

#include "base/bytes.h"
#include "core/board/chip_flash.h"
#include "flash_update.h"

struct BootTarget {
    BootTarget(const SDMDevice& port, Subsystem ids);

    u16 subsystem_vendor;
    std::string model;
    std::string chip, kxp;  // "6540", "KXP6540"
};

constexpr u32 kWholeImageSize = 0x100000, kBootCodeSize = 0x40000, kBiosSize = 0x20000;

// Results are statuses: kSuccess or kFirmwareValid when the file may be written.
bool is_accepted(int result);

// A file for one region or for the whole flash. Any other region becomes the whole flash.
int validateUpdateMultibootOptionROM(const BootTarget& target, base::MutableBytes image, u32& region);
// The option ROM of a 2 Gb adapter: a file of `file_size` bytes, filled up with zeros.
int validateUpdateOptionROM(const BootTarget& target, base::MutableBytes image, std::size_t file_size,
                            u32 region);

// Firmware is known by a tag with its chip's generation, and has two segments that each sum to zero.
int validateFirmware(base::Bytes image, const std::string& kxp);

// The headers of an image in a chain, whatever it holds. 0, kImageHeaderInvalid or kImageDataInvalid.
int read_image_headers(base::Bytes chain, std::size_t offset, Pci_Data_t& data);
