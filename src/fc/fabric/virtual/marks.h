// Virtual ports as menus show, sort and mark them. A mark (ConfigStatus) chooses a virtual port for what the
// page or command does next.
#pragma once
#include "core/model/adapters.h"

std::vector<AdapterEntry*> virtual_ports_of(const SDMDevice& port);  // the listed ones, by their ids

// Stores `entry` over the listed one with its names, and marks it: mode 0 turns the mark over, else it
// becomes `mark`. 0, or 8 without an entry.
int UpdateAdapterEntryNodeInAdapterList(const AdapterEntry* entry, u8 mark, int mode);

// The virtual ports of a physical port: mark all; is one marked; is one marked otherwise than `mark`? 8
// without a port.
int UpdateAllAdapterEntryNodesInAdapterList(const SDMDevice* port, u8 mark);
int CheckAdapterEntryConfigStatusInAdapterList(const SDMDevice* port);
int CheckvPortConfigStatusInAdapterList(const SDMDevice* port, u8 mark);

SDMDevice* FindDeviceInDeviceListByAdapterEntry(const AdapterEntry* entry);        // listed port
SDMDevice* FindPhysicalPortByVirtualPortInAdapterList(const AdapterEntry* entry);  // core record of its board
AdapterEntry* UpdatePhysicalAdapterEntryByVirtualPortInAdapterList(
    const AdapterEntry* entry);  // takes its QoS type

struct VirtualPortRow {
    i32 instance, id;
    base::Wwn name;
    base::PortId port_id;
};
void SortVirtualPortArray(std::vector<VirtualPortRow>& rows,
                          int key);  // 1 name, 2 port id, 3 id, else instance
