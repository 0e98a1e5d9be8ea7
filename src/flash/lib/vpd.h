// An adapter's vital product data: after an update its version keywords name what the flash holds now.
#pragma once
#include "flash/lib/host.h"

namespace flash {

// Writes the versions into the keywords of a VPD region that has them. Keywords keep their lengths.
CVFU_STATUS update_vpd(const Port& port, u32 device, u32 region, u32 size, const MultibootVersions& versions,
                       base::MutableBytes written = {});

}  // namespace flash
