// The live state of a port's addresses, and the firmware's IPv6 tables.
#pragma once
#include "base/outside/iscsi_network.h"
#include "iscsimgr/network.h"
#include "iscsimgr/route/route.h"

namespace iscsi {

Status get_ip_state(const Slot& port, u32 index, IpStateRecord& state);
Status get_session_address(Slot& port, u32 id, DeviceIpRecord& address);
Status solicit_routers(const Slot& port, const RouterSolicitRequest& request);

struct Ipv6Table {
    Ipv6TableForm form;
    tdr::Wrapper<u32(u32, u32, u32, void*)> entry;
};
constexpr Ipv6Table kNeighborCache = {kNeighborCacheForm, tdr::GetNeighborCache},
                    kDestinationCache = {kDestinationCacheForm, tdr::GetDestinationCache},
                    kDefaultRouters = {kDefaultRoutersForm, tdr::GetDefaultRouter},
                    kLocalPrefixes = {kLocalPrefixesForm, tdr::GetLocalPrefixList};

// Of the rows in use. `count` is 0 after a failure; for the list it is the room at first.
Status count_rows(const Slot& port, const Ipv6Table& table, u32& count, const char* caller);
Status list_rows(const Slot& port, const Ipv6Table& table, void* rows, u32& count, const char* caller);

}  // namespace iscsi
