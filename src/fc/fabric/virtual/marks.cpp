#include "fc/fabric/virtual/marks.h"

#include <algorithm>

#include "base/cli_status.h"
#include "core/model/ports.h"

std::vector<AdapterEntry*> virtual_ports_of(const SDMDevice& port) {
    const AdapterEntry* physical = FindAdapterInAdapterListBySDMDevice(&port);
    if (!physical || physical->InterfaceType != kPhysicalInterface) return {};
    return virtual_ports_of(*physical);
}

int UpdateAdapterEntryNodeInAdapterList(const AdapterEntry* entry, u8 mark, int mode) {
    if (!entry) return kHbaNotFound;
    AdapterEntry* listed = UpdateAdapterEntryInAdapterList(entry);
    if (!listed) return 0;
    *listed = *entry;
    listed->ConfigStatus = mode == 0 ? listed->ConfigStatus == 0 : mark;
    return 0;
}

int UpdateAllAdapterEntryNodesInAdapterList(const SDMDevice* port, u8 mark) {
    if (!port) return kHbaNotFound;
    for (AdapterEntry* entry : virtual_ports_of(*port)) entry->ConfigStatus = mark;
    return 0;
}

int CheckAdapterEntryConfigStatusInAdapterList(const SDMDevice* port) {
    if (!port) return 0;
    auto entries = virtual_ports_of(*port);
    return std::any_of(entries.begin(), entries.end(), [](auto* entry) { return entry->ConfigStatus == 1; });
}

int CheckvPortConfigStatusInAdapterList(const SDMDevice* port, u8 mark) {
    if (!port) return kHbaNotFound;
    auto entries = virtual_ports_of(*port);
    return std::any_of(entries.begin(), entries.end(),
                       [&](auto* entry) { return entry->ConfigStatus != mark; });
}

SDMDevice* FindDeviceInDeviceListByAdapterEntry(const AdapterEntry* entry) {
    SDMDevice* port = entry ? FindDeviceInDeviceListByDeviceWWPN(entry->WWPN) : nullptr;
    return port && port->node() == entry->WWNN ? port : nullptr;
}

SDMDevice* FindPhysicalPortByVirtualPortInAdapterList(const AdapterEntry* entry) {
    const AdapterEntry* physical = FindPhysicalAdapterEntryByVirtualPortInAdapterList(entry);
    return physical ? FindSDMAPIAdapterByWWPN(physical->WWPN) : nullptr;
}

AdapterEntry* UpdatePhysicalAdapterEntryByVirtualPortInAdapterList(const AdapterEntry* entry) {
    if (!entry) return nullptr;
    auto same_place = [&](const AdapterEntry& other) {  // on the fabric: domain and area
        return other.SerialNumber == entry->SerialNumber && other.InterfaceType == kPhysicalInterface &&
               std::equal(other.PortID.bytes.begin(), other.PortID.bytes.begin() + 2,
                          entry->PortID.bytes.begin());
    };
    std::list<AdapterEntry>& entries = GetAdapterList();
    auto physical = std::find_if(entries.begin(), entries.end(), same_place);
    if (physical == entries.end()) return nullptr;
    physical->QoSType = entry->QoSType;
    physical->QoSBwType = entry->QoSBwType;
    physical->QoSVal = entry->QoSType == 1 ? 0 : 1;
    return &*physical;
}

void SortVirtualPortArray(std::vector<VirtualPortRow>& rows, int key) {
    std::stable_sort(rows.begin(), rows.end(), [key](const VirtualPortRow& a, const VirtualPortRow& b) {
        switch (key) {
            case 1:
                return a.name < b.name;
            case 2:
                return a.port_id < b.port_id;
            case 3:
                return a.id < b.id;
            default:
                return a.instance < b.instance;
        }
    });
}
