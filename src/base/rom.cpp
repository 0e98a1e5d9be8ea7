#include "base/rom.h"

#include "base/checksum.h"

namespace base {

namespace {
constexpr std::size_t kBlock = 512;
constexpr std::size_t kVendorMark = 28, kVendorId = 32;

// The settings begin inside their marker "MEKXP ".
std::optional<std::size_t> settings_place(Bytes rom) {
    auto marker = find(rom, "MEKXP ");
    return marker && holds(rom, *marker + 2, kBlock) ? std::optional(*marker + 2) : std::nullopt;
}

bool has_vendor_id(Bytes rom) { return holds(rom, kVendorId, 2) && text_at(rom, kVendorMark, 4) == "SVID"; }
}  // namespace

std::optional<std::vector<RomImage>> rom_chain(Bytes rom) {
    std::vector<RomImage> images;
    for (std::size_t offset = 0; holds(rom, offset, 26);) {
        Bytes rest = rom.subspan(offset);
        auto facts = part(rest, load_le16(rest, 24), 22);
        if (!facts) return std::nullopt;
        std::size_t length = load_le16(*facts, 16) * kBlock;
        images.push_back({offset, length, (*facts)[20]});
        if ((*facts)[21] & 0x80) return images;
        if (length == 0) return std::nullopt;
        offset += length;
    }
    return std::nullopt;
}

bool keep_bios_defaults(Bytes current, MutableBytes fresh) {
    auto images = rom_chain(fresh);
    if (!images) return false;
    auto settings = settings_place(current);
    for (const RomImage& place : *images) {
        if (place.code_type != 0) continue;
        auto image = part(fresh, place.offset, fresh[place.offset + 2] * kBlock);
        if (!image || image->empty()) return false;
        if (has_vendor_id(current) && has_vendor_id(*image))
            store_bytes(*image, kVendorId, current.subspan(kVendorId, 2));
        auto own = settings_place(*image);
        if (!settings || !own) continue;
        store_bytes(*image, *own, current.subspan(*settings, kBlock));
        // The byte before the last takes no part.
        image->back() = static_cast<u8>(-sum8(image->first(image->size() - 2)));
    }
    return true;
}

}  // namespace base
