// Whether a region of an adapter's flash is what was written there. Who changes a part of a region asks
// first: with new checksums, damage would pass for sound.
#pragma once
#include "base/bytes.h"

namespace base {

bool is_erased(Bytes content);

// By its signature and by the sums over what its readers take for one piece. `content` is the region, or as
// much of it as they read. A region that has neither, or that is changed without them, is sound unless it is
// erased.
bool is_sound(u32 region, Bytes content);

// The settings of one PCI function. Their sum tells nothing: older programs change them without a new one.
bool is_partition(Bytes record);

// Of the firmware preload table at the start of its region: the shipped template's, or more. 0: its sum is
// wrong, as that of a board may be which has put bytes of its own into it.
u64 preload_table_size(Bytes content);

}  // namespace base
