// An adapter's NVRAM and flash as a file, for support.
#pragma once
#include <vector>

#include "iscsimgr/dumps/dump_file.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// These only read what is to go into the file. After a failure `dump` is its beginning.
Status cvutil_DumpNVRAMFlashDetail(const Slot& port, const DumpFile& file, std::vector<u8>& dump);
Status read_boot_code(const Slot& port, const DumpFile& file, std::vector<u8>& dump);

}  // namespace iscsi
