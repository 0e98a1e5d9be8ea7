#include "port/regions/replace.h"

#include "port/regions/access.h"

u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh) {
    const u32 status = SDUpdateOptionRomEx2(port.DeviceHandle, 0, const_cast<u8*>(fresh.data()),
                                            static_cast<u32>(fresh.size()), region);
    return flash_of(port).settle(status, flash::RomWriter::Ex2, region, old, fresh);
}

u32 write_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh, bool no_reset) {
    const u32 status = AppUpdateOptionRomEx2(port, fresh, region, no_reset);
    return flash_of(port).settle(status, flash::RomWriter::Ex2, region, old, fresh);
}
