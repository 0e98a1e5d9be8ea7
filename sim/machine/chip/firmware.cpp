#include "sim/machine/chip/firmware.h"

#include <algorithm>
#include "base/flash_regions.h"

#include "base/checksum.h"
#include "base/maker.h"
#include "base/text.h"
#include "sim/machine/chip/boot.h"

namespace sim {
namespace {

constexpr u32 kSectionSignature = u32{NicChipVendorId} << 16;
constexpr u32 kSectionHead = 32;
enum Section : u8 { StartUp, Tuning, Loader, Firmware };

// Which chips a firmware is for.
u32 family_mask(const ChipFacts& chip, u8 code) {
    if (code == kRegionFcoeFirmware) return 16;
    constexpr struct {
        std::string_view family;
        u32 mask;
    } kMasks[] = {{"fc2", 1}, {"fc4", 2}, {"fc8", 4}, {"kallor", 8}, {"orvell", 32}, {"tamber", 64}};
    for (const auto& row : kMasks)
        if (row.family == chip.family) return row.mask;
    return 0;
}

// The last word makes the big-endian words of a segment sum to zero.
void balance(base::MutableBytes segment) {
    u32 sum = 0;
    for (std::size_t i = 0; i + 4 < segment.size(); i += 4) sum += base::load_be32(segment, i);
    base::store_be32(segment, segment.size() - 4, -sum);
}

std::vector<u8> processor_head(std::string_view version, u32 supported) {
    std::vector<u8> head(36);
    auto numbers = version_numbers(version);
    base::store_bytes(head, 17, base::Bytes(numbers).first(3));
    base::store_be32(head, 32, supported);
    return head;
}

}  // namespace

bool has_version_mark(const ChipFacts& chip) { return chip.family == "fc4" || chip.family == "fc8"; }

Piece new_version_mark(const ChipFacts& chip) {
    std::vector<u8> mark(kVersionMarkSize);
    base::store_text(mark, 0, "VMBV");
    auto version = version_numbers(chip.multiboot);
    base::store_bytes(mark, 4, base::Bytes(version).first(3));
    return {kVersionMark, std::move(mark)};
}

Content new_fc_firmware(const ChipFacts& chip, const Region& region) {
    constexpr u32 kSegment = 1024;
    std::vector<u8> code(2 * kSegment);
    base::MutableBytes first = base::MutableBytes(code).first(kSegment), second(&code[kSegment], kSegment);
    auto version = version_numbers(chip.firmware);
    for (u32 i = 0; i < 3; ++i) base::store_be32(first, 16 + 4 * i, version[i]);
    base::store_be32(first, 32, family_mask(chip, region.code));
    base::store_text(first, 76,
                     base::format(" KXP%02Xxx Firmware", chip.fc.empty() ? 0 : chip.fc[0].device >> 8));
    for (base::MutableBytes segment : {first, second}) {
        base::store_be32(segment, 12, kSegment / 4);
        balance(segment);
    }
    Content content = {{0, std::move(code)}};
    if (has_version_mark(chip)) content.push_back(new_version_mark(chip));
    return content;
}

Content new_section(const ChipFacts& chip, const Region& region) {
    // The head stands at the region's end; what lies before it is not used here.
    std::vector<u8> head(kSectionHead);
    const Section kind = region.code == kRegionCrbInit   ? StartUp
                         : region.code == kRegionPegTune ? Tuning
                                                         : Loader;
    base::store_le32(head, 0, kSectionSignature | kind);
    auto version = version_numbers(chip.nicfirmware);
    base::store_bytes(head, 4, base::Bytes(version).first(3));
    base::store_le32(head, 12, region.size);
    const u32 unused_words = (region.size - kSectionHead) / 4;  // 0xFFFFFFFF, that is -1, each
    base::store_le32(head, 28, unused_words - base::sum32(head));
    return {{region.size - kSectionHead, std::move(head)}};
}

Content new_nic_firmware(const ChipFacts& chip, const Region&) {
    std::vector<u8> code(4096);
    base::store_le32(code, 0, kSectionSignature | Firmware);
    auto version = version_numbers(chip.nicfirmware);
    base::store_bytes(code, 4, base::Bytes(version).first(3));
    base::store_le32(code, 12, static_cast<u32>(code.size()));
    base::store_le32(code, 28, -base::sum32(code));
    return {{0, std::move(code)}};
}

Content new_mpi_firmware(const ChipFacts& chip, const Region&) {
    return {{0, processor_head(chip.mpi, 0x10000008)}};
}

Content new_phy_firmware(const ChipFacts&, const Region&) {
    auto head = processor_head("1.00.04", 0x20000008);
    base::store_le32(head, 0, 0x5555BBBB);
    return {{0, std::move(head)}};
}

std::string firmware_version(const Region& region, base::Bytes data) {
    auto head = base::part(data, 0, 36);
    if (!head) return "";
    u32 numbers[3];
    for (u32 i = 0; i < 3; ++i) {
        switch (region.code) {
            case 0x40:
                numbers[i] = (*head)[17 + i];
                break;
            case kRegionOldNicFirmware:
            case kRegionNicFirmware:
                numbers[i] = (*head)[4 + i];
                break;
            default:
                numbers[i] = base::load_be32(*head, 16 + 4 * i);
        }
        if (numbers[i] > 0xFF) return "";
    }
    if (std::all_of(head->begin(), head->end(), [](u8 byte) { return byte == 0xFF; })) return "";  // erased
    return base::format("%u.%02u.%02u", numbers[0], numbers[1], numbers[2]);
}

}  // namespace sim
