#include "port/regions/replace.h"

#include "base/patience.h"

using flash::RomWriter;

u32 replace_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh,
                         RomWriter writer) {
    const flash::FcFlash flash = flash_of(port);
    const auto call =
        writer == RomWriter::Ex ? flash.calls.UpdateOptionRomEx : flash.calls.UpdateOptionRomEx2;
    const u32 status =
        call(port.DeviceHandle, 0, const_cast<u8*>(fresh.data()), static_cast<u32>(fresh.size()), region);
    const u32 settled = flash.settle(status, writer, region, old, fresh);
    return settled == SDM_WRITTEN_NOT_RESET ? SDM_OK : settled;
}

u32 write_flash_region(const SDMDevice& port, u32 region, base::Bytes old, base::Bytes fresh, bool no_reset,
                       RomWriter writer) {
    const base::OneWait together;
    const flash::FcFlash flash = flash_of(port);
    return flash.settle(flash.write(writer, region, fresh, no_reset), writer, region, old, fresh);
}
