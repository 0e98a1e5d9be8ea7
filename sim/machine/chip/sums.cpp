// The sums by which readers of the flash know that a region holds what was written.
#include "base/checksum.h"
#include "base/flash_regions.h"
#include "base/rom.h"
#include "base/vpd.h"
#include "sim/machine/chip/chip.h"
#include "sim/machine/chip/nvram.h"
#include "sim/machine/chip/tables.h"

namespace sim {
namespace {

bool boot_code(base::Bytes data) {
    base::RomWalk walk(data);
    while (auto image = walk.next())
        if (image->code == base::kRomBios && base::sum8(image->bytes) != 0) return false;
    const base::Bytes locator =
        data.subspan(walk.position()).first(16);  // of the layout table, on some chips
    return walk.complete() && (base::text_at(locator, 0, 4) != "VFLT" || base::sum16(locator) == 0);
}

// Two segments of big-endian words; the fourth word of each is its length in words.
bool fc_firmware(base::Bytes data) {
    for (int segment = 0; segment < 2; ++segment) {
        const u64 size = base::load_be32(data, 12) * u64{4};
        u32 sum = 0;
        for (u64 at = 0; at < size; at += 4) sum += base::load_be32(data, at);
        if (size < 16 || sum != 0) return false;
        data = data.subspan(size);
    }
    return true;
}

bool network_firmware(base::Bytes data) {
    auto image = base::part(data, 0, base::load_le32(data, 12));
    return image && base::sum32(*image) == 0;
}

bool layout_table(base::Bytes data) {
    auto table = base::part(data, 0, base::load_le16(data, 2) + 24);
    return table && base::sum16(*table) == 0;
}

bool product_data(base::Bytes data) {
    const auto last = base::find(data, "RV"), end = base::find(data, "\x78");  // readers take the first ones
    return last && end == *last + 4 && base::sum8(data.first(*end)) == 0;
}

constexpr struct {
    std::initializer_list<u8> regions;
    bool (*is_right)(base::Bytes);
} kSums[] = {
    {{kRegionFcBoot, kRegionSecondaryFcBoot, kRegionNicBoot, kRegionIscsiBoot, kRegionFunction0Boot,
      kRegionFunction1Boot, kRegionFunction2Boot, kRegionFunction3Boot, kRegionFunction4Boot,
      kRegionFunction5Boot, kRegionFunction6Boot, kRegionFunction7Boot, kRegionFcoeBoot},
     boot_code},
    {{kRegionFcFirmware, kRegionSecondaryFcFirmware, kRegionFcoeFirmware}, fc_firmware},
    {{kRegionCrbInit, kRegionBootLoader, kRegionPegTune},
     [](base::Bytes data) { return base::sum32(data) == 0; }},
    {{kRegionOldNicFirmware, kRegionNicFirmware}, network_firmware},
    {{kRegionLayoutTable}, layout_table},
    {{kRegionPrimaryImageStatus, kRegionSecondaryImageStatus}, is_image_status},
    {{kRegionNvram0, kRegionNvram1, kRegionFcoeNvram0, kRegionFcoeNvram1}, has_right_checksum},
    {{kRegionGlobalNvram},
     [](base::Bytes data) { return data.size() >= kLargeNvram && has_right_checksum(data); }},
    {{kRegionVpd0, kRegionVpd1, kRegionNicVpd0, kRegionNicVpd1, kRegionSecondaryVpd0, kRegionSecondaryVpd1,
      kRegionAdapterVpd, kRegionVpd2, kRegionVpd3, kRegionSecondaryVpd2, kRegionSecondaryVpd3},
     product_data},
};

}  // namespace

std::optional<bool> has_right_sum(u32 region, base::Bytes data) {
    for (const auto& row : kSums)
        for (u8 code : row.regions)
            if (code == region) try {
                    return row.is_right(data);
                } catch (const base::OutOfView&) {  // too short to hold its sum
                    return false;
                }
    return std::nullopt;
}

}  // namespace sim
