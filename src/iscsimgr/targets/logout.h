// Ending a session, by force when the driver cannot.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/targets.h"

namespace iscsi {

// Any failure is ISCSI_LOGOUT_ATTEMPT_FAILED; the trace tells why.
Status OSD_SendiSCSILogout(const Slot& port, const LogoutRequest& request);
Status log_out(const Slot& port, u32 id);  // in the usual way

}  // namespace iscsi
