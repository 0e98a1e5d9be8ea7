// The version of the whole flash image that an adapter holds. 4 and 8 Gb chips keep it in a block of their
// firmware region, later ones in the VPD.
#pragma once
#include <array>
#include <optional>
#include <string>

#include "base/bytes.h"
#include "core/board/device.h"

using ImageVersion = std::array<u8, 3>;

// The version in a block; nothing without its signature.
constexpr std::size_t kVersionBlockSize = 64;
std::optional<ImageVersion> getMBImageVersionInFirmware(base::Bytes block);

// 0, kVportUnsupported, or kFlashRegionReadFailed. The version is 0.0.0 where there is no block.
int getMBImageVersionInFirmwareFromAdapter(const SDMDevice& port, ImageVersion& version);

// As it is shown: "2.14.06" from a block, "021406" from the VPD.
int read_image_version(const SDMDevice& port, std::string& text);

// The digits of the first of the keywords that the VPD has. 0, or the status of the last look-up.
int vpd_image_version(const SDMDevice& port, std::string& digits,
                      const std::array<const char*, 3>& keywords = {"RM", "VV", "V9"});
