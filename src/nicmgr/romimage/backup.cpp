/*
 * Saves the whole flash to a new file before an update and compares such a file with an image,
 * sector by sector. backup_name makes the name from the board block and the clock, and the two
 * other functions take that name and map it through base::host::path themselves. A saved file
 * survives only if it was copied completely and synced to disk.
 */
#include "nicmgr/romimage/backup.h"

#include <fcntl.h>
#include <sys/statvfs.h>
#include <unistd.h>

#include <cstdio>

#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "nicmgr/chip/r7.h"
#include "nicmgr/romimage/listing.h"

namespace nic {

namespace {
using File = std::unique_ptr<FILE, int (*)(FILE*)>;

// The serial becomes part of a path, so a slash or other sign must not get in. Setting bit 0x20
// folds capitals to small letters: 'A' (0x41) becomes 'a' (0x61). An empty serial passes.
bool is_valid_serial_num(std::string_view serial) {
    return std::ranges::all_of(
        serial, [](char c) { return base::is_digit(c) || ((c | 0x20) >= 'a' && (c | 0x20) <= 'z'); });
}

// Asks about the folder, since the file does not exist yet. The 5 MiB are rounded up to whole
// blocks, 1280 of them at 4096 bytes; a block size of 0 is ruled out before the division.
bool check_space_on_disk(const std::string& path) {
    constexpr u64 kNeeded = 0x500000;
    struct statvfs disk {};
    if (statvfs(path.substr(0, path.rfind('/')).c_str(), &disk) != 0) {
        std::printf("Failed to stat %s:\n", "/tmp");
        return false;
    }
    return disk.f_bsize != 0 && disk.f_bfree >= (kNeeded + disk.f_bsize - 1) / disk.f_bsize;
}

// Anybody can write into /tmp: nothing that is there already is used.
File create(const std::string& path) {
    const int descriptor = ::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0600);
    File file(descriptor < 0 ? nullptr : fdopen(descriptor, "wb"), std::fclose);
    // fdopen takes the descriptor over only when it succeeds, so after a failure it must be closed
    // here.
    if (descriptor >= 0 && !file) ::close(descriptor);
    return file;
}

// Stops at the first failed read or write. A lock that could not be had is reported apart from
// other read errors.
FlasherStatus copy_sectors(SerialFlash& flash, FILE* file, const std::string& name) {
    std::vector<u8> content(kFlashSector);
    bool written = true;
    for (u32 sector = 0; sector < kSectors && written; ++sector) {
        if (CV_STATUS status = flash.cv_r7_get_tkm_flash_block(sector * kFlashSector, content)) {
            std::printf("Failed to read flash sector %d. in %s \n", static_cast<int>(sector),
                        "save_total_flash_backup");
            return status == CV_R7_LOCK_FAILED ? kNoRomLock : kNotFlashable;
        }
        // The sector is one element, so a partial write returns 0 and counts as failed.
        written = std::fwrite(content.data(), content.size(), 1, file) == 1;
        show_progress_percent(kSectors, sector);
    }
    // On the disk before the first erase: a failed update may well take the host down.
    if (written && std::fflush(file) == 0 && fsync(fileno(file)) == 0) return kFlashed;
    std::printf("Failed to write to file %s for backup\n", name.c_str());
    return kFileFailed;
}
}  // namespace

std::string backup_name(base::Bytes block) {
    const std::string serial = base::text_at(block, board_block::kSerial, board_block::kSerialSize);
    std::string name =
        base::format("/tmp/flashbackup_%s_v%s_%s", is_valid_serial_num(serial) ? serial.c_str() : "",
                     version_text(base::load_le32(block, board_block::kFirmwareVersion)).c_str(),
                     calendar_text(base::host::wall_clock()).c_str());
    // Works because the calendar text is the last part of the format; a part added behind it would
    // lose its own last character.
    name.pop_back();  // the calendar text's line end
    std::ranges::replace_if(
        name, [](char c) { return base::is_space(c) || c == ':'; }, '-');
    return name;
}

FlasherStatus save_total_flash_backup(SerialFlash& flash, const std::string& name) {
    const std::string path = base::host::path(name);
    if (!check_space_on_disk(path)) {
        std::printf("There is no disk space to create Flash Back-Up\n");
        return kNoRoomForBackup;
    }
    // If creation fails, a file already there under this name is left alone; the unlink below
    // concerns only a file made here.
    const File file = create(path);
    if (!file) {
        std::fprintf(stderr, "Failed to use %s for flash backup\n", name.c_str());
        return kFileFailed;
    }
    const FlasherStatus status = copy_sectors(flash, file.get(), name);
    // Ends the progress display after a failure too, before the result is printed.
    show_progress_percent(kSectors, kSectors, true);
    if (status == kFlashed)
        std::printf("Backup file : \"%s\" - completed successfully.\n", name.c_str());
    else
        ::unlink(path.c_str());  // nobody shall restore half a flash
    return status;
}

// `changed` is written only once the saved file proves long enough; bytes beyond the flash size
// are ignored. `image` must hold kSectors whole sectors, as its length is not checked here.
FlasherStatus compare_with_backup(const std::string& name, base::Bytes image, Sectors& changed) {
    const auto saved = base::file::read(base::host::path(name));
    if (!saved) return kFileFailed;
    if (saved->size() < kR7FlashSize) {
        std::printf("Read failed %d\n", static_cast<int>(saved->size() / kFlashSector));
        return kFileFailed;
    }
    for (u32 sector = 0; sector < kSectors; ++sector)
        changed[sector] =
            std::memcmp(sector_of(*saved, sector).data(), sector_of(image, sector).data(), kFlashSector);
    return kFlashed;
}

}  // namespace nic
