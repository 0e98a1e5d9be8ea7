// Reading and writing the flash regions of a converged adapter. Nothing leaves its region.
#pragma once
#include "iscsimgr/route/flash_layout.h"

namespace iscsi {

// A read ends with the region, and the rest of `data` is zero; a write that does not fit is
// ISCSI_DATA_OVERRUN.
Status cvutil_GetFlashInRegion(Slot& port, u32 region_code, base::MutableBytes data, u32 offset = 0,
                               bool verbose = false);
Status cvutil_setFlashInRegion(Slot& port, u32 region_code, base::Bytes data, u32 offset = 0,
                               bool verbose = false);

// The same two, for who replaces content: flash is not written otherwise.
Place region_place(Slot& port, u32 region_code, u32 offset = 0, bool verbose = false);

// ISCSI_HBA_NOT_READY while a cut change of the adapter is yet to be undone: nothing may be written before.
// One whose flash cannot be read may be the one, too, unless the call is for silent ports.
Status check_nothing_waits(Slot& port, bool may_be_silent);

// A record in a region, whole or not at all.
Status read_from_region(Slot& port, u32 region_code, u32 offset, base::MutableBytes data);

}  // namespace iscsi
