// Writing a boot ROM file: on the first generation one with a header, on a converged adapter a whole chain of
// option ROM images.
#pragma once
#include "iscsimgr/firmware/image_file.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status cvutil_UpdateiSCSIROM(const Slot& port, const ImageFile& file);

}  // namespace iscsi
