// Writing an image file to an adapter, and starting what was written.
#pragma once
#include "iscsimgr/firmware.h"
#include "iscsimgr/firmware/image_file.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status update(Slot& port, const ImageFile& file, u16 option, IscsiUpdateProgress progress);
Status reset(Slot& port, u32 option);

const char* update_step_text(u32 step);  // empty for a step that does not exist

}  // namespace iscsi
