/*
 * Takes one board through an update: it probes the chip, reads the identity, builds a full image
 * in memory, saves the old flash, writes the sectors that differ and checks the result. An Update
 * object carries the state between the steps: is_flash_supported sets revision_, run sets
 * board_type_ and block_, and image_ is then filled, adapted and written, in that order. Inside
 * these steps kFlashed only means that the next one may go on; another status ends the work.
 */
#include "nicmgr/romimage/flasher.h"

#include <cstdio>

#include "base/file.h"
#include "nicmgr/chip/r7.h"
#include "nicmgr/romimage/backup.h"
#include "nicmgr/romimage/carry_over.h"
#include "nicmgr/romimage/product_image.h"

namespace nic {

namespace {
constexpr std::size_t kLongestPath = 511;

// Each value is both the number printed and the index into the texts below, so the two lists must
// keep the same order: kPreserve prints "2/8 - Preserving board data".
enum Stage { kInit, kExtract, kPreserve, kDigest, kBackUp, kUpdate, kVerify, kCleanUp, kFinished };

void show_progress_stage_romimage(Stage stage) {
    constexpr const char* r7_romimage_stage_str[] = {"Init",
                                                     "Extracting Romimage",
                                                     "Preserving board data",
                                                     "Calculating MD5",
                                                     "Backing up current flash",
                                                     "Updating flash",
                                                     "Verifying Flash MD5",
                                                     "Performing cleanup",
                                                     "Finished"};
    std::printf("%d/%d - %s\n", stage, kFinished, r7_romimage_stage_str[stage]);
    std::fflush(stdout);
}

FlasherStatus refuse(FlasherStatus status, const char* message) {
    std::fputs(message, stdout);
    return status;
}

// One update, from the first look at the board to the last digest.
class Update {
  public:
    // The path is kept by reference and must outlive the object. The content is a view of the
    // file's bytes, which must stay alive as well.
    Update(Interface ifname, const std::string& path, std::optional<base::Bytes> content)
        : flash_(ifname), path_(path), file_(content) {}

    bool is_flash_supported();
    FlasherStatus run(bool show_versions, bool unified);

  private:
    std::optional<u32> flash_word(u32 address);
    FlasherStatus check_raw_board_type();
    FlasherStatus read_romimage_to_mem(bool unified);
    void check_fw_versions() const;
    FlasherStatus make_image_the_boards();
    FlasherStatus flash_image();
    FlasherStatus write_sector(u32 sector);
    FlasherStatus write_sectors(const Sectors& changed);
    FlasherStatus verify();

    SerialFlash flash_;
    const std::string& path_;
    const std::optional<base::Bytes> file_;
    // Zero until is_flash_supported sets the first and run the second.
    u32 revision_ = 0, board_type_ = 0;
    std::array<u8, board_block::kSize> block_ = {};  // as the flash holds it
    // Empty until run gives it the full size of the flash.
    std::vector<u8> image_;
};

// Returns nothing on a failed read, which keeps that apart from a word that is zero.
std::optional<u32> Update::flash_word(u32 address) {
    std::array<u8, 4> word;
    if (flash_.cv_r7_get_tkm_flash_block(address, word) != CV_OK) return std::nullopt;
    return base::load_le32(word, 0);
}

bool Update::is_flash_supported() {
    // A register that cannot be read counts as revision 0, which is refused below.
    revision_ = flash_.registers.tkm_crb_read_val(kPcieRevision).value_or(0) & 0xFF;
    // Lets through 0x30, 0x32 and whatever is above 0x3F: 0x31 is refused, 0x40 accepted.
    if (revision_ != 0x30 && revision_ != 0x32 && revision_ <= 0x3F) {
        std::printf("Unknown Chip Type\n");
        return false;
    }
    if (flash_.is_held_by_another()) return false;
    // Held until the function returns, so that the reads below are made under it.
    const SerialFlash::Lock lock(flash_);
    if (!lock) return false;
    for (u32 address = 0, word = 0; address < 4; ++address)
        if (!flash_.do_rom_fast_read(address, word) || word == kErasedWord) return false;
    return true;
}

FlasherStatus Update::check_raw_board_type() {
    // carry_identity later puts the board's own type over this word in the image, so a raw file
    // for another type of board must be turned away here. The length comes first, as the file may
    // end before the word.
    if (!file_ || !base::holds(*file_, kBoardTypeWord, sizeof board_type_)) {
        std::printf("\nError:Cannot Open Image File \"%s\"\n", path_.c_str());
        return kFileFailed;
    }
    return base::load_le32(*file_, kBoardTypeWord) == board_type_ ? kFlashed : kOtherBoardType;
}

FlasherStatus Update::read_romimage_to_mem(bool unified) {
    if (!file_) {
        std::printf("Can't open file %s for reading.\n", path_.c_str());
        return kFileFailed;
    }
    if (!unified) {
        // A longer file is accepted, and what lies behind the size of the flash is ignored.
        if (file_->size() < kR7FlashSize) return refuse(kFileFailed, "Can't read romimage into memory.\n");
        std::copy_n(file_->begin(), kR7FlashSize, image_.begin());
        return kFlashed;
    }
    // One word holds two ids, which are split below: 0x00020001 gives 2 from the upper half and 1
    // from the lower.
    const auto ids = flash_word(kR7BoardData + board_block::kSubsystemIds);
    if (!ids) return refuse(kBoardDataUnreadable, "Problem reading ssysid from flash.\n");
    const auto board_type = flash_word(kBoardTypeWord);
    if (!board_type) return refuse(kFileFailed, "Problem reading the board information.\n");
    if (!genUnifiedFlash(*file_, image_, {*ids >> 16, *ids & 0xFFFF, revision_, *board_type}))
        return refuse(kFileFailed, "Can't read unified romimage into memory.\n");
    return kFlashed;
}

// They are only shown: going back to an older firmware is allowed.
void Update::check_fw_versions() const {
    // One offset serves both: block_ begins with the board data, while the image holds that block
    // at kR7BoardData.
    constexpr u32 kVersion = board_block::kFirmwareVersion;
    std::printf("Firmware version From Board: %s\n", version_text(base::load_le32(block_, kVersion)).c_str());
    std::printf("Firmware version From Romimage: %s\n",
                version_text(base::load_le32(image_, kR7BoardData + kVersion)).c_str());
    std::printf("WARNING: This operation will take the NIC offline.\n");
}

FlasherStatus Update::make_image_the_boards() {
    preserve_ncsi_status(flash_, image_);
    carry_identity(block_, board_type_, image_);
    show_progress_stage_romimage(kPreserve);
    // Both read the flash straight into the image. A failure ends the update here, before the
    // backup and with no sector erased.
    if (!carry_own_area(flash_, image_) || !carry_vnic_area(flash_, block_, image_))
        return kBoardDataUnreadable;
    // Needs the serial number and address that carry_identity has put into the image.
    complete_vpd(image_);
    show_progress_stage_romimage(kDigest);
    // Must stay last: the digests cover the bytes changed above, and a later change to the image
    // would make the verification fail.
    write_all_md5_to_mem(image_);
    return kFlashed;
}

FlasherStatus Update::write_sector(u32 sector) {
    // The old content of the sector is gone after this, so a failure from here on leaves it
    // incomplete.
    if (!flash_.rom_se(sector * kFlashSector)) return kSectorWriteFailed;
    const CV_STATUS status = flash_.write_flash_from_mem(sector * kFlashSector, sector_of(image_, sector));
    if (status == CV_OK) return kFlashed;
    std::printf("Failed to write %s to flash.\n", path_.c_str());
    // A lock that could not be had keeps a status of its own; other failures count as a failed
    // sector.
    return status == CV_ROM_LOCK_FAILED ? kNoRomLock : kSectorWriteFailed;
}

FlasherStatus Update::write_sectors(const Sectors& changed) {
    std::printf(
        "WARNING: This is a very sensitive operation.\nDo not interrupt until operation is complete.\n");
    // A flash that stays protected takes nothing, and the verification tells.
    if (!flash_.flash_unlock())
        std::printf("flash unlock failed line =%d file =%s\n", __LINE__, __FILE_NAME__);
    for (u32 sector = 0; sector < kSectors; ++sector) {
        if (!changed[sector]) continue;
        // kFlashed is 0, so this branch is taken only on a failure.
        if (FlasherStatus status = write_sector(sector)) {
            // Left erased, one sector would lose the board's identity, and the first would refuse any update.
            write_sector(sector);
            // The first failure is reported even when the second try succeeds, because changed
            // sectors behind this one still hold the old content.
            return status;
        }
        // Goes by the sector's number, with skipped ones included: sector 32 shows 50%.
        show_progress_percent(kSectors, sector);
    }
    show_progress_percent(kSectors, kSectors, true);
    return kFlashed;
}

// The old content agrees with the old digests, too: so these must be the image's.
FlasherStatus Update::verify() {
    // 64 digests of 16 bytes make 1024 bytes, from the start of the board data block.
    std::array<u8, digest_slot(kSectors)> digests;
    // First the flash is hashed against its own digests, then those are compared with the image's.
    // A failed read counts as a mismatch.
    if (is_flash_intact(flash_) && flash_.cv_r7_get_tkm_flash_block(kR7BoardData, digests) == CV_OK &&
        std::equal(digests.begin(), digests.end(), &image_[kR7BoardData])) {
        std::printf(
            "Flashing completed successfully.\nReboot system or reload driver for firmware to take effect\n");
        return kFlashed;
    }
    // Nothing is restored: the backup is a raw image, which the administrator can flash.
    return refuse(kVerificationFailed,
                  "MD5 of flash didn't match.\nRestoring flash...\nFailed to Recover!!!\n");
}

FlasherStatus Update::flash_image() {
    show_progress_stage_romimage(kBackUp);
    const std::string backup = backup_name(block_);
    if (FlasherStatus status = save_total_flash_backup(flash_, backup)) return status;
    // The lock object lives only within this condition, so this tests that the lock can be had. A
    // failure to get it while writing comes back through write_sector.
    if (!SerialFlash::Lock(flash_)) return kNoRomLock;
    Sectors changed;
    // A backup that cannot be compared ends the update while the flash still has its old content.
    if (FlasherStatus status = compare_with_backup(backup, image_, changed)) return status;

    show_progress_stage_romimage(kUpdate);
    // The image, with its carried data and new digests, equals the backup, so there is nothing to
    // write or verify.
    if (changed.none()) {
        std::printf("Flash already up-to-date.\n");
        return kFlashed;
    }
    if (FlasherStatus status = write_sectors(changed)) return status;
    show_progress_stage_romimage(kVerify);
    return verify();
}

FlasherStatus Update::run(bool show_versions, bool unified) {
    // Needed by the check of a raw file and later by carry_identity.
    const auto board_type = flash_word(kBoardTypeWord);
    if (!board_type) return kBoardTypeUnreadable;
    board_type_ = *board_type;
    show_progress_stage_romimage(kInit);
    if (flash_.cv_r7_get_tkm_flash_block(kR7BoardData, block_) != CV_OK) return kBoardDataUnreadable;
    if (path_.size() > kLongestPath) return kFileFailed;
    try {
        // A unified file skips this check, as genUnifiedFlash is given the board type instead.
        if (FlasherStatus status = unified ? kFlashed : check_raw_board_type()) return status;
        show_progress_stage_romimage(kExtract);
        // The raw copy writes through image_.begin() and does not enlarge the vector, so the room
        // must exist before it.
        image_.resize(kR7FlashSize);
    } catch (const std::bad_alloc&) {
        return refuse(kNoImageMemory, "Cannot allocate memory for directory\n");
    }

    // From here on a failure skips the remaining steps but still reaches the cleanup line; the
    // returns above do not.
    FlasherStatus status = read_romimage_to_mem(unified);
    if (status == kFlashed && show_versions) check_fw_versions();
    if (status == kFlashed) status = make_image_the_boards();
    if (status == kFlashed) status = flash_image();
    show_progress_stage_romimage(kCleanUp);
    return status;
}
}  // namespace

FlasherStatus cv_r7_flash_from_romimage(Interface handle, std::string_view kind, const std::string& path,
                                        std::optional<base::Bytes> content, bool show_versions,
                                        bool unified) {
    if (kind != "nic") return kNotANic;
    Update update(handle, path, content);
    if (!update.is_flash_supported()) return kNotFlashable;
    const FlasherStatus status = update.run(show_versions, unified);
    // Printed after a failed run too, so it tells the end of the work and not its success.
    show_progress_stage_romimage(kFinished);
    return status;
}

}  // namespace nic
