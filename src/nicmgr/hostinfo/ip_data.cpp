/*
 * Collects the IP configuration of one interface. On a host, the IPv4 address and mask come from
 * socket ioctls, the rest from text files that the parsers of network_files.h take apart; in the
 * demo case the values are properties of the port. A missing file is mostly passed on as empty
 * text, so its part of the result stays empty instead of failing the whole. Both readers fill an
 * IpData, and hand_out then packs its head and lists into one block for the caller.
 */
#include "nicmgr/hostinfo/ip_data.h"

#include <netinet/in.h>

#include "base/file.h"
#include "base/host.h"
#include "nicmgr/driver/device.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/hostinfo/interfaces.h"

namespace {
// The log shows the path as asked for, not the one base::host::path makes of it. Callers choose
// the level: Debug for files a host may well lack, Error for resolv.conf.
std::optional<std::string> host_file(const std::string& path, LogLevel when_missing) {
    auto text = base::file::read_text(base::host::path(path));
    if (!text) LOG_AT(when_missing, "Unable to open file %s", path.c_str());
    return text;
}

// The name comes from the caller, and must not lead out of the folders of these files.
bool fits_in_a_file_name(const std::string& ifname) { return ifname.find('/') == ifname.npos; }

// Type stays 0 when the request fails or the answer is not IPv4, and read_addresses tests for
// that. A netmask can be read through ifr_addr too, because the answers share one union in ifreq.
CNA_IPADDR ipv4_of(const nic::Device& socket, unsigned long request, const char* request_name) {
    CNA_IPADDR address{};
    ifreq record{};
    if (!socket.request(request, record)) {
        LOG_ERROR("Error %u %s calling ioctl(%s) for %s", WITH_ERRNO, request_name, socket.name().c_str());
    } else if (record.ifr_addr.sa_family == AF_INET) {
        base::store_bytes(
            address.Data, 0,
            base::bytes_of_record(record.ifr_addr).subspan(offsetof(sockaddr_in, sin_addr), sizeof(in_addr)));
        address.Type = CNA_IPADDR_V4;
    }
    return address;
}

// An interface that is down or a slave of a bond is not asked for addresses. If the flags cannot
// be read the answer is true, so the reading is at least tried.
bool has_addresses(const nic::Device& socket) {
    ifreq record{};
    if (!socket.request(SIOCGIFFLAGS, record)) {
        LOG_ERROR("Error %u %s calling ioctl(SIOCGIFFLAGS) for  %s", WITH_ERRNO, socket.name().c_str());
        return true;
    }
    // ifr_flags is a signed short; without the cast a set top bit would print as 0xFFFF8... in the
    // log.
    LOG_INFO("IPv4 interface %s flags=0x%X", socket.name().c_str(), static_cast<u16>(record.ifr_flags));
    return (record.ifr_flags & IFF_UP) && !(record.ifr_flags & IFF_SLAVE);
}

// The presence of the dhclient file decides: once it can be read, the dhcpcd file is not
// consulted, even if no server was found in the leases.
IpAddresses getDHCPServers(const std::string& ifname) {
    if (!fits_in_a_file_name(ifname)) return {};
    if (auto leases = host_file("/var/lib/dhclient/dhclient-" + ifname + ".leases", LogLevel::Debug))
        return getRedHatDHCPServers(*leases);
    return getSlesDHCPServers(
        host_file("/var/lib/dhcpcd/dhcpcd-" + ifname + ".info", LogLevel::Debug).value_or(""));
}

// The first file that can be read decides, even when it has no BOOTPROTO line. No answer makes
// read_ip_data judge by the DHCP servers instead.
std::optional<bool> getDHCPEnabled(const std::string& ifname) {
    Profile profile(__func__);
    if (!fits_in_a_file_name(ifname)) return std::nullopt;
    for (const char* folder :
         {"/etc/sysconfig/network-scripts", "/etc/sysconfig/network", "/etc/opt/oxa/platform"}) {
        // The parentheses build a std::string first; two plain char pointers could not be added.
        const std::string path = folder + ("/ifcfg-" + ifname);
        const auto text = base::file::read_text(base::host::path(path));
        LOG_DEBUG("getRedHatDHCPEnabled() - %s %s", text ? "opened file" : "Unable to open file",
                  path.c_str());
        if (text) return getRedHatDHCPEnabled(*text);
    }
    return std::nullopt;
}

void read_addresses(const nic::Device& socket, IpData& data) {
    const std::string& ifname = socket.name();
    CNA_IF_IP_PROPERTIES& head = data.head;
    head.IPv4Address = ipv4_of(socket, SIOCGIFADDR, "SIOCGIFADDR");
    head.IPv4GatewayAddr =
        getDefaultGateway(host_file("/proc/net/route", LogLevel::Debug).value_or(""), ifname);
    head.IPv4SubnetMask = ipv4_of(socket, SIOCGIFNETMASK, "SIOCGIFNETMASK");
    if (head.IPv4Address.Type && head.IPv4SubnetMask.Type)
        data.ipv4.emplace_back(head.IPv4Address).Prefix = cnaSubNetMaskToPrefixLen(head.IPv4SubnetMask);

    data.ipv6 = getIPv6Addresses(host_file("/proc/net/if_inet6", LogLevel::Debug).value_or(""), ifname);
    // Tests for fe80::/10, the first ten bits: FE 9A passes because 0x9A & 0xC0 is 0x80, FE C0
    // does not.
    auto is_link_local = [](const CNA_IPADDR& one) {
        return one.Data[0] == 0xFE && (one.Data[1] & 0xC0) == 0x80;
    };
    // A link-local address is unique only on its own link, so it needs the interface name as
    // scope.
    if (std::ranges::any_of(data.ipv6, is_link_local)) base::set_field(head.InterfaceScopeID, ifname);

    data.dhcp_servers = getDHCPServers(ifname);
    data.dns_servers = getDNSServers(host_file("/etc/resolv.conf", LogLevel::Error).value_or(""));
}
}  // namespace

IpData read_ip_data(const std::string& ifname) {
    IpData data;
    if (const auto socket = nic::Device::socket(ifname); has_addresses(socket)) read_addresses(socket, data);
    // Asked even when the addresses were skipped. For an interface that is down the server list is
    // empty, so without a word from the ifcfg file DHCP counts as off.
    data.head.IPv4DHCPEnabled = getDHCPEnabled(ifname).value_or(!data.dhcp_servers.empty());
    return data;
}

CNA_STATUS read_demo_ip_data(const std::string& ifname, IpData& data) {
    const PropertyFile file = cnaDemoOpen();
    Place place;
    if (CNA_STATUS status = find_demo_interface(file, ifname, place)) return status;
    auto read = [&](const std::string& key, auto& value) { cnaDemoGet(file, place.key(key), value); };
    auto read_list = [&](const char* count_key, const char* key, IpAddresses& list) {
        u32 count;
        read(count_key, count);
        // The count comes from the file, so kMostListed bounds the rows. Keys are numbered from 0,
        // as in "if.dns.server.0".
        for (u32 i = 0; i < std::min(count, kMostListed); ++i)
            read(key + std::to_string(i), list.emplace_back());
    };
    read("if.ipv4.address", data.head.IPv4Address);
    read("if.ipv4.mask", data.head.IPv4SubnetMask);
    read("if.ipv4.gateway", data.head.IPv4GatewayAddr);
    read("if.ipv6.gateway", data.head.IPv6GatewayAddr);
    read_list("if.ipv6.IPv6AddressCount", "if.ipv6.address.", data.ipv6);
    read_list("if.DHCPServerCount", "if.dhcp.server.", data.dhcp_servers);
    read_list("if.DNSServerCount", "if.dns.server.", data.dns_servers);
    return CNA_STATUS_OK;
}

// The caller owns the block and releases head and rows together with one free. With two IPv6
// addresses and one row in each other list, Length is the head plus five CNA_IPADDR.
CNA_IF_IP_PROPERTIES* IpData::hand_out() const {
    const std::size_t rows = ipv6.size() + dhcp_servers.size() + dns_servers.size() + ipv4.size();
    const std::size_t length = sizeof head + rows * sizeof(CNA_IPADDR);
    auto* block = static_cast<CNA_IF_IP_PROPERTIES*>(std::malloc(length));
    if (!block) throw std::bad_alloc();
    *block = head;
    block->Length = static_cast<u32>(length);
    auto* next = reinterpret_cast<CNA_IPADDR*>(block + 1);
    // An empty list still gets a pointer, to where the next list starts, so readers must go by the
    // count.
    auto append = [&](const IpAddresses& list, CNA_IPADDR*& first, u32& count) {
        first = next;
        count = static_cast<u32>(list.size());
        next = std::ranges::copy(list, next).out;
    };
    // The four lists appended here must be the four summed in `rows`, or the copies would run past
    // the block.
    append(ipv6, block->IPv6Addresses, block->IPv6AddressCount);
    append(dhcp_servers, block->DHCPServers, block->DHCPServerCount);
    append(dns_servers, block->DNSServers, block->DNSServerCount);
    append(ipv4, block->IPv4Addresses, block->IPv4AddressCount);
    return block;
}
