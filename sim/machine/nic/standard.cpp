// The requests that every network driver answers: ethtool, addresses, flags, MTU.
#include <arpa/inet.h>
#include <linux/ethtool.h>
#include <linux/sockios.h>
#include <net/if_arp.h>

#include <cerrno>

#include "base/text.h"
#include "sim/machine/nic/interface.h"

namespace sim {

namespace {
constexpr int kSmallestMtu = 576, kLargestMtu = 9600;

bool has_link(const Interface& interface) { return interface.nic.text("link") == "up"; }

void tell_settings(const Interface& interface, ethtool_cmd& settings) {
    // Without a link the speed is 0, whatever the description gives.
    settings.speed = static_cast<u16>(has_link(interface) ? interface.number("speed") : 0);
    // Anything but "half" counts as full duplex.
    settings.duplex = interface.nic.text("duplex") == "half" ? DUPLEX_HALF : DUPLEX_FULL;
    settings.port = PORT_FIBRE;
    settings.phy_address = static_cast<u8>(interface.number("port"));
}

void tell_driver(const Interface& interface, ethtool_drvinfo& info) {
    auto of_card = [&](std::string_view key) { return static_cast<u32>(interface.card.number(key)); };
    base::set_field(info.driver, interface.nic.text("driver"));
    base::set_field(info.version, interface.nic.text("driver_version"));
    base::set_field(info.fw_version, interface.running_firmware());
    // Domain 0, bus 4, slot 0 and function 1 give "0000:04:00.1".
    base::set_field(info.bus_info, base::format("%04x:%02x:%02x.%u", of_card("domain"), of_card("bus"),
                                                of_card("slot"), interface.number("function")));
    // Callers size their buffers by this number, so it has to come from the same counters() as the
    // names and values.
    info.n_stats = static_cast<u32>(interface.counters().size());
}

// Like the kernel, these write as many as there are, whatever the caller has room for.
void tell_counter_names(const Interface& interface, ethtool_gstrings& names) {
    // `len` is both the count and the next slot: the third name starts at byte 64. strncpy fills a
    // short name up with zeros, and a name of 32 characters or more gets no final zero.
    names.len = 0;
    for (const auto& [name, value] : interface.counters())
        std::strncpy(reinterpret_cast<char*>(names.data) + ETH_GSTRING_LEN * names.len++, name.c_str(),
                     ETH_GSTRING_LEN);
}
// Values are matched to names by position alone, so both must go through counters() in the same
// order.
void tell_counter_values(const Interface& interface, ethtool_stats& values) {
    values.n_stats = 0;
    for (const auto& [name, value] : interface.counters()) values.data[values.n_stats++] = value;
}

// The first word of the record is the command and decides which type the rest has. `wake` is used
// only by the two wake-on-LAN commands.
int ethtool(const Interface& interface, void* record) {
    auto* wake = static_cast<ethtool_wolinfo*>(record);
    switch (*static_cast<const u32*>(record)) {
        case ETHTOOL_GSET:
            tell_settings(interface, *static_cast<ethtool_cmd*>(record));
            return 0;
        case ETHTOOL_GDRVINFO:
            tell_driver(interface, *static_cast<ethtool_drvinfo*>(record));
            return 0;
        case ETHTOOL_GLINK:
            static_cast<ethtool_value*>(record)->data = has_link(interface);
            return 0;
        case ETHTOOL_GWOL:
            wake->supported = interface.nic.lacks("wol") ? 0 : WAKE_MAGIC;
            wake->wolopts = wake->supported && interface.number("wol") ? WAKE_MAGIC : 0;
            return 0;
        case ETHTOOL_SWOL:
            // Any option besides the magic packet is refused, and then nothing is changed.
            if (interface.nic.lacks("wol") || (wake->wolopts & ~u32{WAKE_MAGIC})) return EINVAL;
            interface.set("wol", wake->wolopts ? "1" : "0");
            return 0;
        case ETHTOOL_GSTRINGS:
            // Only the names of the counters are known; other string sets are refused.
            if (static_cast<ethtool_gstrings*>(record)->string_set != ETH_SS_STATS) return EOPNOTSUPP;
            tell_counter_names(interface, *static_cast<ethtool_gstrings*>(record));
            return 0;
        case ETHTOOL_GSTATS:
            tell_counter_values(interface, *static_cast<ethtool_stats*>(record));
            return 0;
        default:
            return EOPNOTSUPP;
    }
}

int tell_address(std::string_view text, sockaddr& place) {
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    // inet_pton needs a terminated string, which a view does not promise, hence the copy. Text
    // that is no IPv4 address leaves `place` untouched.
    if (inet_pton(AF_INET, std::string(text).c_str(), &address.sin_addr) != 1) return EADDRNOTAVAIL;
    std::memcpy(&place, &address, sizeof address);
    return 0;
}

void tell_resources(const Interface& interface, ifmap& map) {
    constexpr u64 kFirstWindow = 0x80000000, kWindow = 0x100000, kFirstInterrupt = 32;
    // Bus 4 and function 1 make 4 * 8 + 1 = 33, so the window runs from 0x82100000 to 0x821FFFFF
    // and the interrupt is 32 + 33 = 65.
    const u64 function = interface.card.number("bus") * 8 + interface.number("function");
    map = {};
    map.mem_start = kFirstWindow + function * kWindow;
    map.mem_end = map.mem_start + kWindow - 1;
    // The remainder keeps the interrupt between 32 and 159, which fits the byte.
    map.irq = static_cast<u8>(kFirstInterrupt + function % 128);
}
}  // namespace

int run_standard_request(const Interface& interface, unsigned long request, ifreq& record) {
    switch (request) {
        case SIOCETHTOOL:
            return ethtool(interface, record.ifr_data);
        case SIOCGIFHWADDR:
            // Clears sa_data too, so the bytes after the six of the address are zero.
            record.ifr_hwaddr = {ARPHRD_ETHER, {}};
            std::ranges::copy(interface.nic.named<base::Mac>("mac").bytes, record.ifr_hwaddr.sa_data);
            return 0;
        case SIOCGIFMAP:
            tell_resources(interface, record.ifr_map);
            return 0;
        case SIOCGIFFLAGS:
            // The interface is always up; only IFF_RUNNING follows the link.
            record.ifr_flags =
                IFF_UP | IFF_BROADCAST | IFF_MULTICAST | (has_link(interface) ? IFF_RUNNING : 0);
            return 0;
        case SIOCGIFADDR:
            return tell_address(interface.nic.text("ip"), record.ifr_addr);
        case SIOCGIFNETMASK:
            return tell_address(interface.nic.text("mask"), record.ifr_netmask);
        case SIOCGIFMTU:
            record.ifr_mtu = static_cast<int>(interface.number("mtu"));
            return 0;
        case SIOCSIFMTU:
            // Both limits are themselves allowed: 576 and 9600 pass, 575 and 9601 do not.
            if (record.ifr_mtu < kSmallestMtu || record.ifr_mtu > kLargestMtu) return EINVAL;
            // Written into the record, so later SIOCGIFMTU requests and the virtual ports in
            // sriov.cpp tell the new value.
            interface.set("mtu", std::to_string(record.ifr_mtu));
            return 0;
        default:
            return EOPNOTSUPP;
    }
}

}  // namespace sim
