/*
 * Keeps the host's ports in one list and finds ports and targets by name or port id. Port lookups
 * use that list's index; target lookups go on to the Targets list of a port. The pointers handed
 * out are not owned by the caller and last only while something still holds the record.
 */
#include "core/board/device.h"

#include "core/runtime/log.h"
#include "core/runtime/per_command.h"

u32 size_in_mib(u64 last_block, u32 block_size) {
    constexpr u32 kMiB = 1 << 20;
    if (block_size == 0) return 0;
    // Up to 0xFFFF the divisor is at least 16, never zero: 512-byte blocks make 2048 per MiB, so
    // last_block 4194304 gives 2048.
    return static_cast<u32>(block_size <= 0xFFFF ? last_block / (kMiB / block_size)
                                                 : last_block * (block_size >> 20));
}

static NamedList<SDMDevice> g_DeviceList;
static const AnewInChildren anew(g_DeviceList);

NamedList<SDMDevice>& GetDeviceList() { return g_DeviceList; }

SDMDevice* FindDeviceInDeviceList(const SDMDevice& port) {
    // All three must match, the id as it was when the record was added.
    return GetDeviceList().find(port.node(), port.port(), port.port_id());
}

SDMDevice* FindSDMAPIAdapterByWWPN(const base::Wwn& port_name) {
    SDMDevice* port = GetDeviceList().find(port_name);
    if (!port) return nullptr;
    for (const char* word : {"Found", "Matching"})
        VTCXLogMessage(kDebug, "%s HBA WWPN 0x%02x%02x%02x%02x%02x%02x%02x%02x\n", word,
                       NAME_BYTES(port_name.bytes));
    return port;
}

SDMTarget* FindTargetInTargetListPrim(const base::Wwn* node_name, const base::Wwn& port_name) {
    for (const auto& port : GetDeviceList()) {
        SDMTarget* target =
            node_name ? port->Targets->find(*node_name, port_name) : port->Targets->find(port_name);
        if (target) return target;
    }
    return nullptr;
}

SDMTarget* find_target(const SDMDevice& port, bool by_port_name, const base::Wwn& node_name,
                       const base::Wwn& port_name, const base::PortId& id) {
    // By name, the node name must match too; otherwise the id alone decides.
    return by_port_name ? port.Targets->find(node_name, port_name) : port.Targets->find(id);
}

int CoreGetAdapterPCIProperty(const SDMDevice* port, AdapterPCIProperty& property) {
    if (!port) return -1;
    const CHIPPROPERTY& chip = port->DeviceChipProperty;
    u8 function = port->pci_function();
    bool first = function == 0 || function == 2 || function == 6;
    // PciSlotNumber 0x1A gives device 3, function 2 and so port 1.
    property = {chip.DeviceID,      chip.ChipType,     static_cast<u16>(first ? 1 : 2),
                port->pci_device(), chip.PciBusNumber, function};
    VTCXLogMessage(kDebug, "PCI device 0x%x, chip type 0x%x, device %d, bus %d, function %d",
                   property.DeviceID, property.ChipType, property.DeviceNumber, property.BusNumber,
                   property.FunctionNumber);
    return 0;
}
