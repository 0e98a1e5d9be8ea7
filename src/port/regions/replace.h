// Writes of a region whose old content is not lost when they fail: one that was cut is undone, one that has
// arrived all the same is a success (flash::FcFlash::settle).
#pragma once
#include "port/regions/access.h"

// In one call, with a reset.
u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh,
                         flash::RomWriter writer = flash::RomWriter::Ex2);

// As the writers of access.h, which wait for a busy adapter.
u32 write_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh, bool no_reset,
                       flash::RomWriter writer = flash::RomWriter::Ex2);
