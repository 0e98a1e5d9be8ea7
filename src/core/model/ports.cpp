/*
 * Builds and searches the list of ports that commands work with. BuildVTCXDevices() takes the
 * sorted physical ports and lists each one, followed by its virtual ports and, for one port of
 * certain boards, a record for the bridge engine. list_port() enters a record in the list and in
 * three indexes, by instance, name and board; lookups go through these. The list shares ownership
 * of the records while the indexes hold bare pointers, so adding, deleting and clearing must treat
 * all four together.
 */
#include "core/model/ports.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "base/board_port.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/board/supported_boards.h"
#include "core/board/vpd.h"
#include "core/model/board_ports.h"
#include "core/model/port_state.h"
#include "core/model/qos.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "core/runtime/prefs.h"

namespace {

std::vector<std::shared_ptr<SDMDevice>> g_MyDeviceList;

// The listed ports by what they are asked for, each in list order.
std::multimap<u32, SDMDevice*> by_instance;
// Several records can share a key: an engine record is a copy of its port, with the same number
// and name. Equal keys keep their order of insertion, so a lookup finds the port, which was listed
// earlier.
std::multimap<base::Wwn, SDMDevice*> by_name;

// The serial number in lower case; of a board without one, the place on the PCI bus.
using BoardKey = std::tuple<std::string, u32, u32>;
std::map<BoardKey, std::vector<SDMDevice*>> by_board;

// "AB12" gives {"ab12", 0, 0}; a board without a serial number on bus 5, device 0 gives {"", 5,
// 0}. The key is worked out anew at each lookup, so a listed port whose serial number changes is
// no longer found under its board.
BoardKey board_of(const SDMDevice& port) {
    const std::string serial = base::lower(GetAdapterSerialNo(&port));
    if (!serial.empty()) return {serial, 0, 0};
    return {"", port.DeviceChipProperty.PciBusNumber, port.pci_device()};
}

const AnewInChildren anew(g_MyDeviceList, by_instance, by_name, by_board);

template <typename Key>
SDMDevice* first_port(const std::multimap<Key, SDMDevice*>& index, const Key& key) {
    const auto [at, end] = index.equal_range(key);
    return at == end ? nullptr : at->second;
}

void list_port(SDMDevice& port) {
    // The record must already belong to a shared_ptr, or shared_from_this() throws.
    g_MyDeviceList.push_back(port.shared_from_this());
    by_instance.emplace(port.DeviceNumber, &port);
    by_name.emplace(port.port(), &port);
    by_board[board_of(port)].push_back(&port);
}

// These arrays count as controllers of disks, whatever they answered.
void mark_array_controllers(const SDMDevice& record) {
    for (const auto& target : *record.Targets) {
        // Compares exactly four characters, so the field needs no terminating zero.
        if (std::string_view(target->TargetProductID, 4) != "VRAX") continue;
        target->TargetType = 12;
        // In SCSI inquiry data, a first byte of 0 stands for a connected direct-access device,
        // that is, a disk.
        for (SDMLun& lun : target->LunList) lun.LunInquiryHeader[0] = 0;
    }
}

// What a silent port did not tell about its board, another one of it may have told.
void complete(SDMDevice& port, const std::vector<SDMDevice*>& ports) {
    if (port.HasAnswered) return;
    for (const SDMDevice* other : ports) {
        const bool on_one_device =
            has_place(port) && port.pci_device() == other->pci_device() &&
            port.DeviceChipProperty.PciBusNumber == other->DeviceChipProperty.PciBusNumber;
        // The serial number comes before the model, since board_of() goes by it. A silent port
        // without one, in the same place as a port with "AB12", takes that number; now both have
        // the key "ab12" and the model can be copied too.
        if (port.SerialNumber->empty() && on_one_device) port.SerialNumber = other->SerialNumber;
        if (port.DeviceNodeProperty.Model[0] == 0 && board_of(port) == board_of(*other))
            std::ranges::copy(other->DeviceNodeProperty.Model, port.DeviceNodeProperty.Model);
    }
}

// In the order of the list. This reads each port's serial number, the only time in a build.
std::vector<SDMDevice*> physical_ports() {
    const bool hide_oldest = hides_oldest_boards();
    std::vector<SDMDevice*> ports;
    for (const auto& record : GetDeviceList()) {
        if (record->node().empty() && record->port().empty()) {
            CoreLogMessage(kInfo, "SortAdapterList: Skipping HBA=%d WWNN=%s WWPN=%s", record->DeviceNumber,
                           base::to_text(record->node()).c_str(), base::to_text(record->port()).c_str());
            continue;
        }
        if (hide_oldest && chip_of(*record).can_hide) continue;
        // Done before the test for physical ports, so targets of other records are marked as well.
        mark_array_controllers(*record);
        if (record->DeviceNodeProperty.InterfaceType != kPhysicalInterface) continue;
        record->SerialNumber = GetSerialNo(record.get());
        ports.push_back(record.get());
    }
    // Needs the serial numbers of all ports, so it waits for the loop to end, and must come before
    // the sort that uses them.
    for (SDMDevice* port : ports) complete(*port, ports);
    // By serial number, then port name. Ports without a serial number come first, and equal ones
    // keep the driver's order.
    std::ranges::stable_sort(
        ports, {}, [](const SDMDevice* port) { return std::tuple(*port->SerialNumber, port->port()); });
    return ports;
}

// The bridge engine serves all ports of its board, and is listed behind the first of them.
bool has_engine_behind(const SDMDevice& port, const std::vector<SDMDevice*>& ports) {
    return isJesmontHBA(port) && std::ranges::none_of(ports, [&](const SDMDevice* other) {
               return isJesmontHBA(*other) && board_of(*other) == board_of(port) &&
                      comes_before(*other, port);
           });
}

// The installation's adapters file says which boards may be managed; the command line's two family switches
// can stand in for its word.
void describe(SDMDevice& port, const std::optional<AdapterSubSystemIDList>& boards) {
    const CHIPPROPERTY& chip = port.DeviceChipProperty;
    bool by_switch = (command.bEnableOrvell && CoreIsOrvell(port)) || (command.bEnableR7V && CoreIsR7V(port));
    // Without a list of boards, the switches alone decide. A board missing from an existing list
    // keeps the EnableStatus and Description it had.
    if (!boards) {
        port.EnableStatus = by_switch;
    } else if (const SupportedBoard* board =
                   FindSubSystemInSubSystemList(*boards, chip.SubSystemID, chip.SubVendorID)) {
        // A KXP6530 stays disabled even with a switch given. The search for "TRUE" is
        // case-sensitive.
        port.EnableStatus =
            !isKXP6530(port) && (by_switch || board->Supported.find("TRUE") != std::string::npos);
        port.Description = board->Desc;
    }
    // This also brings the flags in DeviceStatus up to date from the stored properties.
    port.cAdapterState = adapter_status_as_read(port);
    if (isFCoECNA(port)) bFoundFcoEDevice = true;
}

}  // namespace

bool bFoundFcoEDevice, bHasVestraDevice;

std::vector<std::shared_ptr<SDMDevice>>& GetMyDeviceList() { return g_MyDeviceList; }

bool hides_oldest_boards() { return VTCXPreferenceGetKeyValue("node.hba.cva63xx.support.disable"); }

SDMDevice* find_listed_port(u32 instance) { return first_port(by_instance, instance); }
SDMDevice* find_listed_port(const base::Wwn& name) { return first_port(by_name, name); }

SDMDevice* FindAdapterInAdapterListByWWN(const base::Wwn& name) {
    if (auto listed = by_name.lower_bound(name); listed != by_name.end() && listed->first == name)
        return listed->second;
    // Virtual ports known to a listed port but not listed themselves are found only here.
    for (const auto& physical : g_MyDeviceList)
        for (SDMDevice* port : virtual_ports_of(*physical))
            if (port->port() == name) return port;
    return nullptr;
}

SDMDevice* find_engine(SDMDevice* port) {
    if (!port || isFCOeHBA(*port)) return port;
    // A port that has answered gets only a record with its own instance number; a silent one gets
    // the first on its board. If that record has number 3, port 4 finds it while silent and gets
    // nullptr once it has answered.
    for (SDMDevice* other : ports_of_board(port))
        if (isFCOeHBA(*other) && (other->DeviceNumber == port->DeviceNumber || !port->HasAnswered))
            return other;
    return nullptr;
}

static SDMDevice* if_answered(SDMDevice* port) { return port && port->HasAnswered ? port : nullptr; }

SDMDevice* FindDeviceInDeviceListByDeviceNumber(u32 instance) {
    const BackgroundTurn turn;
    return if_answered(find_listed_port(instance));
}
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const base::Wwn& name) {
    return if_answered(find_listed_port(name));
}
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const u8* port_name8) {
    if (!port_name8) return nullptr;
    // Copied before the turn begins, so the lookup no longer depends on the caller's memory.
    u8 name[8];
    std::copy_n(port_name8, sizeof name, name);
    const BackgroundTurn turn;
    return FindDeviceInDeviceListByDeviceWWPN(base::Wwn(name));
}

// Removes this one record; virtual ports listed along with it stay. The indexes go first, as
// dropping the list's share may destroy the record. Returns -1 if the port was not listed.
int DeleteSDMDeviceFromSDMDeviceList(const SDMDevice* port) {
    auto is_it = [port](const auto& row) { return row.second == port; };
    std::erase_if(by_instance, is_it);
    std::erase_if(by_name, is_it);
    for (auto& [serial, ports] : by_board) std::erase(ports, port);
    return std::erase_if(g_MyDeviceList, [port](const auto& listed) { return listed.get() == port; }) ? 0
                                                                                                      : -1;
}

bool isAdapterSupported(const SDMDevice* port) { return port && port->EnableStatus; }
bool DetectSupportedAdapter() {
    return std::ranges::any_of(g_MyDeviceList, [](const auto& port) { return port->EnableStatus; });
}

std::vector<SDMDevice*> ports_of_board(const SDMDevice* port) {
    if (!port) return {};
    const auto board = by_board.find(board_of(*port));
    if (board == by_board.end()) return {};
    // A copy, so the caller may delete ports while walking through it.
    std::vector<SDMDevice*> ports = board->second;
    // Without a serial number the key is only a place on the bus, which is too weak to tell ports
    // of one board. Just the records with this port's own name remain, such as the port and its
    // engine record.
    if (GetAdapterSerialNo(port).empty())
        std::erase_if(ports, [port](const SDMDevice* other) { return other->port() != port->port(); });
    return ports;
}

std::vector<SDMDevice*> physical_ports_of(const SDMDevice& port) {
    const auto board = by_board.find(board_of(port));
    if (board == by_board.end()) return {};
    std::vector<SDMDevice*> ports = board->second;
    std::erase_if(ports,
                  [](const SDMDevice* other) { return isVirtualPortHBA(*other) || isFCOeHBA(*other); });
    return ports;
}

std::string GetSerialNo(const SDMDevice* port) {
    if (!port) return "";
    std::string serial;
    // The VPD is tried first where the chip has one; the library's node property stands in when
    // there is none or the field can't be read.
    if (!chip_of(*port).vpd_size || retrieveSpecificVpdField(*port, "SN", serial) != 0)
        serial = GetAdapterSerialNoFromAPIs(port);
    // A number of nothing but blanks counts as none, which makes board_of() fall back on the PCI
    // place.
    return base::trim(serial).empty() ? "" : serial.substr(0, 31);
}

std::string GetAdapterSerialNoFromAPIs(const SDMDevice* port) {
    return port ? base::field_text(port->DeviceNodeProperty.SerialNumber).substr(0, 31) : "N/A";
}

// "N/A" is for a null port only; a port without a serial number gives an empty string, which
// callers test for. A number not yet stored is read afresh and not kept.
std::string GetAdapterSerialNo(const SDMDevice* port) {
    if (!port) return "N/A";
    return port->SerialNumber ? *port->SerialNumber : GetSerialNo(port);
}

int GetAdapterPciPhysicalPortNumber(const SDMDevice* port) {
    return port ? board_port(port->DeviceChipProperty) : -1;
}

int GetPortIndex(const SDMDevice* port) { return port ? static_cast<int>(port->PortNumber) : 1; }

void FreeMyDeviceList() {
    FreeQoSList();
    // The indexes are emptied before the list, so no bare pointer in them outlasts its record.
    by_instance.clear();
    by_name.clear();
    by_board.clear();
    g_MyDeviceList.clear();
    bFoundFcoEDevice = bHasVestraDevice = false;
}

void BuildVTCXDevices() {
    FreeMyDeviceList();
    const auto boards =
        BuildSubSystemListFromFile(VTCXGetInstallationDir() + "/adapters_cna_provider.properties");
    const std::vector<SDMDevice*> physical = physical_ports();
    for (SDMDevice* record : physical) {
        SDMDevice& port = *record;
        // Must come before list_port(), or the port would find itself. A twin with the same node
        // name too lends its port number; otherwise the number comes from the chip properties.
        const SDMDevice* twin = FindAdapterInAdapterListByWWN(port.port());  // by an administrator's slip
        port.PortNumber = twin && twin->node() == port.node()
                              ? twin->PortNumber
                              : static_cast<u32>(GetAdapterPciPhysicalPortNumber(&port));
        describe(port, boards);
        list_port(port);
        find_virtual_ports(port);
        for (SDMDevice* own : virtual_ports_of(port)) {
            if (own->PhysicalPort) continue;  // of another port with the same names
            // The physical port's serial number has to be in place before list_port(), which files
            // the virtual port under the board that this number names.
            own->PhysicalPort = &port;
            own->PortNumber = port.PortNumber;
            own->SerialNumber = port.SerialNumber;
            describe(*own, boards);
            list_port(*own);
        }
        if (has_engine_behind(port, physical)) {
            // Copied after describe(), so the engine record takes over the port's number,
            // description and state. The copy does not share the original's ownership;
            // make_shared() gives it its own, which list_port() needs.
            const auto engine = std::make_shared<SDMDevice>(port);
            engine->DeviceNodeProperty.InterfaceType = kBridgeEngineInterface;
            list_port(*engine);
            bHasVestraDevice = true;
        }
    }
    if (!g_MyDeviceList.empty()) SetMaxSupportedVPortsByDriver();
    // Runs once the list is complete, so virtual ports and engine records pass through too. What
    // is called here must not add or remove listed ports, as that would invalidate the loop's
    // iterators.
    for (const auto& port : g_MyDeviceList) {
        if (!isVirtualPortHBA(*port)) updateModelStrForSingleBIOSHBA(port.get());
        if (isSingleBIOSChipOEM(*port) == 12) UpdateHBAVersionForOEM(port.get());
        AddjustVirtualPortsQoS(port.get());
    }
    if (VTCXPreferenceGetKeyValue("node.hba.virtual.vf.enable")) CreateUservSANs();
}
