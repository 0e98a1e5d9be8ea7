// Writes of a region whose old content is not lost when they fail: one that was cut is undone, one that has
// arrived all the same is a success (flash::FcFlash::settle).
#pragma once
#include "base/bytes.h"
#include "core/board/device.h"

u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh);  // one call

// As AppUpdateOptionRomEx2(), which waits for a busy adapter.
u32 write_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh, bool no_reset);
