// What all reports about ports have in common: one function shows a port, and runs for the port that the user
// named or for every port.
#pragma once
#include <variant>

#include "core/board/device.h"

struct PortDisplay {
    int (*show)(
        SDMDevice& port);  // as text, or as XML elements without the document around them; 0 when it could
    const char* failure;   // what is said when it could not; %d: the instance
};

int display_port(const PortDisplay& display, SDMDevice& port);

// A port as the user names it: by instance or by port name.
using PortKey = std::variant<u32, base::Wwn>;
SDMDevice* find_port(const PortKey& key);    // null when there is none
SDMDevice* locate_port(const PortKey& key);  // the same, and then the user is told

int display_port(const PortDisplay& display, const PortKey& key);  // names the port when there is none

// Bridge engines are passed over. The status of the last port; 8 when there was none to show.
int display_all_ports(const PortDisplay& display);
