#include "port/regions/boot_code.h"

#include "base/rom.h"
#include "core/board/board.h"

int CorePreserveKXPDefaults(const SDMDevice* port, base::Bytes current, base::MutableBytes fresh) {
    bool keeps = port && chip_traits(*port).bios_defaults;
    return keeps && base::keep_bios_defaults(current, fresh) ? 0 : -1;
}
