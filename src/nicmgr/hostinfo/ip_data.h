// The IP configuration of an interface.
#pragma once
#include "nicmgr/hostinfo/network_files.h"
#include "nicmgr/interfaces.h"

struct IpData {
    CNA_IF_IP_PROPERTIES head{};  // without counts and pointers
    IpAddresses ipv6, dhcp_servers, dns_servers, ipv4;

    CNA_IF_IP_PROPERTIES* hand_out() const;  // all of it in one new block
};

IpData read_ip_data(const std::string& ifname);  // what the host does not tell stays empty
CNA_STATUS read_demo_ip_data(const std::string& ifname, IpData& data);
