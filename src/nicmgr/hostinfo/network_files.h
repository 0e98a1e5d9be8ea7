// What the kernel's and the distributions' network files say. Each function reads the text of one file.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/types.h"
#include "nicmgr/types.h"

using IpAddresses = std::vector<CNA_IPADDR>;

CNA_IPADDR strToCNA_IPADDR(const std::string& text);  // of no type when it is none

CNA_IPADDR getDefaultGateway(std::string_view routes, std::string_view ifname);
IpAddresses getIPv6Addresses(std::string_view if_inet6, std::string_view ifname);
IpAddresses getRedHatDHCPServers(std::string_view leases);
IpAddresses getSlesDHCPServers(std::string_view info);
IpAddresses getDNSServers(std::string_view resolv_conf);
std::optional<bool> getRedHatDHCPEnabled(std::string_view ifcfg);  // nothing when it does not tell

// From the kernel's list of PCI devices, whose lines have a column more in front on a late VMkernel.
std::optional<u16> getLinuxVendorID(std::string_view devices, bool extra_column, u32 bus, u32 device,
                                    u32 function);
