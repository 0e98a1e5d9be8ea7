#include "nicmgr/romimage/product_image.h"

#include "base/text.h"
#include "nicmgr/chip/r7.h"
#include "nicmgr/romimage/digests.h"

namespace nic {

namespace {
// The versions of the format that brought a field.
constexpr u32 kWithFlashIds = 0x01000001, kWithPxeEnables = 0x01000002;

// In the board data block the major number is the lowest byte.
u32 repacked(u32 version) { return version << 16 | (version >> 16 & 0xFF) << 8 | version >> 24; }

// A product image has its digests back to front. The flasher renews them in the flash's own form.
void store_digest(base::MutableBytes block, u32 slot, base::Bytes sector) {
    Digest digest = md5_of(sector);
    std::ranges::reverse(digest);
    base::store_bytes(block, digest_slot(slot), digest);
}

bool place_pieces(base::MutableBytes image, const UnifiedRom& rom, const productEntry& product,
                  std::array<base::Bytes, DIR_SECT_INVALID>& pieces) {
    bool all_placed = true;
    for (sectionType type : kPieceTypes) {
        if (product.piece(type).idx == kNone) continue;
        const auto bytes = readDataSection(rom, product, type);
        if (!bytes || !base::holds(image, product.piece(type).offs, bytes->size())) {
            all_placed = false;  // the others are still looked at, so that all damage is told
            continue;
        }
        base::store_bytes(image, product.piece(type).offs, *bytes);
        pieces[type] = *bytes;
    }
    return all_placed;
}

u32 subsystem_ids(const productEntry& product, u32 file_version) {
    if (file_version >= kWithFlashIds && product.subsys_flash != kNone && product.subvend_flash != kNone)
        return product.subsys_flash << 16 | product.subvend_flash;
    return product.subsys << 16 | product.subvend;
}
}  // namespace

std::optional<u32> getFirmwareVersion(base::Bytes firmware) {
    constexpr std::size_t kTail = 17;
    constexpr std::string_view kTag = "REV=";
    if (firmware.size() < kTail) return 0;
    const std::string_view tail(reinterpret_cast<const char*>(firmware.last(kTail).data()), kTail);
    for (std::size_t at = tail.find(kTag, 1); at != tail.npos; at = tail.find(kTag, at + 1)) {
        if (tail[at - 1] == '_') continue;  // the end of another tag's name
        if (const auto version = string2version(tail.substr(at + kTag.size()))) return repacked(*version);
        complain(__func__, "string2version failure");
        return std::nullopt;
    }
    return 0;
}

bool buildProductImage(base::MutableBytes image, const UnifiedRom& rom, const productEntry& product) {
    std::ranges::fill(image, 0xFF);
    std::array<base::Bytes, DIR_SECT_INVALID> pieces;
    if (!place_pieces(image, rom, product, pieces)) return false;
    if (product.piece(DIR_SECT_BOOTLD).idx == kNone || product.piece(DIR_SECT_FW).idx == kNone) return false;
    const auto version = getFirmwareVersion(pieces[DIR_SECT_FW]);
    const auto block = base::part(image, product.digest_offs, board_block::kSize);
    if (!version || !block) return false;

    base::store_bytes(image, (kSectors - 1) * kFlashSector, sector_of(image, 0));
    const u32 own_sector = flashSectorNum(product.digest_offs);
    base::store_bytes(*block, digest_slot(own_sector), Digest());
    for (u32 sector = 0; sector < kSectors; ++sector)
        if (sector != own_sector) store_digest(*block, sector, sector_of(image, sector));

    const u32 file_version = rom.rdir.fhdr.fileVer;
    base::store_le32(*block, board_block::kBootLoaderSize, static_cast<u32>(pieces[DIR_SECT_BOOTLD].size()));
    base::store_le32(*block, board_block::kFirmwareVersion, *version);
    base::store_le32(*block, board_block::kFirmwareSize, static_cast<u32>(pieces[DIR_SECT_FW].size()));
    base::store_le32(*block, board_block::kBuildNumber, product.buildNum);
    if (file_version >= kWithPxeEnables)
        base::store_le32(*block, board_block::kPxeEnables, product.pxe_enables);
    base::store_le32(*block, board_block::kSubsystemIds, subsystem_ids(product, file_version));
    base::store_le32(*block, board_block::kBootVersion, repacked(product.biosVer));
    store_digest(*block, kBoardSector, sector_of(image, own_sector));
    return true;
}

bool genUnifiedFlash(base::Bytes romimage, base::MutableBytes image, const BoardIdentity& board) {
    const auto rom = open_unified_rom(romimage, __func__);
    if (!rom) return false;
    for (const productEntry& product : rom->products)
        if (product.subsys == board.subsys && product.subvend == board.subvend &&
            product.chiprev == board.chiprev && product.boardtype == board.boardtype &&
            (product.flags & productEntry::kFlashable))
            return buildProductImage(image, *rom, product);
    warn(__func__,
         base::format("Flashable product not found : subsys=0x%04x subvend=0x%04x chiprev=0x%x brdtype=0x%x.",
                      board.subsys, board.subvend, board.chiprev, board.boardtype));
    return false;
}

}  // namespace nic
