// What an iSNS server says about one target: a Device Attribute Query Response (RFC 4171).
#pragma once
#include "base/bytes.h"
#include "iscsimgr/discovery.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

// Adds a record for each portal from records[count] on. `count` goes on beyond the room, which makes it
// ISCSI_BUFFER_TOO_SMALL; an answer that cannot be used is ISCSI_MINUS_ONE.
Status cvutil_parseiSNSBuffer(base::Bytes pdu, std::span<IsnsDiscoveredTarget> records, u32& count);

}  // namespace iscsi
