// The regions of an adapter's flash, over whichever road leads there. The names say R7V; they serve all
// families.
#pragma once
#include <vector>

#include "base/flash_layout.h"
#include "base/flash_regions.h"
#include "nicmgr/driver/family.h"

namespace nic {

// The layout table, header first. R7 has none.
extern const ByFamily<std::vector<u8>&> cv_r7v_get_flt;

class Road;
CV_STATUS read_table(Road& road, std::vector<u8>& table);  // the same

// From the start of a region. A read may be longer than its region; a write may not, and leaves every other
// byte of the flash as it was. What a kill or a power cut leaves of the sectors is put back by whoever asks
// an adapter next; only firmware is written without that, and loaded again. R7 is written only as a whole,
// from a ROM image.
extern const ByFamily<u32, base::MutableBytes> cv_r7v_read_flash_region;
extern const ByFamily<u32, u32, base::MutableBytes> read_flash_region_from;  // an offset in it; not on R7
extern const Action<u32, base::Bytes> cv_r7v_write_flash_region;
CV_STATUS change_flash_region(Interface ifname, u32 region, base::Bytes data);  // only when it differs

// CV_FLASH_WRITE_FAILED while a cut change of the adapter is yet to be undone. These writes ask, too.
extern const Action<> check_nothing_waits;

// Before a part of a region is changed. CV_BAD_LAYOUT for one that is damaged: new checksums would hide it.
CV_STATUS check_sound(u32 region, base::Bytes content);

// Takes what an administrator should know beside a status.
extern void (*tell_administrator)(const std::string& text);

CV_STATUS cv_get_flash_region_size(Interface ifname, u32 region, u32& size);
CV_STATUS read_whole_region(Interface ifname, u32 region, std::vector<u8>& content);

// Where the three regions of an R7 board lie.
constexpr u32 kR7BoardConfig = 0x4000, kR7BoardData = 0x3E8000, kR7Vpd = 0x3E8C00;

}  // namespace nic
