#include "core/model/ports.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "base/text.h"
#include "core/board/board.h"
#include "core/board/supported_boards.h"
#include "core/board/vpd.h"
#include "core/model/board_ports.h"
#include "core/model/qos.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"

namespace {

DeviceList g_MyDeviceList;

// The listed ports by what they are asked for, each in list order.
std::multimap<u32, SDMDevice*> by_instance;
std::multimap<base::Wwn, SDMDevice*> by_name;
std::map<std::string, std::vector<SDMDevice*>> by_board;  // serial number in lower case

template <typename Key>
SDMDevice* first_port(const std::multimap<Key, SDMDevice*>& index, const Key& key) {
    const auto [at, end] = index.equal_range(key);
    return at == end ? nullptr : at->second;
}

SDMDevice& list_port(const SDMDevice& record, const std::string& serial) {
    SDMDevice& port = *g_MyDeviceList.emplace_back(std::make_unique<SDMDevice>(record));
    by_instance.emplace(port.DeviceNumber, &port);
    by_name.emplace(port.port(), &port);
    by_board[base::lower(serial)].push_back(&port);
    return port;
}

// These arrays count as controllers of disks, whatever they answered.
void mark_array_controllers(const SDMDevice& record) {
    for (const auto& target : *record.Targets) {
        if (std::string_view(target->TargetProductID, 4) != "VRAX") continue;
        target->TargetType = 12;
        for (SDMLun& lun : target->LunList) lun.LunInquiryHeader[0] = 0;
    }
}

struct PhysicalPort {
    const SDMDevice* record;
    std::string serial;
    bool with_engine;  // the bridge engine of its board gets an entry behind it
};

// In the order of the list. This reads each port's serial number, the only time in a build.
std::vector<PhysicalPort> physical_ports() {
    bool hide_oldest = VTCXPreferenceGetKeyValue("node.hba.cva63xx.support.disable");
    int bridge_ports = 0;
    std::vector<PhysicalPort> ports;
    for (const auto& record : GetDeviceList()) {
        if (record->node().empty() && record->port().empty()) {
            CoreLogMessage(kInfo, "SortAdapterList: Skipping HBA=%d WWNN=%s WWPN=%s", record->DeviceNumber,
                           base::to_text(record->node()).c_str(), base::to_text(record->port()).c_str());
            continue;
        }
        if (hide_oldest && chip_of(*record).can_hide) continue;
        mark_array_controllers(*record);
        if (record->DeviceNodeProperty.InterfaceType != kPhysicalInterface) continue;
        // One engine serves the two ports of its board.
        bool with_engine = isJesmontHBA(*record) && ++bridge_ports % 2 == 1;
        ports.push_back({record.get(), GetSerialNo(record.get()), with_engine});
    }
    std::stable_sort(ports.begin(), ports.end(), [](const PhysicalPort& a, const PhysicalPort& b) {
        return std::tuple(a.serial, a.record->port()) < std::tuple(b.serial, b.record->port());
    });
    return ports;
}

using SupportedBoards = std::optional<AdapterSubSystemIDList>;

// Adds the entry of a listed port to the adapter list; null when another port has the same names. The
// installation's adapters file says which boards may be managed; the command line's two family switches can
// stand in for its word.
const AdapterEntry* list_entry(SDMDevice& port, const std::string& serial, const SupportedBoards& boards) {
    AdapterEntry entry = CreateAdapterEntryFromSDMDevice(port, serial);
    bool by_switch = (command.bEnableOrvell && CoreIsOrvell(port)) || (command.bEnableR7V && CoreIsR7V(port));
    if (!boards) {
        entry.EnableStatus = by_switch;
    } else if (const SupportedBoard* board =
                   FindSubSystemInSubSystemList(*boards, entry.SubSystemID, entry.SubVendorID)) {
        entry.EnableStatus =
            !isKXP6530(port) && (by_switch || board->Supported.find("TRUE") != std::string::npos);
        entry.Description = board->Desc;
    }
    return AddNewAdapterToAdapterList(std::move(entry)) == 0 ? &GetAdapterList().back() : nullptr;
}

// Lists the virtual ports of a physical port, in the order of their ids. All of them have one type of QoS.
void list_virtual_ports(const AdapterEntry& physical, const SupportedBoards& boards) {
    std::vector<const SDMDevice*> records;
    for (const base::Wwn& name : physical.WindowsVPortArray)
        if (const SDMDevice* record = name.empty() ? nullptr : FindSDMAPIAdapterByWWPN(name);
            record && isVirtualPortHBA(*record))
            records.push_back(record);
    bool mixed = std::any_of(records.begin(), records.end(), [&](const SDMDevice* record) {
        return record->vPortQoSType != records[0]->vPortQoSType;
    });

    for (const SDMDevice* record : records) {
        SDMDevice& port = list_port(*record, physical.SerialNumber);
        port.HardwarePortNumber = physical.PortNumber;
        if (chip_of(port).virtual_port_qos) {
            if (mixed) port.vPortQoSType = 1;
            port.vPortQoSValue = std::min(port.vPortQoSValue, port.vPortQoSType == 0 ? 5u : 100u);
        }
        list_entry(port, physical.SerialNumber, boards);
    }
}

}  // namespace

DeviceList& GetMyDeviceList() { return g_MyDeviceList; }

SDMDevice* find_listed_port(u32 instance) { return first_port(by_instance, instance); }
SDMDevice* find_listed_port(const base::Wwn& name) { return first_port(by_name, name); }

SDMDevice* find_engine(SDMDevice* port) {
    if (!port || isFCOeHBA(*port)) return port;
    auto [at, end] = by_instance.equal_range(port->DeviceNumber);
    at = std::find_if(at, end, [](const auto& row) { return isFCOeHBA(*row.second); });
    return at == end ? nullptr : at->second;
}

static SDMDevice* if_answered(SDMDevice* port) { return port && port->HasAnswered ? port : nullptr; }

SDMDevice* FindDeviceInDeviceListByDeviceNumber(u32 instance) {
    return if_answered(find_listed_port(instance));
}
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const base::Wwn& name) {
    return if_answered(find_listed_port(name));
}
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const u8* port_name8) {
    if (!port_name8) return nullptr;
    u8 name[8];
    std::copy_n(port_name8, sizeof name, name);
    return FindDeviceInDeviceListByDeviceWWPN(base::Wwn(name));
}

SDMDevice* FindSDMDeviceInSDMDeviceList(u32 instance) {
    // The scan found them in this order.
    auto found =
        std::lower_bound(GetDeviceList().begin(), GetDeviceList().end(), instance,
                         [](const auto& record, u32 wanted) { return record->DeviceNumber < wanted; });
    return found == GetDeviceList().end() || (*found)->DeviceNumber != instance ? nullptr : found->get();
}

int DeleteSDMDeviceFromSDMDeviceList(const SDMDevice* port) {
    auto found = std::find_if(g_MyDeviceList.begin(), g_MyDeviceList.end(), [port](const auto& listed) {
        return port && listed->node() == port->node() && listed->port() == port->port();
    });
    if (found == g_MyDeviceList.end()) return -1;
    auto is_it = [gone = found->get()](const auto& row) { return row.second == gone; };
    std::erase_if(by_instance, is_it);
    std::erase_if(by_name, is_it);
    for (auto& [serial, ports] : by_board) std::erase(ports, found->get());
    g_MyDeviceList.erase(found);
    return 0;
}

std::vector<SDMDevice*> ports_of_board(const SDMDevice* port) {
    if (!port) return {};
    auto board = by_board.find(base::lower(GetAdapterSerialNo(port)));
    if (board == by_board.end()) return {};
    std::vector<SDMDevice*> ports = board->second;
    if (board->first.empty())
        std::erase_if(ports, [port](const SDMDevice* other) { return other->port() != port->port(); });
    return ports;
}

std::string GetSerialNo(const SDMDevice* port) {
    if (!port) return "";
    std::string serial;
    if (!chip_of(*port).vpd_size || retrieveSpecificVpdField(*port, "SN", serial) != 0)
        serial = GetAdapterSerialNoFromAPIs(port);
    return serial.substr(0, 31);
}

std::string GetAdapterSerialNoFromAPIs(const SDMDevice* port) {
    return port ? base::field_text(port->DeviceNodeProperty.SerialNumber).substr(0, 31) : "N/A";
}

std::string GetAdapterSerialNo(const SDMDevice* port) {
    if (!port) return "N/A";
    const AdapterEntry* entry = FindAdapterInAdapterListBySDMDevice(port);
    return entry ? entry->SerialNumber : GetSerialNo(port);
}

int GetAdapterPciPhysicalPortNumber(const SDMDevice* port) {
    if (!port) return -1;
    // Functions 4 and 5 tell nothing here: on converged adapters they are no FC functions.
    constexpr int kByFunction[8] = {1, 2, 1, 2, 0, 0, 1, 2};
    return std::max<int>(port->DeviceChipProperty.PortNumber, kByFunction[port->pci_function()]);
}

void FreeMyDeviceList() {
    by_instance.clear();
    by_name.clear();
    by_board.clear();
    g_MyDeviceList.clear();
    RemoveAllAdaptersFromAdapterList();
}

void BuildVTCXDevices() {
    FreeMyDeviceList();
    SupportedBoards boards =
        BuildSubSystemListFromFile(VTCXGetInstallationDir() + "/adapters_cna_provider.properties");
    for (const PhysicalPort& physical : physical_ports()) {
        SDMDevice& port = list_port(*physical.record, physical.serial);
        port.HardwarePortNumber = static_cast<u32>(GetAdapterPciPhysicalPortNumber(&port));
        if (const AdapterEntry* entry = list_entry(port, physical.serial, boards))
            list_virtual_ports(*entry, boards);
        if (physical.with_engine) {
            list_port(port, physical.serial).DeviceNodeProperty.InterfaceType = kBridgeEngineInterface;
            bHasVestraDevice = true;
        }
    }
    if (!g_MyDeviceList.empty()) SetMaxSupportedVPortsByDriver();
    for (const auto& port : g_MyDeviceList) {
        if (!isVirtualPortHBA(*port)) updateModelStrForSingleBIOSHBA(port.get());
        if (isSingleBIOSChipOEM(*port) == 12) UpdateHBAVersionForOEM(port.get());
        AddjustVirtualPortsQoS(port.get());
    }
    if (VTCXPreferenceGetKeyValue("node.hba.virtual.vf.enable")) CreateUservSANs();
}
