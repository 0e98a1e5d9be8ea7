// The bridging settings in the flash of a converged port.
#pragma once
#include "iscsimgr/bridging.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status cvutil_GetDCBXFlashConfig(Slot& port, DcbxConfig& config);
Status cvutil_SetDCBXFlashConfig(Slot& port, const DcbxConfig& config);

Status get_bandwidth(Slot& port, _cna_bandwidth_config& bandwidth);

}  // namespace iscsi
