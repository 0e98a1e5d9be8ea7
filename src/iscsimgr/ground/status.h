// The status word and its texts.
#pragma once
#include "base/types.h"
#include "iscsimgr/status.h"

namespace iscsi {

using Status = u32;

const char* status_text(Status status);

}  // namespace iscsi
