// What the chips of converged adapters have beside their FCoE function.
#pragma once
#include "base/converged.h"
#include "base/flash_regions.h"

struct ChipConverged {
    Family family = Family::None;  // None: no converged adapter, and nothing below holds
    FlashRegionCode mpi_firmware =
        kRegionNone;               // of the processor on the Ethernet side; else it is not shown
    u8 mpi_version_at = 0;         // major, minor and sub-minor in that region
    bool has_iscsi_class = false;  // else all storage traffic has one class of service
    bool shows_groups = false;     // the share of each priority group, not that of the storage traffic alone

    explicit operator bool() const { return family != Family::None; }
};
