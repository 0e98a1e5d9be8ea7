#include "port/regions/replace.h"

#include "port/regions/access.h"

u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh) {
    const u32 size = static_cast<u32>(fresh.size());
    const u32 status =
        SDUpdateOptionRomEx2(port.DeviceHandle, 0, const_cast<u8*>(fresh.data()), size, region);
    if (status == SDM_OK || std::ranges::equal(old, fresh)) return status;
    std::vector<u8> present;
    return read_flash_region(port, region, size, present) == SDM_OK && std::ranges::equal(present, fresh)
               ? SDM_OK
               : status;
}
