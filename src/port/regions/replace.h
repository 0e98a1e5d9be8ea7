// Writes of a region whose old content is not lost when they fail: one that was cut is undone.
#pragma once
#include "base/bytes.h"
#include "core/board/device.h"

// In one call, with a reset. The library's status. A call can fail when the content is in place already: that
// counts as written, so that nobody takes the region for unchanged.
u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh);

// As AppUpdateOptionRomEx2(), which waits for a busy adapter.
u32 write_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh, bool no_reset);
