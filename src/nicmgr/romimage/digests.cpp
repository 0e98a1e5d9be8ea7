#include "nicmgr/romimage/digests.h"

#include <atomic>
#include <cstdio>

#include "base/names.h"
#include "nicmgr/chip/r7.h"

namespace nic {

namespace {
constexpr u32 kPxeSector = 61;
constexpr u32 kBlockInSector = kR7BoardData % kFlashSector;

// The flash keeps a digest as four words, each with its first byte in the highest place. Its own inverse.
Digest in_flash_form(Digest digest) {
    for (auto word = digest.begin(); word != digest.end(); word += 4) std::reverse(word, word + 4);
    return digest;
}

// The sector of the digests is hashed without its own.
Digest md5_sector(u32 sector, base::Bytes content) {
    if (sector != kBoardSector) return md5_of(content);
    std::vector<u8> masked(content.begin(), content.end());
    base::store_bytes(masked, kBlockInSector + digest_slot(kBoardSector), Digest());
    return md5_of(masked);
}

// Some tools store the build number, and the word behind it, after they have made the digests.
Digest md5_without_build_number(std::vector<u8> content) {
    base::store_le64(content, kBlockInSector + board_block::kBuildNumber, ~u64{0});
    return md5_sector(kBoardSector, content);
}

void write_sector_md5_to_mem(base::MutableBytes image, u32 sector) {
    base::store_bytes(image, kR7BoardData + digest_slot(sector),
                      in_flash_form(md5_sector(sector, sector_of(image, sector))));
}

void print_hex(const Digest& digest) { std::printf("%s\n", base::hex_pairs(digest, "").c_str()); }

// A board without boot code has zero there, and no digest of that sector. False only then.
bool check_pxe_signature(SerialFlash& flash) {
    std::array<u8, 4> word;
    if (flash.cv_r7_get_tkm_flash_block(kPxeSector * kFlashSector, word) == CV_OK)
        return base::load_le32(word, 0) != 0;
    std::fprintf(stderr, "rom_fast_read failed\n");
    return true;
}
}  // namespace

void write_all_md5_to_mem(base::MutableBytes image) {
    for (u32 sector = 0; sector < kSectors; ++sector) {
        if (sector == kBoardSector) continue;
        write_sector_md5_to_mem(image, sector);
        show_progress_percent(kSectors, sector);
    }
    write_sector_md5_to_mem(image, kBoardSector);  // it covers all the others
    show_progress_percent(kSectors, kSectors, true);
}

bool is_sector_intact(SerialFlash& flash, u32 sector) {
    std::vector<u8> content(kFlashSector);
    Digest stored;
    if (flash.cv_r7_get_tkm_flash_block(sector * kFlashSector, content) != CV_OK ||
        flash.cv_r7_get_tkm_flash_block(kR7BoardData + digest_slot(sector), stored) != CV_OK)
        return false;
    stored = in_flash_form(stored);
    const Digest computed = md5_sector(sector, content);
    if (computed == stored || (sector == kBoardSector && md5_without_build_number(content) == stored))
        return true;
    std::fprintf(stderr, "Error in MD5 of flash sector %d\n read     ", static_cast<int>(sector));
    print_hex(stored);
    std::fprintf(stderr, " expected ");
    print_hex(computed);
    return false;
}

bool is_flash_intact(SerialFlash& flash) {
    bool intact = true;
    for (u32 sector = 0; sector < kSectors; ++sector) {
        if ((sector == kPxeSector && !check_pxe_signature(flash)) || is_sector_intact(flash, sector))
            continue;
        std::fprintf(stderr, " Error in MD5 of sector %d of flash\n", static_cast<int>(sector));
        intact = false;
    }
    return intact;
}

void show_progress_percent(u32 total, u32 done, bool final) {
    static std::atomic<int> shown = -1;
    const int percent = total == 0 ? 100 : static_cast<int>(u64{done} * 100 / total);
    if (shown.exchange(percent) != percent) std::printf("\r %3.3d%% ", percent);
    if (final) std::printf(" - DONE\n");
    std::fflush(stdout);
}

}  // namespace nic
