#include "port/regions/replace.h"

#include "port/regions/access.h"

namespace {
// After a failed write. Whether the region has the new content all the same.
bool has_arrived(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh) {
    std::vector<u8> present;
    if (read_flash_region(port, region, static_cast<u32>(fresh.size()), present) != SDM_OK) return false;
    if (std::ranges::equal(present, fresh)) return true;
    if (!std::ranges::equal(present, old)) AppUpdateOptionRomEx2(port, old, region, true);
    return false;
}
}  // namespace

u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh) {
    const u32 status = SDUpdateOptionRomEx2(port.DeviceHandle, 0, const_cast<u8*>(fresh.data()),
                                            static_cast<u32>(fresh.size()), region);
    if (status == SDM_OK || std::ranges::equal(old, fresh)) return status;
    return has_arrived(port, region, old, fresh) ? SDM_OK : status;
}

u32 write_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh, bool no_reset) {
    const u32 status = AppUpdateOptionRomEx2(port, fresh, region, no_reset);
    if (status != SDM_OK) has_arrived(port, region, old, fresh);
    return status;
}
