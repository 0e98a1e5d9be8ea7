// Flash is erased in whole sectors. Beside the setting that is to change, they hold what nobody could
// restore: product data, addresses, the layout table. So until their old or new content was read back whole,
// both stand in a file, too. Whoever is killed or loses power leaves it, and the next one puts the old
// content back.
#pragma once
#include "base/outside/cvcnic.h"
#include "nicmgr/chip/road.h"

namespace nic {

constexpr std::size_t kMostUndone = 2 * kFlashSector;  // more is firmware, and is loaded again as a whole

// What no other adapter has: by these bytes outside the sectors it is known again, whatever its interfaces
// are named.
struct Witness {
    u32 address = 0;
    std::vector<u8> bytes;
};

struct SectorChange {
    u32 address = 0;
    std::vector<u8> old, fresh;
    Witness witness;
};

// Leaves the old or the new sectors. Refused while the adapter waits for an earlier change to be undone, and
// when no file can be kept.
CV_STATUS change_sectors(Road& road, const SectorChange& change);

// Under the adapters' lock, before anything is read from them.
void put_back_cut_writes();

}  // namespace nic
