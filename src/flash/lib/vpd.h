// An adapter's vital product data: after an update its version keywords name what the flash holds now.
#pragma once
#include "flash/lib/host.h"

namespace flash {

struct VpdUpdate {
    CVFU_STATUS status;    // also what the host's callbacks answer, whose failures have any value but 0
    bool is_lost = false;  // a failed write has damaged the region, and it could not be put back
};

// Writes the versions into the keywords of a VPD region that has them. Keywords keep their lengths.
VpdUpdate update_vpd(const Port& port, u32 device, u32 region, u32 size, const MultibootVersions& versions,
                     base::MutableBytes written = {});

}  // namespace flash
