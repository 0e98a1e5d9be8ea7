// Changes of single sectors, which leave a file when they are cut, and putting the old content back from it.
#pragma once
#include "base/cut_writes.h"
#include "base/outside/cvcnic.h"
#include "nicmgr/chip/road.h"

namespace nic {

constexpr std::size_t kMostUndone = 2 * kFlashSector;  // more is firmware, and is loaded again as a whole

// Leaves the old or the new sectors; when it is cut, as long as a file could be kept.
CV_STATUS change_sectors(Road& road, const base::SectorChange& change);

// Under the adapters' lock, before anything is read from them.
void put_back_cut_writes();

}  // namespace nic
