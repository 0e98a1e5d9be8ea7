/*
 * Finds what an entry of the port's target table leads to among the described portals and targets.
 * The entry's address and TCP port name a portal, the portal's list and the entry's name give a
 * target, and the CHAP row in flash decides whether either admits the port. Textual and binary
 * addresses are both turned into a DriverAddress and compared by same_address. Ping, the IPv6
 * tables and the IP states are answered here too, from the same records and the running block.
 */
#include "sim/machine/iscsi/network.h"

#include <arpa/inet.h>

#include "sim/machine/iscsi/firmware.h"

namespace sim::iscsi {

namespace {
Record* portal_named_by(const Port& port, base::Bytes entry) {
    // Without a link no portal is found, so the lookups and admissions built on this fail as well.
    if (!port.has_link()) return nullptr;
    for (Record* portal : port.session->description.all("portal"))
        if (same_address(address_in(portal->text("address")), address_of(entry)) &&
            portal->number("port") == base::load_le16(entry, kTcpPort))
            return portal;
    return nullptr;
}

// The firmware takes name and secret from the port's table in flash.
bool knows_login(const Port& port, base::Bytes entry, const Record& peer) {
    constexpr u32 kUsesChap = 0x80, kChapItem = 0x06, kChapSize = 364;
    // A peer without a user admits anyone. Otherwise the entry has to ask for CHAP, and the row
    // that it names must hold the peer's name and secret.
    if (peer.text("user").empty()) return true;
    if (!(base::load_le16(entry, kLoginOptions) & kUsesChap)) return false;
    const std::vector<u8> chap = port.chip.chip.read(
        {item_place(port, kChapItem)->offset + base::load_le16(entry, kChapIndex) * kChapSize, kChapSize});
    // A row counts only with its mark at byte 362. Byte 3 gives the length of the secret, which
    // begins at byte 4.
    return base::load_le16(chap, 362) == 0x4092 && base::text_at(chap, 104, 256) == peer.text("user") &&
           base::text_at(chap, 4, chap[3]) == peer.text("secret");
}
}  // namespace

DriverAddress address_of(base::Bytes entry) {
    DriverAddress address{};
    // Copies 16 bytes for IPv4 as well; same_address looks at just the first four of those.
    std::copy_n(entry.begin() + kAddress, 16, address.bytes);
    address.type = (base::load_le16(entry, 0) & kIpv6) != 0;
    return address;
}

DriverAddress address_in(std::string_view text) {
    DriverAddress address{};
    address.type = std::ranges::count(text, ':') > 1;
    const std::string bare(address.type ? text : text.substr(0, text.find(':')));
    inet_pton(address.type ? AF_INET6 : AF_INET, bare.c_str(), address.bytes);
    return address;
}

bool same_address(const DriverAddress& a, const DriverAddress& b) {
    return a.type == b.type && std::memcmp(a.bytes, b.bytes, a.type ? 16 : 4) == 0;
}

std::vector<Record*> portals_of(const Port& port, const Record& target) {
    std::vector<Record*> portals = port.session->description.all("portal");
    std::erase_if(portals, [&](const Record* portal) { return !portal->lists("targets", target.name()); });
    return portals;
}

Record* portal_admitting(const Port& port, base::Bytes entry) {
    Record* portal = portal_named_by(port, entry);
    return portal && knows_login(port, entry, *portal) ? portal : nullptr;
}

// A target of the right name isn't enough: the portal that the entry leads to has to list it.
Record* target_named_by(const Port& port, base::Bytes entry) {
    const Record* portal = portal_named_by(port, entry);
    for (Record* target : port.session->description.all("itarget"))
        if (portal && portal->lists("targets", target->name()) &&
            target->text("name") == base::text_at(entry, kName, 224))
            return target;
    return nullptr;
}

// Checks the target's own user and secret; those of the portal are the matter of portal_admitting.
Record* target_admitting(const Port& port, base::Bytes entry) {
    Record* target = target_named_by(port, entry);
    return target && knows_login(port, entry, *target) ? target : nullptr;
}

u32 ping(Port& port, Exchange& exchange) {
    const auto request = base::load_record<DriverPingRecord>(exchange.in);
    // These hosts and the portals are the ones that answer. address_in drops the port from an IPv4
    // text, so a server with a port can be compared as well.
    std::vector<std::string_view> hosts = {port.record.text("gateway"), port.record.text("isns_server")};
    for (const Record* portal : port.session->description.all("portal"))
        hosts.push_back(portal->text("address"));
    const bool answered = port.has_link() && std::ranges::any_of(hosts, [&](std::string_view host) {
                              return same_address(address_in(host), request.address);
                          });
    return answered ? exchange.give_record(request) : EXT_STATUS_ERR;
}

u32 tell_ipv6_table(Port& port, const Ipv6TableForm& form, Exchange& exchange) {
    std::vector<u64> rows = port.record.numbers("neighbours");
    // The router tables ignore the neighbours: they have one row, number 0, once a router was
    // solicited, and none before.
    if (form.sub_code >= EXT_SC_GET_DEFAULT_ROUTERS) rows.assign(port.load("solicited").has_value(), 0);
    std::vector<u8> table(form.size());
    for (u64 row : rows) {
        // A row's number is its place in the table, so gaps stay zero. Row 2 begins two row sizes
        // behind the head and gets the address fe80::3.
        const u64 at = form.kHead + row * form.row_size;
        base::store_be16(table, at, 0xFE80);
        base::store_u8(table, at + 15, static_cast<u8>(row + 1));
        base::store_u8(table, at + form.in_use_at, 1);
    }
    return exchange.give(table);
}

u32 solicit_router(Port& port, Exchange& exchange) {
    // Only the presence of what is kept counts for tell_ipv6_table. Without a link the call
    // succeeds too, but no router appears.
    if (port.has_link()) port.keep("solicited", exchange.in);
    return EXT_STATUS_OK;
}

u32 tell_ip_state(Port& port, Exchange& exchange) {
    constexpr u32 kPlaces[] = {kBlockAddress, 528, 560, 576};
    const u32 index = exchange.option;
    if (index >= std::size(kPlaces)) return EXT_STATUS_INVALID_PARAM;
    const Block block = running_block(port);
    std::array<u8, 32> state{};
    // Index 0 is the IPv4 address with 4 bytes, the others are IPv6 with 16. The state follows at
    // byte 16 in both cases: for index 2 the address comes from 560 and the state from 546 + 1 =
    // 547.
    std::copy_n(&block[kPlaces[index]], index ? 16 : 4, state.begin());
    state[16] = block[index ? kBlockIpv6States + index - 1 : kBlockAddressState];
    return exchange.give(state);
}

}  // namespace sim::iscsi
