/*
 * Turns the fcport, vport and target records of a description into numbered ports and the targets
 * that each port sees. Ports and targets point to their records instead of copying them, so a
 * place written by move_target shows in the next lookup. number_ports makes the ports that the
 * other functions take. A search by address goes through targets_of and so compares the same bus
 * and id that a listing shows.
 */
#include "sim/machine/fc/ports.h"

#include <algorithm>

#include "base/text.h"

namespace sim {

base::PortId Port::id() const {
    // A virtual port keeps the physical port's id but for the last byte: 01 02 00 with an `id` of
    // 5 gives 01 02 05.
    auto id = physical->named<base::PortId>("portid");
    if (is_virtual()) id.bytes[2] = static_cast<u8>(own->number("id"));
    return id;
}

u32 Port::host_number() const {
    return is_virtual() ? instance : static_cast<u32>(physical->number("hostno"));
}

std::string_view Port::version(std::string_view key) const {
    // The driver's version is not looked for on the card, even if the port has none.
    if (physical->has(key) || key == "driver") return physical->text(key);
    static constexpr std::pair<std::string_view, std::string_view> kOnCard[] = {
        {"optrom", "bios"},    {"bi_fw", "firmware"}, {"bi_efi", "efi"},
        {"bi_fcode", "fcode"}, {"bi_mpi", "mpi"},     {"bi_xtb", "xtb"},
    };
    for (auto [own_key, card_key] : kOnCard)
        if (key == own_key) return card->text(card_key);
    return card->text(key);
}

std::vector<Port> number_ports(Description& description) {
    std::vector<Port> ports;
    for (Record* record : description.all("fcport")) {
        Record* card = description.find("card", record->text("card"));
        if (!card) give_up("port " + record->name() + " is on no card");
        ports.push_back({static_cast<u32>(ports.size()), record, record, card});
    }
    for (Record* record : description.all("vport")) {
        // The search covers the virtual ports added so far as well; taking `physical->physical`
        // leads to the fcport in either case.
        auto physical = std::find_if(ports.begin(), ports.end(),
                                     [&](const Port& port) { return port.name() == record->text("on"); });
        if (physical == ports.end()) give_up("virtual port " + record->name() + " is on no port");
        ports.push_back({static_cast<u32>(ports.size()), record, physical->physical, physical->card});
    }
    return ports;
}

// Places that ports gave to a target stand in its record by port: "fc4:0:1", with bus and id.
void move_target(const Port& port, const Target& target, u16 bus, u16 id) {
    std::string places = base::format("%s:%u:%u", port.name().c_str(), bus, id);
    // Places on other ports are kept: moving a target on fc4 to 0:7 turns "fc4:0:1,fc5:0:2" into
    // "fc4:0:7,fc5:0:2". The colon keeps fc4 from matching fc40.
    for (const std::string& other : target.record->list("places"))
        if (!other.starts_with(port.name() + ":")) places += "," + other;
    target.record->set("places", places);
}

static void find_place(const Port& port, Target& target) {
    for (const std::string& place : target.record->list("places")) {
        const std::vector<std::string> parts = base::split(place, ':');
        if (parts.size() != 3 || parts[0] != port.name()) continue;
        target.bus = static_cast<u16>(base::parse_number(parts[1]).value_or(0));
        target.id = static_cast<u16>(base::parse_number(parts[2]).value_or(0));
    }
}

std::vector<Target> targets_of(Description& description, const Port& port, std::string_view list) {
    std::vector<Target> targets;
    u16 place = 0;
    for (Record* record : description.all("target")) {
        if (!record->lists("on", port.name())) continue;
        // Each target that the port sees takes up a place, even if it has an `id` or the list
        // leaves it out. So ids do not depend on the list: no id, id 7, no id gives 0, 7, 2.
        u16 id = record->has("id") ? static_cast<u16>(record->number("id")) : place;
        ++place;
        if (!list.empty() && !record->lists("lists", list)) continue;
        targets.push_back({record, static_cast<u16>(record->number("bus")), id});
        find_place(port, targets.back());
    }
    return targets;
}

std::optional<Target> find_target(Description& description, const Port& port,
                                  const DESTINATIONADDRESS& address) {
    for (const Target& target : targets_of(description, port)) {
        const auto& wanted = address.AddressUsing;
        bool same = false;
        // An address type other than these four matches nothing.
        switch (address.AddressType) {
            case 1:
                same = target.node_name() == base::Wwn(wanted.NodeWWN);
                break;
            case 2:
                same = target.port_name() == base::Wwn(wanted.PortWWN);
                break;
            case 3:
                same = target.port_id() == base::PortId(wanted.PortID);
                break;
            case 4:
                same = target.bus == wanted.ScsiTarget.BusNumber && target.id == wanted.ScsiTarget.TargetID;
                break;
        }
        if (same) return target;
    }
    return std::nullopt;
}

}  // namespace sim
