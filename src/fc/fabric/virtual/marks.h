// Virtual ports as menus sort and mark them. A mark (ConfigStatus) chooses a virtual port for what the page
// or command does next.
#pragma once
#include "core/model/virtual_ports.h"

// The virtual ports of a physical port: mark all; is one marked; are all?
void UpdateAllAdapterEntryNodesInAdapterList(const SDMDevice& port, bool mark);
bool CheckAdapterEntryConfigStatusInAdapterList(const SDMDevice& port);
bool all_are_marked(const SDMDevice& port);

// Gives the physical port of a virtual one its type of QoS. Null when it has none.
SDMDevice* UpdatePhysicalAdapterEntryByVirtualPortInAdapterList(const SDMDevice& port);

struct VirtualPortRow {
    i32 instance, id;
    base::Wwn name;
    base::PortId port_id;
};
void SortVirtualPortArray(std::vector<VirtualPortRow>& rows,
                          int key);  // 1 name, 2 port id, 3 id, else instance
