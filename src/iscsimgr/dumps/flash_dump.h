// An adapter's NVRAM and flash as a file, for support.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status cvutil_DumpNVRAMFlashDetail(const Slot& port, const char* path);
Status dump_boot_code(const Slot& port);

}  // namespace iscsi
