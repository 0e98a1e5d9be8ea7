#include "core/model/adapters.h"

#include <algorithm>
#include <map>

#include "base/cli_status.h"
#include "base/converged.h"
#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/port_state.h"
#include "core/model/qos.h"
#include "core/model/virtual_ports.h"

namespace {

std::list<AdapterEntry> g_AdapterList;

// Entries by port name; those with the same name stand in the order in which they came.
std::multimap<base::Wwn, std::list<AdapterEntry>::iterator> by_port_name;

auto listed(const base::Wwn& node, const base::Wwn& port) {
    auto [at, end] = by_port_name.equal_range(port);
    while (at != end && at->second->WWNN != node) ++at;
    return at == end ? by_port_name.end() : at;
}

int insert(std::list<AdapterEntry>::iterator place, AdapterEntry&& entry) {
    if (listed(entry.WWNN, entry.WWPN) != by_port_name.end()) return -1;
    auto added = g_AdapterList.insert(place, std::move(entry));
    by_port_name.emplace(added->WWPN, added);
    return 0;
}

// The functions of these two families always stood the other way round.
bool in_descending_order(const AdapterEntry& a, const AdapterEntry& b) {
    Family family = converged_function(a.DeviceID).family;
    return !a.is_virtual() && !b.is_virtual() && family == converged_function(b.DeviceID).family &&
           (family == Family::R7V || family == Family::Orvell);
}

}  // namespace

u32 ConvertPortSpeedToDecimal(u32 code) {
    // The code's hexadecimal digits are the decimal ones.
    bool two_digits = code == 0x10 || code == 0x16 || code == 0x20 || code == 0x32;
    return two_digits ? code / 16 * 10 + code % 16 : code;
}

int UpdatePhysicalAdapterEntryVportArray(const SDMDevice* port, AdapterEntry& entry) {
    if (!port) return kHbaNotFound;
    if (isVirtualPortHBA(*port)) return kVportUnsupported;
    if (entry.WindowsVPortArray.empty()) return 0;
    auto name = [&entry](u32 id, const base::Wwn& port_name) {
        if (id >= kVirtualPortSlots || !IsWwpnValid(port_name)) return;
        entry.WindowsVPortArray[id] = port_name;
        entry.vPortId = std::max(entry.vPortId, static_cast<u16>(id));
    };
    if (isCurrDriverType(port, "-vm") || isCurrDriverType(port, "vmw")) {
        for (u32 id = 0; id < kVirtualPortSlots; ++id)
            if (const SDMDevice* found = FindVMwareVirtualPort(port, entry.SerialNumber, id))
                name(id, found->port());
    } else {
        for (const VPORT_INFO& found : read_virtual_ports(*port)) name(found.id, base::Wwn(found.wwpn));
    }
    return 0;
}

AdapterEntry CreateAdapterEntryFromSDMDevice(SDMDevice& port, const std::string& serial_number) {
    const CHIPPROPERTY& chip = port.DeviceChipProperty;
    AdapterEntry entry;
    entry.Number = port.DeviceNumber;
    entry.PortNumber = port.HardwarePortNumber;
    entry.Handle = port.DeviceHandle;
    entry.PciDeviceNumber = port.pci_device();
    entry.PciBusNumber = static_cast<u8>(chip.PciBusNumber);
    entry.PciFunctionNumber = port.pci_function();
    entry.BeaconStatus = port.BeaconControlFlags;
    entry.NVRAMType = chip_of(port).nvram_size == 256 ? 1 : 2;
    entry.SubVendorID = chip.SubVendorID;
    entry.SubSystemID = chip.SubSystemID;
    entry.DeviceID = chip.DeviceID;
    entry.ChipType = chip.ChipType;
    entry.WWNN = port.node();
    entry.WWPN = port.port();
    entry.Model = model_text(port);
    entry.SerialNumber = serial_number;
    entry.PortID = port.port_id();
    entry.InterfaceType = port.DeviceNodeProperty.InterfaceType;
    entry.cAdapterState = adapter_status_as_read(port);
    if (isFCoECNA(port)) {
        entry.MacAddress = GetDeviceMacAddress(port);
        bFoundFcoEDevice = true;
    }
    if (chip_of(port).virtual_ports) entry.WindowsVPortArray.resize(kVirtualPortSlots);
    if (isVirtualPortHBA(port)) {
        entry.PortSpeed = ConvertPortSpeedToDecimal(port.DevicePortProperty.PortSpeed);
        entry.vPortId = GetVirtualPortID(port);
        entry.QoSType = static_cast<i16>(port.vPortQoSType);
        entry.QoSVal = entry.vPortId < kVirtualPortsWithQoS ? static_cast<i16>(port.vPortQoSValue) : 0;
    }
    UpdatePhysicalAdapterEntryVportArray(&port, entry);
    return entry;
}

bool bFoundFcoEDevice, bHasVestraDevice;

std::list<AdapterEntry>& GetAdapterList() { return g_AdapterList; }

int AddAdapterToAdapterList(AdapterEntry entry) {
    auto place = std::find_if(g_AdapterList.begin(), g_AdapterList.end(), [&](const AdapterEntry& other) {
        return in_descending_order(other, entry) ? other.WWPN < entry.WWPN : other.WWPN > entry.WWPN;
    });
    return insert(place, std::move(entry));
}

int AddNewAdapterToAdapterList(AdapterEntry entry) { return insert(g_AdapterList.end(), std::move(entry)); }

int DeleteAdapterNodeFromAdapterList(const AdapterEntry* entry) {
    if (!entry) return -1;
    auto found = listed(entry->WWNN, entry->WWPN);
    if (found == by_port_name.end()) return -1;
    g_AdapterList.erase(found->second);
    by_port_name.erase(found);
    return 0;
}

void RemoveAllAdaptersFromAdapterList() {
    FreeQoSList();
    by_port_name.clear();
    g_AdapterList.clear();
    bFoundFcoEDevice = bHasVestraDevice = false;
}

AdapterEntry* FindAdapterInAdapterListBySDMDevice(const SDMDevice* port) {
    if (!port) return nullptr;
    auto found = listed(port->node(), port->port());
    return found == by_port_name.end() ? nullptr : &*found->second;
}

AdapterEntry* FindAdapterInAdapterListByWWN(const base::Wwn& port_name) {
    auto found = by_port_name.lower_bound(port_name);
    return found == by_port_name.end() || found->first != port_name ? nullptr : &*found->second;
}

std::vector<AdapterEntry*> virtual_ports_of(const AdapterEntry& physical) {
    std::vector<AdapterEntry*> found;
    for (const base::Wwn& name : physical.WindowsVPortArray)
        if (AdapterEntry* entry = IsWwpnValid(name) ? FindAdapterInAdapterListByWWN(name) : nullptr)
            found.push_back(entry);
    return found;
}

AdapterEntry* FindVirtualPortInAdapterListByVPortID(u16 id) {
    for (AdapterEntry& entry : g_AdapterList)
        if (entry.is_virtual() && entry.vPortId == id) return &entry;
    return nullptr;
}

AdapterEntry* FindPhysicalAdapterEntryByVirtualPortInAdapterList(const AdapterEntry* entry) {
    if (!entry) return nullptr;
    AdapterEntry* on_board = nullptr;
    for (AdapterEntry& other : g_AdapterList) {
        if (other.is_virtual() || other.SerialNumber != entry->SerialNumber) continue;
        if (std::ranges::count(other.WindowsVPortArray, entry->WWPN)) return &other;
        if (!on_board) on_board = &other;
    }
    return on_board;
}

bool isAdapterSupported(const SDMDevice* port, u16* chip_type) {
    const AdapterEntry* entry = FindAdapterInAdapterListBySDMDevice(port);
    if (!entry) return false;
    if (chip_type) *chip_type = entry->ChipType;
    return entry->EnableStatus;
}

bool DetectSupportedAdapter() {
    return std::any_of(g_AdapterList.begin(), g_AdapterList.end(),
                       [](const AdapterEntry& entry) { return entry.EnableStatus; });
}

int GetPortIndex(const SDMDevice* port) {
    const AdapterEntry* entry = FindAdapterInAdapterListBySDMDevice(port);
    return entry ? static_cast<int>(entry->PortNumber) : 1;
}

int UpdateFlashAccessAdapterEntry(const SDMDevice* port, u32 session) {
    AdapterEntry* entry = FindAdapterInAdapterListBySDMDevice(port);
    if (!entry || entry->InterfaceType != kPhysicalInterface) return kHbaNotFound;
    entry->FlashAccess = session;
    return 0;
}

AdapterEntry* UpdateAdapterEntryInAdapterList(const AdapterEntry* entry) {
    if (!entry) return nullptr;
    auto found = listed(entry->WWNN, entry->WWPN);
    if (found == by_port_name.end() || found->second->SerialNumber != entry->SerialNumber) return nullptr;
    AdapterEntry& stored = *found->second;
    stored.QoSSettingEnable = entry->QoSSettingEnable;
    stored.QoSSettingLock = entry->QoSSettingLock;
    stored.QoSType = entry->QoSType;
    stored.QoSBwType = entry->QoSBwType;
    stored.QoSVal = entry->QoSVal;
    stored.PortNumber = entry->PortNumber;
    stored.vPortId = entry->vPortId;
    return &stored;
}
