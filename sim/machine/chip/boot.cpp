#include "sim/machine/chip/boot.h"

#include "base/checksum.h"
#include "base/maker.h"
#include "base/rom.h"
#include "base/text.h"

namespace sim {
namespace {

constexpr u32 kUnit = 512;
constexpr u8 kLastImage = 0x80;

// Kinds of images in the order of the chain, with the card's version and the key that tells it.
struct Kind {
    base::RomCode code;
    std::string ChipFacts::*version;
    std::string_view key;
};
constexpr Kind kKinds[] = {
    {base::kRomBios, &ChipFacts::bios, "optrom"},
    {base::kRomFcode, &ChipFacts::fcode, "bi_fcode"},
    {base::kRomEfi, &ChipFacts::efi, "bi_efi"},
};

// Adapter types that a BIOS image made for many chips can be set to. For other devices there are only images
// of their own.
constexpr struct {
    u16 device;
    u8 type;
} kAdapterTypes[] = {
    {0x6410, 21}, {0x6430, 26}, {0x6440, 29}, {0x6520, 34}, {0x6540, 37}, {0x6620, 47}, {0x7810, 31},
    {0x7820, 32}, {0x7710, 41}, {0x7720, 40}, {0x9510, 49}, {0x9110, 50}, {0x9120, 51}, {0x9125, 53},
    {0x9135, 64}, {0x9140, 64}, {0x6110, 64}, {0x9150, 65}, {0x9155, 66}, {0x9160, 68}, {0x6120, 64},
    {0x6210, 64}, {0x6320, 64}, {0x6330, 64}, {0x6450, 64},
};

void store_bios_header(const ChipFacts& chip, u16 device, base::Bytes nvram, base::MutableBytes image) {
    base::store_text(image, 9, base::format("%04X", device));
    base::store_text(image, 28, "SVID");
    base::store_le16(image, 32, chip.subvendor);
    base::store_le16(image, 42, device);
    for (const auto& row : kAdapterTypes) {
        if (row.device != device) continue;
        image[20] = row.type;
        base::store_text(image, 64, "MODL");
        base::store_text(image, 68, chip.model.substr(0, 18));
    }
    base::store_text(image, 0x80, "$$CVVER$$ " + chip.bios);
    if (!nvram.empty()) {
        base::store_text(image, 0x200, "ME");
        base::store_bytes(image, 0x202, nvram);
    }
    image[image.size() - 1] = static_cast<u8>(-base::sum8(image));
}

std::vector<u8> new_image(const ChipFacts& chip, u16 device, const Kind& kind, bool last, base::Bytes nvram) {
    const bool is_bios = kind.code == base::kRomBios;
    const u8 units = is_bios ? 8 : 2;
    const u32 data = is_bios ? 0x58 : 0x1C;  // the PCI data structure
    std::vector<u8> image(units * kUnit);
    base::store_le16(image, 0, 0xAA55);
    image[2] = units;
    base::store_le16(image, 0x18, static_cast<u16>(data));
    base::store_text(image, data, "PCIR");
    base::store_le16(image, data + 4, MakerPciVendorId);
    base::store_le16(image, data + 6, device);
    base::store_le16(image, data + 10, 24);
    base::store_le16(image, data + 16, units);
    auto version = version_numbers(chip.*kind.version);
    image[data + 18] = version[1];
    image[data + 19] = version[0];
    image[data + 20] = kind.code;
    image[data + 21] = last ? kLastImage : 0;
    if (is_bios) store_bios_header(chip, device, nvram, image);
    return image;
}

}  // namespace

std::array<u8, 4> version_numbers(std::string_view text) {
    std::array<u8, 4> numbers{};
    std::size_t i = 0;
    for (const std::string& part : base::split(text, '.'))
        if (i < numbers.size()) numbers[i++] = static_cast<u8>(base::parse_number(part).value_or(0));
    return numbers;
}

std::vector<u8> new_boot_code(const ChipFacts& chip, u16 device, base::Bytes nvram) {
    std::vector<const Kind*> kinds;
    for (const Kind& kind : kKinds)
        if (!(chip.*kind.version).empty()) kinds.push_back(&kind);
    std::vector<u8> code;
    for (const Kind* kind : kinds) {
        auto image = new_image(chip, device, *kind, kind == kinds.back(), nvram);
        code.insert(code.end(), image.begin(), image.end());
    }
    return code;
}

void append_locator(std::vector<u8>& boot_code, u32 layout_table) {
    std::vector<u8> locator(16);
    base::store_text(locator, 0, "VFLT");
    base::store_le32(locator, 4, layout_table);
    base::store_le16(locator, 14, static_cast<u16>(-base::sum16(locator)));
    boot_code.insert(boot_code.end(), locator.begin(), locator.end());
}

std::vector<VersionChange> boot_versions(base::Bytes boot_code) {
    std::vector<VersionChange> versions;
    for (const Kind& kind : kKinds) versions.push_back({kind.key, ""});
    base::RomWalk walk(boot_code);
    while (auto image = walk.next())
        for (std::size_t i = 0; i < versions.size(); ++i)
            if (image->code == kKinds[i].code && versions[i].value.empty())
                versions[i].value = base::format("%u.%02u", image->major, image->minor);
    return walk.complete() ? versions : std::vector<VersionChange>();
}

}  // namespace sim
