// A port's iSNS server, and the targets that the firmware has learnt from it.
#pragma once
#include "iscsimgr/discovery.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status get_isns_server(const Slot& port, IsnsServerConfig& config);
Status set_isns_server(Slot& port, const IsnsServerConfig& config);

Status list_isns_targets(const Slot& port, std::span<IsnsDiscoveredTarget> records, u32& count);
Status list_isns_portals(Slot& port, std::span<IsnsDiscoveredTarget> records, u32& count);

}  // namespace iscsi
