/*
 * Turns the text of Linux network files into addresses and settings; the callers do the file
 * reading. Lines that lack the expected words or belong to another interface are skipped, and
 * empty text gives an empty result. The DHCP and DNS parsers share behind(), which gathers what
 * follows a keyword, and strToCNA_IPADDR, whose Type 0 marks a text that is no address.
 */
#include "nicmgr/hostinfo/network_files.h"

#include <arpa/inet.h>
#include <net/route.h>

#include "base/names.h"
#include "base/text.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/trace.h"

namespace {
constexpr std::size_t kLongestLine = 511;
constexpr std::string_view kBlanks = " \t\r\n";

std::vector<std::string_view> words(std::string_view line) { return base::tokens(line, kBlanks); }
// A field that is no hex number counts as 0.
u32 hex(std::string_view digits) { return static_cast<u32>(base::parse_number(digits, 16).value_or(0)); }

// What follows a keyword at the start of a line, for each line that has it.
std::vector<std::string> behind(std::string_view text, std::string_view keyword) {
    std::vector<std::string> rests;
    for (std::string_view line : base::lines(text, kLongestLine))
        if (line = base::trim(line); line.starts_with(keyword))
            rests.emplace_back(base::trim(line.substr(keyword.size())));
    return rests;
}

// Any text that is not empty gives one row, of Type 0 if it does not convert; getDNSServers drops
// such rows instead.
IpAddresses dhcp_server(const std::string& text) {
    if (text.empty()) return {};
    LOG_DEBUG("Converting [%s]", text.c_str());
    return {strToCNA_IPADDR(text)};
}
}  // namespace

// inet_pton returns 1 only for a valid address, 0 for other text. Data holds network order from
// its first byte on, 4 bytes for IPv4 and 16 for IPv6.
CNA_IPADDR strToCNA_IPADDR(const std::string& text) {
    CNA_IPADDR address{};
    if (inet_pton(AF_INET, text.c_str(), address.Data) == 1)
        address.Type = CNA_IPADDR_V4;
    else if (inet_pton(AF_INET6, text.c_str(), address.Data) == 1)
        address.Type = CNA_IPADDR_V6;
    LOG_DEBUG("strToCNA_IPADDR(%s) Converts to [%s]", text.c_str(), text_of(address).c_str());
    return address;
}

// Takes the interface's first route with destination 0 and the gateway flag. For "eth0 00000000
// 0101A8C0 0003" the flags contain RTF_GATEWAY (2), and the gateway stored low byte first is C0 A8
// 01 01, that is 192.168.1.1. The heading line drops out because its first word is not the
// interface.
CNA_IPADDR getDefaultGateway(std::string_view routes, std::string_view ifname) {
    enum { kName, kDestination, kGateway, kFlags };
    CNA_IPADDR gateway{};
    for (std::string_view line : base::lines(routes, kLongestLine)) {
        const auto field = words(line);
        if (field.size() <= kFlags || field[kName] != ifname) continue;
        if (hex(field[kDestination]) != 0 || !(hex(field[kFlags]) & RTF_GATEWAY)) continue;
        base::store_le32(gateway.Data, 0, hex(field[kGateway]));
        gateway.Type = CNA_IPADDR_V4;
        break;
    }
    return gateway;
}

// The numbers in these lines are hex without a prefix: a prefix length of "40" means 64. The
// address is 32 digits without colons, which is why inet_pton is not used; a line whose address
// does not parse is skipped.
IpAddresses getIPv6Addresses(std::string_view if_inet6, std::string_view ifname) {
    enum { kAddress, kIndex, kPrefix, kScope, kFlags, kName };
    Profile profile(__func__);
    IpAddresses addresses;
    for (std::string_view line : base::lines(if_inet6, kLongestLine)) {
        const auto field = words(line);
        if (field.size() <= kName || field[kName] != ifname) continue;
        const auto bytes = base::parse_name<base::Name<16>>(field[kAddress]);
        if (!bytes) continue;
        CNA_IPADDR& address = addresses.emplace_back(address_at<CNA_IPADDR>(bytes->bytes));
        address.Type = CNA_IPADDR_V6;
        address.Prefix = static_cast<u8>(hex(field[kPrefix]));
        address.ScopeID = hex(field[kScope]);
    }
    return addresses;
}

IpAddresses getRedHatDHCPServers(std::string_view leases) {
    const auto rests = behind(leases, "option dhcp-server-identifier");
    if (rests.empty()) return {};
    const std::string& newest = rests.back();
    LOG_DEBUG("Parsing [%s]", newest.c_str());
    return dhcp_server(newest.substr(0, newest.find_first_of(" \t;")));
}

IpAddresses getSlesDHCPServers(std::string_view info) {
    const auto rests = behind(info, "DHCPSID");
    if (rests.empty()) return {};
    LOG_DEBUG("Parsing [%s]", rests[0].c_str());
    if (!rests[0].starts_with('=')) return {};
    std::string_view value = base::trim(std::string_view(rests[0]).substr(1));
    if (value.starts_with('\'')) value.remove_prefix(1);
    return dhcp_server(std::string(value.substr(0, value.find_first_of(" \t'"))));
}

// Keeps the order of the file, and cuts off whatever follows the address on its line.
IpAddresses getDNSServers(std::string_view resolv_conf) {
    IpAddresses servers;
    for (const std::string& rest : behind(resolv_conf, "nameserver"))
        if (CNA_IPADDR server = strToCNA_IPADDR(rest.substr(0, rest.find_first_of(kBlanks))); server.Type)
            servers.push_back(server);
    return servers;
}

std::optional<bool> getRedHatDHCPEnabled(std::string_view ifcfg) {
    Profile profile(__func__);
    for (std::string_view whole : base::lines(ifcfg, kLongestLine)) {
        std::string line(base::trim_end(whole));
        LOG_DEBUG("getRedHatDHCPEnabled() - line=[%s]", line.c_str());
        // With all blanks gone, "BOOTPROTO = dhcp" is recognized too. A commented line still
        // starts with '#' and does not match.
        std::erase_if(line, base::is_space);
        LOG_DEBUG("getRedHatDHCPEnabled() - sline=[%s]", line.c_str());
        if (!line.starts_with("BOOTPROTO=")) continue;
        LOG_DEBUG("getRedHatDHCPEnabled() - found [%s]", line.c_str());
        // The first BOOTPROTO line settles it: another value gives false, which differs from no
        // answer at all.
        return base::same_word(line, "BOOTPROTO=dhcp");
    }
    return std::nullopt;
}

std::optional<u16> getLinuxVendorID(std::string_view devices, bool extra_column, u32 bus, u32 device,
                                    u32 function) {
    // The list names a device by bus and packed device and function: bus 2, device 3, function 1
    // gives 3 * 8 + 1 = 0x19, so "0219".
    const std::string place = base::format("%2.2x%2.2x", bus, device * 8 + function);
    for (std::string_view line : base::lines(devices)) {
        const auto field = words(line.substr(0, 30));
        // extra_column shifts both columns by one. The word behind the place starts with the
        // vendor's four digits: "12345678" gives 0x1234.
        if (field.size() >= 2u + extra_column && base::same_word(field[extra_column], place))
            return static_cast<u16>(hex(field[extra_column + 1].substr(0, 4)));
    }
    return std::nullopt;
}
