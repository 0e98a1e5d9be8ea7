// Text requests (RFC 3720) over a discovery session, through the driver.
#pragma once
#include <vector>

#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

bool driver_exchanges_text(const Slot& port);

// Asks the session of an entry for all targets, and joins the pieces of the answer.
Status ask_for_targets(const Slot& port, u16 id, std::vector<u8>& text);

}  // namespace iscsi
