// Flash is erased in whole sectors. Who changes a setting there keeps the old and the new sectors in a file
// of root's until either was read back. After a kill or a power cut it is still there, and libnicmgr puts the
// old content back before it reads an adapter (nicmgr/chip/undo.h). Until that has worked, nobody else may
// write to that board's flash: his change would be undone with the rest.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"

namespace base {

// What no other adapter has, and no update changes: by these bytes outside the sectors it is known again,
// whatever its interfaces are named.
struct Witness {
    u32 address = 0;
    std::vector<u8> bytes;
};

struct SectorChange {
    u32 address = 0;
    std::vector<u8> old, fresh;
    Witness witness;
};

std::vector<std::string> cut_writes();  // their names: one for each adapter
bool can_trust_cut_writes();            // not while others can write into their folder
std::string name_for_undo(const Witness& witness);
std::optional<SectorChange> read_cut_write(const std::string& name);
bool keep_for_undo(const std::string& name, const SectorChange& change);
void forget_cut_write(const std::string& name);

constexpr const char* kYetToBeUndone =
    "An earlier change was cut, and must be undone first. Any command does so as soon as it can reach the "
    "adapter through its network driver, and root alone can write to /var/lib/tessaroc";

// Whether a change of this adapter is yet to be undone. `read` gives the start of a region of its flash, or
// nothing of one that it lacks. While it cannot, and answers false, it is asked again for some seconds: then
// this may be the one.
using ReadRegion = std::function<bool(u32 region, MutableBytes start)>;
bool waits_for_undo(const ReadRegion& read);

}  // namespace base
