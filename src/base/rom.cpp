#include "base/rom.h"

#include "base/checksum.h"
#include "base/text.h"

namespace base {

namespace {
constexpr std::size_t kBlock = 512;
constexpr std::size_t kVendorMark = 28, kVendorId = 32;

// The settings begin inside their marker "MEKXP ".
std::optional<std::size_t> settings_place(Bytes rom) {
    const auto marker = find(rom, "MEKXP ");
    return marker && holds(rom, *marker + 2, kBlock) ? std::optional(*marker + 2) : std::nullopt;
}

bool has_vendor_id(Bytes rom) { return holds(rom, kVendorId, 2) && text_at(rom, kVendorMark, 4) == "SVID"; }

RomFault read_image(Bytes chain, std::size_t offset, RomLog log, std::optional<RomImage>& image) {
    constexpr u8 kLast = 0x80;
    if (!holds(chain, offset, 26)) return RomFault::NoHeader;
    if (log) log(false, format("IsThisPciImage: 0x%x%x", chain[offset], chain[offset + 1]).c_str());
    if (load_le16(chain, offset) != 0xAA55) return RomFault::NoHeader;
    if (log) log(false, "IsThisPciImage: PCI header OK");
    auto data = part(chain, offset + load_le16(chain, offset + 24), 32);
    if (!data || find(*data, "PCIR") != 0) return RomFault::NoData;
    if (log) log(false, "IsThisPciImage: PCI signature OK");
    auto bytes = part(chain, offset, load_le16(*data, 16) * kBlock);
    if (!bytes || bytes->empty()) return RomFault::Cut;
    image = RomImage{offset,      *bytes,      *data,       load_le16(*data, 4),       load_le16(*data, 6),
                     (*data)[20], (*data)[19], (*data)[18], ((*data)[21] & kLast) != 0};
    return RomFault::None;
}

void take_over(Bytes current, MutableBytes bios) {
    const auto settings = settings_place(current), own = settings_place(bios);
    const bool keeps_settings = own && has_bios_defaults(current);
    bool other_vendor = has_vendor_id(current) && has_vendor_id(bios) &&
                        load_le16(current, kVendorId) != load_le16(bios, kVendorId);
    if (other_vendor) store_le16(bios, kVendorId, load_le16(current, kVendorId));
    if (keeps_settings) store_bytes(bios, *own, current.subspan(*settings, kBlock));
    // The byte before the last takes no part.
    if (other_vendor || keeps_settings) bios.back() = static_cast<u8>(-sum8(bios.first(bios.size() - 2)));
}
}  // namespace

std::optional<RomImage> RomWalk::step(bool drivers_only) {
    std::optional<RomImage> image;
    if (complete_) return image;
    read_image(chain_, position_, log_, image);
    if (drivers_only && image && !image->is_driver()) image.reset();
    if (log_) log_(false, format("IsThisPciImage: return %d", image.has_value()).c_str());
    if (!image) return image;
    position_ += image->bytes.size();
    complete_ = image->last;
    return image;
}

RomFault RomWalk::fault() const {
    std::optional<RomImage> image;
    return complete_ ? RomFault::None : read_image(chain_, position_, nullptr, image);
}

// They end with a checksum. A write that was cut in their midst has left an erased one.
bool has_bios_defaults(Bytes rom) {
    constexpr u32 kErased = 0xFFFFFFFF;
    const auto settings = settings_place(rom);
    return settings && load_le32(rom, *settings + kBlock - sizeof(u32)) != kErased;
}

bool keep_bios_defaults(Bytes current, MutableBytes fresh, RomLog log) {
    const char* which = "initial";
    auto refuse = [&](std::size_t size) {
        log(true, format("Skipping %s image with length %zu.\n", which, size).c_str());
        return false;
    };
    RomWalk walk(fresh);
    for (; const auto image = walk.next_any(); which = "next") {
        if (!image->is_driver() || image->code != kRomBios) continue;
        std::size_t size = image->bytes[2] * kBlock;
        log(false, format("%s BIOS Image size is %zu.\n", which, size).c_str());
        auto bios = part(fresh, image->offset, size);
        if (!bios || bios->empty()) return refuse(size);
        take_over(current, *bios);
    }
    return walk.complete() || refuse(0);
}

bool PreserveOptionROMUnusedData(MutableBytes fresh, Bytes current) {
    constexpr std::size_t kImage = 0x100000, kArea = 0x40000;
    if (fresh.size() < kImage || current.size() < kImage) return false;
    for (std::size_t start : {0x40000, 0xC0000}) store_bytes(fresh, start, current.subspan(start, kArea));
    return true;
}

}  // namespace base
