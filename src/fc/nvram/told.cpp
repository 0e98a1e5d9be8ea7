#include "fc/nvram/told.h"

#include "base/text.h"
#include "port/nvram/write.h"

Told update_complete(const SDMDevice& port) {
    if (IsNoRebootRequired()) return {kSuccess, about(port, kUpdateComplete)};
    return {kSuccess,
            about(port,
                  "HBA Parameters update complete. Changes have been saved to HBA instance %u and a reboot "
                  "is required."),
            true};
}

Told not_to_be_changed(SDMDevice& port) {
    if (read_nvram(port, NvramSet::Current) != SDM_OK)
        return {kNvramReadFailed, about(port, kCannotRetrieve)};
    return {kNvramReadFailed,
            base::format("HBA parameters of HBA instance %u are damaged! Please load a saved "
                         "file with -r %u <file name> --force.",
                         port.DeviceNumber, port.DeviceNumber)};
}

Told written_but_not_read(const SDMDevice& port) {
    return {kNvramReadFailed, about(port, kCannotRetrieve) + " The changes have been saved.",
            !IsNoRebootRequired()};
}
