/*
 * Looks up ports and targets in the host's one device list and asks a port's driver how it binds
 * targets. The lookups return pointers to the records themselves, or null when nothing matches.
 */
#include "core/device.h"

#include "core/driver_features.h"
#include "core/log.h"

NamedList<SDMDevice>& GetDeviceList() {
    // Made at the first call and kept until the program ends, so all callers share one list.
    static NamedList<SDMDevice> list;
    return list;
}

SDMDevice* FindDeviceInDeviceList(const SDMDevice& port) {
    return GetDeviceList().find(port.node(), port.port(), port.port_id());
}

SDMDevice* FindSDMAPIAdapterByWWPN(const base::Wwn& port_name) {
    SDMDevice* port = GetDeviceList().find(port_name);
    if (port)
        VTCXLogMessage(kDebug, "Found HBA WWPN 0x%02x%02x%02x%02x%02x%02x%02x%02x\n",
                       NAME_BYTES(port_name.bytes));
    return port;
}

SDMTarget* FindTargetInTargetListPrim(const base::Wwn* node_name, const base::Wwn& port_name) {
    // Ports are searched in list order and the first match wins: a target reached through two
    // ports is found under the earlier one.
    for (const auto& port : GetDeviceList()) {
        SDMTarget* target =
            node_name ? port->Targets->find(*node_name, port_name) : port->Targets->find(port_name);
        if (target) return target;
    }
    return nullptr;
}

SDMTarget* FindTargetByWWNNAndWWPNOrPortIdInTargetList(const SDMDevice& port, const base::Wwn& node_name,
                                                       const base::Wwn& port_name, const base::PortId& id) {
    return find_target(port, binds_by_port_name(port), node_name, port_name, id);
}

SDMTarget* find_target(const SDMDevice& port, bool by_port_name, const base::Wwn& node_name,
                       const base::Wwn& port_name, const base::PortId& id) {
    // By name, both names must match and the id is ignored; otherwise the id alone decides.
    return by_port_name ? port.Targets->find(node_name, port_name) : port.Targets->find(id);
}

u32 isBindByPortName(const SDMDevice* port, u32& by_port_name) {
    if (!port) {
        CoreLogMessage(kError, "GetFeatures: Adapter not found.\n");
        return SDM_INVALID_PARAMETER;
    }
    FEATURE_GET_ENTRY feature{};
    u32 status = SDGetHbaFeature(port->DeviceHandle, kBindByPortName, &feature);
    // After a failed query the caller's value stays as it was.
    if (status == SDM_OK)
        by_port_name = feature.Current;
    else
        VTCXLogMessage(kDebug, "GetFeatures: SDGetHbaSupportedFeatureList failed with error:  %d.\n", status);
    return status;
}

bool binds_by_port_name(const SDMDevice& port) {
    u32 by_port_name = 0;
    // A failed query counts as binding by port name. After a good one only the value 1 does.
    return isBindByPortName(&port, by_port_name) != SDM_OK || by_port_name == 1;
}

int CoreGetAdapterPCIProperty(const SDMDevice* port, AdapterPCIProperty& property) {
    if (!port) return -1;
    const CHIPPROPERTY& chip = port->DeviceChipProperty;
    // The slot number holds the function in its low three bits and the device in the five above:
    // 0x21 is device 4, function 1.
    u8 function = port->pci_function();
    bool first = function == 0 || function == 2 || function == 6;
    property = {chip.DeviceID,      chip.ChipType,     static_cast<u16>(first ? 1 : 2),
                port->pci_device(), chip.PciBusNumber, function};
    VTCXLogMessage(kDebug, "PCI device 0x%x, chip type 0x%x, device %d, bus %d, function %d",
                   property.DeviceID, property.ChipType, property.DeviceNumber, property.BusNumber,
                   property.FunctionNumber);
    return 0;
}
