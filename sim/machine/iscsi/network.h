// The other machines on a port's network: `portal` records, and the `itarget` records that they offer. A port
// reaches all of them while its link is up.
#pragma once
#include "base/outside/iscsi_network.h"
#include "sim/machine/iscsi/port.h"

namespace sim::iscsi {

// Places in a target entry.
constexpr u32 kLoginOptions = 8, kTcpPort = 40, kAddress = 48, kAlias = 64, kName = 192, kFlashLink = 448,
              kChapIndex = 450, kEntrySize = 464, kCookie = 508;
constexpr u16 kDisabled = 0x08, kDiscovery = 0x40, kIpv6 = 0x100, kInUse = 0x9034;

DriverAddress address_of(base::Bytes entry);
DriverAddress address_in(std::string_view text);
bool same_address(const DriverAddress& a, const DriverAddress& b);

std::vector<Record*> portals_of(const Port& port, const Record& target);

// Whom an entry logs in to: null unless address, port, name and CHAP login are right.
Record* portal_admitting(const Port& port, base::Bytes entry);  // to a discovery session
Record* target_admitting(const Port& port, base::Bytes entry);
Record* target_named_by(const Port& port, base::Bytes entry);  // whatever the login

// The portals, the gateway and the iSNS server answer.
u32 ping(Port& port, Exchange& exchange);

// The `neighbours` of a port's record are the rows in use of both IPv6 caches; row n is about fe80::(n + 1).
// A router and its prefix are known once it was solicited.
u32 tell_ipv6_table(Port& port, const Ipv6TableForm& form, Exchange& exchange);
u32 solicit_router(Port& port, Exchange& exchange);
u32 tell_ip_state(Port& port, Exchange& exchange);  // the address, and its state in byte 16

}  // namespace sim::iscsi
