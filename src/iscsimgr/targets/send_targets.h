// Asking a portal for its targets, over a session that borrows one of the highest target ids.
#pragma once
#include "iscsimgr/discovery.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

struct PortalQuestion {
    IscsiIpAddress portal;
    u16 chap_index;
    u32 mutual_chap;
    std::span<SendTargetsRecord> records;
};
Status discover_targets(Slot& port, const PortalQuestion& question, u32& count);

Status probe_discovery(const Slot& port);  // 0 when the route can do it

}  // namespace iscsi
