// A region written in one call, with a reset and without a second try.
#pragma once
#include "base/bytes.h"
#include "core/board/device.h"

// The library's status. A call can fail when the content is in place already: that counts as written, so that
// nobody takes the region for unchanged.
u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh);
