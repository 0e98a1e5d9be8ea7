// What both forms of the topology report say, collected once.
#pragma once
#include "fc/fabric/topology/picture.h"
#include "report/fields.h"

// A switch, hub or bridge. What it says of itself is empty when it does not answer.
struct ElementValues {
    Value type, name, domain, management_id, port_count, beacon;
    Value address, model, symbolic_name, serial_number, mac, firmware;  // with a management address
};
ElementValues values_of(const InterConnectElement& element);

// A port at the edge of the fabric; of a stranger only the port name is known.
struct EndValues {
    enum { kTarget, kOwnPort, kStranger } form = kStranger;
    Value kind;  // "Tape", "Target", "Initiator", "ISL"
    Value node_name, port_name, vendor, serial_number;
    Value product, revision;                                               // of a target
    Value model, alias, port_alias, driver, firmware, device_count, host;  // of a port of this host
};
EndValues values_of(const InterConnectAttachedPort& attached, const InterConnectElement& element,
                    const InterConnectPort& port);
EndValues values_of(const InterConnectElement& adapter, const InterConnectPort& its_port);
