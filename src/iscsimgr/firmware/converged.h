// The flash of a converged adapter, which its NIC and FCoE functions share: updating it, and testing it.
#pragma once
#include "base/bytes.h"
#include "iscsimgr/firmware.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// A multiboot file, or a file that holds the firmware alone.
Status update_converged(Slot& port, base::Bytes image, IscsiUpdateProgress progress);

Status compare_flash_with(Slot& port, base::Bytes image);

// Reads regions and writes them back; all are tried, and the first failure is told.
Status test_flash_write(Slot& port, u8 region_code);

}  // namespace iscsi
