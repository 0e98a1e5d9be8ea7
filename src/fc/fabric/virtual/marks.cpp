#include "fc/fabric/virtual/marks.h"

#include <algorithm>

void UpdateAllAdapterEntryNodesInAdapterList(const SDMDevice& port, bool mark) {
    for (SDMDevice* own : virtual_ports_of(port)) own->ConfigStatus = mark;
}

bool CheckAdapterEntryConfigStatusInAdapterList(const SDMDevice& port) {
    return std::ranges::count(virtual_ports_of(port), true, &SDMDevice::ConfigStatus) > 0;
}

bool all_are_marked(const SDMDevice& port) {
    return std::ranges::count(virtual_ports_of(port), false, &SDMDevice::ConfigStatus) == 0;
}

SDMDevice* UpdatePhysicalAdapterEntryByVirtualPortInAdapterList(const SDMDevice& port) {
    SDMDevice* physical = port.PhysicalPort;
    if (!physical) return nullptr;
    physical->QoSType = port.QoSType;
    physical->QoSBwType = port.QoSBwType;
    physical->QoSVal = port.QoSType == 1 ? 0 : 1;
    return physical;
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
