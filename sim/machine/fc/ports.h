// FC ports as the device-management and the HBA API library number them, and the targets that they see.
#pragma once
#include <optional>

#include "base/outside/sdm.h"
#include "sim/machine/description.h"

namespace sim {

struct Port {
    u32 instance;
    Record* own;       // the fcport or vport
    Record* physical;  // the fcport; a virtual port has names, id, targets and counters of its own, all else
                       // is here
    Record* card;

    const std::string& name() const { return own->name(); }
    bool is_virtual() const { return own != physical; }
    base::Wwn node_name() const { return own->named<base::Wwn>("wwnn"); }
    base::Wwn port_name() const { return own->named<base::Wwn>("wwpn"); }
    base::PortId id() const;
    bool is_up() const { return physical->number("state") == 1; }
    u32 host_number() const;

    // A version as the port tells it; without a text of its own that of its card.
    std::string_view version(std::string_view key) const;
};

// All ports by instance: the physical ones in the order of the description, then the virtual ones.
std::vector<Port> number_ports(Description& description);

struct Target {
    Record* record;
    u16 bus, id;
    const std::string& name() const { return record->name(); }
    base::Wwn node_name() const { return record->named<base::Wwn>("wwnn"); }
    base::Wwn port_name() const { return record->named<base::Wwn>("wwpn"); }
    base::PortId port_id() const { return record->named<base::PortId>("portid"); }
};

// The targets that a port sees and that appear in the given list (disc, 7, 8, 16), or in any.
std::vector<Target> targets_of(Description& description, const Port& port, std::string_view list = "");
// Gives a target another place, for this port only.
void move_target(const Port& port, const Target& target, u16 bus, u16 id);
std::optional<Target> find_target(Description& description, const Port& port,
                                  const DESTINATIONADDRESS& address);

}  // namespace sim
