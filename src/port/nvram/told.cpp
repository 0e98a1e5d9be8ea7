/*
 * Reads the port once more to tell two failures apart: only an image that can be read but is not
 * sound brings the advice to load a file.
 */
#include "port/nvram/told.h"

#include "base/text.h"
#include "port/nvram/image.h"

Told not_to_be_changed(SDMDevice& port) {
    // What is sound now could not be read before.
    if (read_nvram(port, NvramSet::Current) != SDM_OK || held_nvram(port).is_sound())
        return {kNvramReadFailed, about(port, kCannotRetrieve)};
    return {kNvramReadFailed,
            base::format("HBA parameters of HBA instance %u are damaged! Please load a saved "
                         "file with -r %u <file name> --force.",
                         port.DeviceNumber, port.DeviceNumber)};
}
