/*
 * Words the outcome of an NVRAM write that went through, with a request for a reboot unless
 * IsNoRebootRequired() holds.
 */
#include "fc/nvram/told.h"

#include "port/nvram/write.h"

Told update_complete(const SDMDevice& port) {
    if (IsNoRebootRequired()) return {kSuccess, about(port, kUpdateComplete)};
    return {kSuccess,
            about(port,
                  "HBA Parameters update complete. Changes have been saved to HBA instance %u and a reboot "
                  "is required."),
            true};
}

// The status is a failure, yet the reboot request stays, because the changes are already saved.
Told written_but_not_read(const SDMDevice& port) {
    return {kNvramReadFailed, about(port, kCannotRetrieve) + " The changes have been saved.",
            !IsNoRebootRequired()};
}
