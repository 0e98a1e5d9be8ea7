// The partitions' settings in flash, with which the adapter starts: a block for each PCI function.
#pragma once
#include "base/bytes.h"
#include "nicmgr/driver/status.h"
#include "nicmgr/npar_records.h"

namespace nic {

constexpr u32 kNparBlockSize = sizeof(cv_npar_rom_settings_s),
              kNparBlocksSize = CNA_NPAR_FUNCTIONS * kNparBlockSize;

bool check_bw(u32 min_bw, u32 max_bw);  // per cent
void UpdateFunctionChecksum(base::MutableBytes block);

CV_STATUS cv_r7v_read_active_npar_region(Interface ifname, u32 length, void* buffer);
// Refuses impossible bandwidths, and sets the checksums in the caller's blocks.
CV_STATUS cv_r7v_write_active_npar_region(Interface ifname, u32 length, void* blocks);
CV_STATUS write_npar_blocks(Interface ifname, base::MutableBytes blocks);  // the same for any family

// Orvell and Breska keep the numbers of their ports' virtual functions in the first two blocks.
constexpr u32 kMostVirtualFunctions = 64;  // of a port
struct SriovSettings {
    u32 enabled;  // 0 or 1
    u32 counts[2];
};
CV_STATUS orvell_check_sriov_status(Interface ifname, bool& enabled);
CV_STATUS orvell_get_sriov_status(Interface ifname, SriovSettings& settings);
CV_STATUS orvell_change_sriov_status(Interface ifname, const SriovSettings& settings);

}  // namespace nic
