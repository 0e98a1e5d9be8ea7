// Which LUNs of its bound targets a port may use: the changes of `-m`. Callers have seen that the port binds
// by port name, and have asked refuse_failover_driver().
#pragma once
#include <vector>

#include "core/board/device.h"

struct LunItem {
    base::Wwn node, port;  // of the target
    u16 lun;
    bool selected;
};
using LunItems = std::vector<LunItem>;

void AddLunItemToList(LunItems& requests, const LunItem& wanted);  // of two for one LUN the later counts

// Single LUNs; all of one target; all of all bound targets.
int saveLunDataSpecificTargetSpecificLun(const SDMDevice& port, const LunItems& requests);
int saveLunDataSpecificTarget(const SDMDevice& port, const base::Wwn& node_name, const base::Wwn& port_name,
                              bool selected);
int saveLunDataAll(const SDMDevice& port, bool selected);
