#include "port/regions/boot_code.h"

#include "base/rom.h"
#include "core/board/board.h"
#include "core/runtime/log.h"

int CorePreserveKXPDefaults(const SDMDevice* port, base::Bytes current, base::MutableBytes fresh) {
    bool keeps = port && chip_of(*port).bios_defaults;
    auto log = [](bool is_error, const char* text) {
        if (is_error)
            CoreLogMessage(kError, "%s", text);
        else
            VTCXLogMessage(kDebug, "%s", text);
    };
    return keeps && base::keep_bios_defaults(current, fresh, log) ? 0 : -1;
}
