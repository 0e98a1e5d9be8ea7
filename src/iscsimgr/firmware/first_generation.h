// Updates of the first generation. A file is checked whole before its first byte is written.
#pragma once
#include <vector>

#include "base/bytes.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status update_both_firmware_images(const Slot& port, base::Bytes image);
Status update_boot_code(Slot& port, std::vector<u8>& image);  // which it makes fit for the adapter

}  // namespace iscsi
