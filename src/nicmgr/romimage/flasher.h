// Updates the whole flash of an R7 board from an image file, and keeps what belongs to the board. It tells
// its stages on standard output. Nothing is erased before the new image is complete and the old one is saved
// in /tmp.
#pragma once
#include <optional>
#include <string_view>

#include "base/bytes.h"
#include "nicmgr/driver/status.h"

namespace nic {

// The flasher has numbers of its own, which reach the host program unchanged.
enum FlasherStatus : u32 {
    kFlashed = 0,
    kNotFlashable = 1,  // also: a failed read during the backup
    kNotANic = 2,
    kNoRomLock = 9,
    kBoardDataUnreadable = 12,
    kVerificationFailed = 13,
    kSectorWriteFailed = 14,
    kFileFailed = 16,
    kBoardTypeUnreadable = 18,
    kNoImageMemory = 20,
    kNoRoomForBackup = 31,
    kOtherBoardType = 35,
};

// `kind` must be "nic". The file's content is nothing when it could not be read; one that is not `unified` is
// a raw image of 4 MB.
FlasherStatus cv_r7_flash_from_romimage(Interface handle, std::string_view kind, const std::string& path,
                                        std::optional<base::Bytes> content, bool show_versions, bool unified);

}  // namespace nic
