// The sums by which readers of the flash know that a region holds what was written.
#include "base/checksum.h"
#include "base/rom.h"
#include "base/vpd.h"
#include "sim/machine/chip/chip.h"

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
    {{0x07, 0x09, 0x2E, 0x4F, 0x78, 0x79, 0x7A, 0x7B, 0x7C, 0x7D, 0x7E, 0x7F, 0xA2}, boot_code},
    {{0x01, 0x02, 0xA4}, fc_firmware},
    {{0x70, 0x72, 0x73}, [](base::Bytes data) { return base::sum32(data) == 0; }},
    {{0x74, 0x97}, network_firmware},
    {{0x1C}, layout_table},
    {{0x15, 0x17, 0xAA, 0xAC}, has_right_checksum},
    {{0x14, 0x16, 0x2C, 0x2D, 0x50, 0x52, 0x81, 0xD4, 0xD6, 0xD8, 0xDA}, product_data},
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
