// Loopback, beacon and ping.
#pragma once
#include "iscsimgr/diagnostics.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status run_loopback(const Slot& port, u32 type);
Status set_beacon(const Slot& port, bool on);
Status ping(const Slot& port, const DiagPingRequest& request, u16 options);

}  // namespace iscsi
