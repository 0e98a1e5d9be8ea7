// The 4 MB flash image of one product of a unified ROM image file.
#pragma once
#include "nicmgr/romimage/reader.h"

namespace nic {

struct BoardIdentity {
    u32 subsys, subvend, chiprev, boardtype;
};

// After a failure, which says why, the image must not be written.
bool genUnifiedFlash(base::Bytes romimage, base::MutableBytes image, const BoardIdentity& board);
bool buildProductImage(base::MutableBytes image, const UnifiedRom& rom, const productEntry& product);

// From the tag at the end of the firmware, as the board data block holds it; 0 without a tag.
std::optional<u32> getFirmwareVersion(base::Bytes firmware);

}  // namespace nic
