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

std::optional<RomImage> rom_image(Bytes chain, std::size_t offset) {
    constexpr u8 kLast = 0x80;
    if (!holds(chain, offset, 26) || load_le16(chain, offset) != 0xAA55) return std::nullopt;
    auto data = part(chain, offset + load_le16(chain, offset + 24), 32);
    if (!data || find(*data, "PCIR") != 0) return std::nullopt;
    u16 device = load_le16(*data, 6);
    bool is_driver = device < 1 || device > 3;  // the others hold product data and firmware
    u8 code = (*data)[20];
    auto bytes = part(chain, offset, load_le16(*data, 16) * kBlock);
    if (!is_driver || code > kRomEfi || !bytes || bytes->empty()) return std::nullopt;
    return RomImage{offset, *bytes,      *data,       device,
                    code,   (*data)[19], (*data)[18], ((*data)[21] & kLast) != 0};
}

std::optional<RomImage> RomWalk::next() {
    if (complete_) return std::nullopt;
    auto image = rom_image(chain_, position_);
    if (!image) return std::nullopt;
    position_ += image->bytes.size();
    complete_ = image->last;
    return image;
}

bool keep_bios_defaults(Bytes current, MutableBytes fresh) {
    auto settings = settings_place(current);
    RomWalk walk(fresh);
    while (auto place = walk.next()) {
        if (place->code != kRomBios) continue;
        auto image = part(fresh, place->offset, place->bytes[2] * kBlock);
        if (!image || image->empty()) return false;
        auto own = settings_place(*image);
        bool other_vendor = has_vendor_id(current) && has_vendor_id(*image) &&
                            load_le16(current, kVendorId) != load_le16(*image, kVendorId);
        if (other_vendor) store_le16(*image, kVendorId, load_le16(current, kVendorId));
        if (settings && own) store_bytes(*image, *own, current.subspan(*settings, kBlock));
        // The byte before the last takes no part.
        if (other_vendor || (settings && own))
            image->back() = static_cast<u8>(-sum8(image->first(image->size() - 2)));
    }
    return walk.complete();
}

bool PreserveOptionROMUnusedData(MutableBytes fresh, Bytes current) {
    constexpr std::size_t kImage = 0x100000, kArea = 0x40000;
    if (fresh.size() < kImage || current.size() < kImage) return false;
    for (std::size_t start : {0x40000, 0xC0000}) store_bytes(fresh, start, current.subspan(start, kArea));
    return true;
}

}  // namespace base
