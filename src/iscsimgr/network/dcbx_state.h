// Bridging as it runs: what the port wants, what its peer wants, and what they have agreed on.
#pragma once
#include "iscsimgr/bridging.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status get_dcbx_state(const Slot& port, DcbxControl* control, DcbxData* data);

}  // namespace iscsi
