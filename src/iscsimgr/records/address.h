// IP addresses of ports and servers.
#pragma once
#include "iscsimgr/ground/status.h"

namespace iscsi {

constexpr u32 kValidAddress = 5;  // of the states that the firmware tells for each address

u32 cvutil_getPackedLongIPAddress(const IscsiIpAddress& ipv4);

// Any part of 255 is refused, even where the mask would allow it. With `check_subnet`, the candidate must be
// a host of the port's own network.
Status cvutil_IsIPv4AddressValid(const IscsiIpAddress& port, const IscsiIpAddress& mask,
                                 const IscsiIpAddress& candidate, bool check_subnet);

const char* cvutil_PortIPAddrString(u32 state);  // null for a state that does not exist

}  // namespace iscsi
