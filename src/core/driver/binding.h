// How a port's driver tells its targets apart.
#pragma once
#include "core/board/device.h"

// Whether the port's driver binds targets by port name (1) or by port id (0), and the library's status; a
// driver that does not tell binds by port name. The driver's settings are read each time: ask once for a
// walk.
u32 isBindByPortName(const SDMDevice* port, u32& by_port_name);
bool binds_by_port_name(const SDMDevice& port);

// As the port's driver knows targets: by both names, or by port id alone.
SDMTarget* FindTargetByWWNNAndWWPNOrPortIdInTargetList(const SDMDevice& port, const base::Wwn& node_name,
                                                       const base::Wwn& port_name, const base::PortId& id);
