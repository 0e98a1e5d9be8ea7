// The boot code that an adapter has in its flash.
#pragma once
#include "iscsimgr/boot.h"
#include "iscsimgr/firmware.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status checksum_boot_code(Slot& port);  // of each image
Status erase_boot_code(const Slot& port);

// Type and version of the first BIOS or EFI image, as far as they can be read.
void cvutil_GetBootcodeVersion(Slot& port, BootcodeInfo& info);

Status get_boot_versions(Slot& port, IscsiBootVersions& versions);  // converged

}  // namespace iscsi
