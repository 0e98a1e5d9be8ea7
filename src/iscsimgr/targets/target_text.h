// A portal's answer to SendTargets (RFC 3720): keys and values that name targets and their addresses.
#pragma once
#include "base/bytes.h"
#include "iscsimgr/discovery.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// Where a target is when the answer does not say.
struct DefaultPortal {
    IscsiIpAddress address;
    u16 port;
};

// A record for each IP address; hosts' names are passed over. `count` goes on beyond the room, which makes it
// ISCSI_BUFFER_TOO_SMALL; a text that cannot be read is ISCSI_FAILED.
Status cvutil_ParseTextCommandPDU(base::Bytes text, const DefaultPortal& portal,
                                  std::span<SendTargetsRecord> records, u32& count);

}  // namespace iscsi
