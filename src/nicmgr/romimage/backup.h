// The copy of an R7 board's flash that an update leaves in /tmp.
#pragma once
#include <bitset>

#include "nicmgr/romimage/digests.h"
#include "nicmgr/romimage/flasher.h"

namespace nic {

// From serial number and firmware version in the board data block, and the time.
std::string backup_name(base::Bytes block);
FlasherStatus save_total_flash_backup(SerialFlash& flash, const std::string& name);

// The sectors in which an image differs from the backup. Reading that is far quicker than reading the flash
// again, and shows that it can be read.
using Sectors = std::bitset<kSectors>;
FlasherStatus compare_with_backup(const std::string& name, base::Bytes image, Sectors& changed);

}  // namespace nic
