// The scan that makes the picture. No failed question stops it: what was not answered stays as it began.
#include <list>

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/fabric_scan.h"
#include "core/runtime/log.h"
#include "fc/fabric/switch/login.h"
#include "fc/fabric/topology/config_server.h"
#include "fc/fabric/topology/picture.h"
#include "port/fabric/adapter.h"

namespace {

using Attached = InterConnectAttachedPort;

constexpr u32 kMostAdapters = 256;
constexpr u32 kMostDiscoveredPorts = 4096;  // that a driver can hold, whatever its count says

const bool is_announced = (fabric_scanner = OSSUpdateCoreFabricDevices);

base::Wwn name_in(base::Bytes entry) { return base::load_record<base::Wwn>(entry); }

void log_inquiry(const Attached& target) {
    const std::string stars(60, '*');
    CoreLogMessage(kDebug, "%s", stars.c_str());
    CoreLogMessage(kDebug, "Device type %x, qualifier %x, modifier %x", target.device_type, target.qualifier,
                   target.modifier);
    CoreLogMessage(kDebug, "Vendor %s, product %s, revision %s", target.vendor.c_str(),
                   target.product.c_str(), target.revision.c_str());
    CoreLogMessage(kDebug, "%s", stars.c_str());
}

bool inquire(u32 handle, Attached& target, bool failure_is_error) {
    std::array<u8, 180> data{};
    std::array<u8, 162> sense{};
    HBA_WWN name;
    target.port_name.store(name.wwn);
    if (const u32 status = HBA_SendScsiInquiry(handle, name, 0, 0, 0, data.data(), data.size(), sense.data(),
                                               sense.size())) {
        const std::string failure = base::format(
            "Unable to complete HBA_SendScsiInquiry for WWPN 0x%02x%02x%02x%02x%02x%02x%02x%02x  Type:  %d",
            NAME_BYTES(name.wwn), target.device_type);
        VTCXLogMessage(kDebug, "\tHBA_SendScsiInquiry: Status Error %x.", status);
        if (failure_is_error)
            CoreLogMessage(kError, "%s", failure.c_str());
        else
            VTCXLogMessage(kDebug, "%s", failure.c_str());
        return false;
    }
    if (const int sense_key = sense[2] & 0x0F) {
        VTCXLogMessage(kDebug, "\t SenseKey value from SenseBuffer returned : %x \r ", sense_key);
        return false;
    }
    target.device_type = data[0] & 0x1F;
    target.qualifier = data[0] >> 5;
    target.modifier = data[1] & ~0x10;
    target.vendor = base::text_at(data, 8, 8);
    target.product = base::text_at(data, 16, 16);
    target.revision = base::text_at(data, 32, 4);
    log_inquiry(target);
    return true;
}

// Another port of this host may see what this one does not.
void look_among_targets(Attached& attached, const base::Wwn* node_name) {
    const SDMTarget* target = FindTargetInTargetListPrim(node_name, attached.port_name);
    if (!target) return;
    attached.device_type = Attached::kDisk;
    attached.node_name = target->node();
}

Attached identified(u32 handle, const HBA_PORTATTRIBUTES& attributes, bool failure_is_error) {
    Attached attached;
    attached.port_name = base::Wwn(attributes.PortWWN.wwn);
    attached.node_name = base::Wwn(attributes.NodeWWN.wwn);
    if (!inquire(handle, attached, failure_is_error)) look_among_targets(attached, &attached.node_name);
    return attached;
}

Attached identified(u32 handle, const base::Wwn& port_name) {
    HBA_WWN name;
    port_name.store(name.wwn);
    HBA_PORTATTRIBUTES attributes{};
    if (HBA_GetPortAttributesByWWN(handle, name, &attributes) == HBA_STATUS_OK)
        return identified(handle, attributes, false);
    Attached attached;
    attached.port_name = port_name;
    VTCXLogMessage(kDebug,
                   "Unable to find port attributes for WWPN 0x%02x%02x%02x%02x%02x%02x%02x%02x  Type:  %d\n",
                   NAME_BYTES(name.wwn), attached.device_type);
    look_among_targets(attached, nullptr);
    return attached;
}

// An adapter of the HBA API library, open for the whole scan.
struct OwnPort {
    explicit OwnPort(u32 number) : index(number), adapter(number) {}

    u32 index;
    HbaApiAdapter adapter;
    std::optional<HBA_PORTATTRIBUTES> attributes;
    const SDMDevice* record = nullptr;
    std::string serial_number;

    u32 beacon() const {
        const u32 word = record ? record->BeaconControlFlags : 0;
        return word == SDM_BEACON_ON    ? kElementBeaconOn
               : word == SDM_BEACON_OFF ? kElementBeaconOff
                                        : kElementBeaconUnsupported;
    }
};

bool is_open(const OwnPort& own) {
    const std::string& name = own.adapter.name();
    if (name.empty()) {
        VTCXLogMessage(kDebug, "Unable to get the adapter name from the specified adapter number:  %d.",
                       own.index);
        return false;
    }
    VTCXLogMessage(kDebug, "Processing %s\r", name.c_str());
    if (!own.adapter)
        CoreLogMessage(kError, "Unable to open the specified adapter:  %s, number:  %d.", name.c_str(),
                       own.index);
    return static_cast<bool>(own.adapter);
}

void describe(OwnPort& own) {
    const char* name = own.adapter.name().c_str();
    if (HBA_ADAPTERATTRIBUTES board{};
        HBA_GetAdapterAttributes(own.adapter.handle(), &board) == HBA_STATUS_OK)
        own.serial_number = base::field_text(board.SerialNumber);
    else
        VTCXLogMessage(kDebug, "Unable to get adapter attributes:  %s, number:  %d.", name, own.index);

    VTCXLogMessage(
        kDebug, "Trying to determine if the specified adapter (name: %s, number: %d) is a virtual adapter...",
        name, own.index);
    HBA_PORTATTRIBUTES port{};
    if (HBA_GetAdapterPortAttributes(own.adapter.handle(), 0, &port) != HBA_STATUS_OK) {
        CoreLogMessage(kError,
                       "HBA_GetAdapterPortAttributes failed on the specified adapter: %s, number: %d.", name,
                       own.index);
        VTCXLogMessage(kDebug, "Unable to get adapter port attributes:  %s, number:  %d.", name, own.index);
        return;
    }
    own.attributes = port;
    own.record = FindSDMAPIAdapterByWWPN(base::Wwn(port.PortWWN.wwn));
    if (!own.record)
        CoreLogMessage(
            kError,
            "Could not locate a pDeviceIter using the portAttributes from HBA_GetAdapterPortAttributes!");
}

InterConnectElement without_fabric(const OwnPort& own) {
    InterConnectElement element;
    element.type = kHbaElement;
    element.serial_number = own.serial_number;
    if (!own.attributes) return element;
    if (!own.record) CoreLogMessage(kError, "Unable to Find an Adapter based on the WWN.");
    element.beacon = own.beacon();

    InterConnectPort& port = element.ports.emplace_back();
    port.node_name = base::Wwn(own.attributes->NodeWWN.wwn);
    port.port_name = base::Wwn(own.attributes->PortWWN.wwn);
    port.type = static_cast<u8>(own.attributes->PortType);
    port.state = static_cast<u8>(own.attributes->PortState);
    const u32 handle = own.adapter.handle();
    for (u32 i = 0; i < std::min(own.attributes->NumberofDiscoveredPorts, kMostDiscoveredPorts); ++i)
        if (HBA_PORTATTRIBUTES found{};
            HBA_GetDiscoveredPortAttributes(handle, 0, i, &found) == HBA_STATUS_OK)
            port.attached.push_back(identified(handle, found, true));
    return element;
}

class Scan {
  public:
    explicit Scan(u32 count) {
        for (u32 index = 0; index < std::min(count, kMostAdapters); ++index) {
            OwnPort& own = own_ports_.emplace_back(index);
            if (!is_open(own)) continue;
            describe(own);
            if (own.attributes) by_name_.emplace(base::Wwn(own.attributes->PortWWN.wwn), &own);
        }
    }

    void run() {
        for (const OwnPort& own : own_ports_) {
            if (!own.adapter || (own.record && isVirtualPortHBA(*own.record))) continue;
            ElementList& elements = g_topoArray[own.index];
            if (const ElementAnswer list = GetInterconnectElementList(own.adapter.handle()))
                for (base::Bytes entry : list->entries(ct::kPayload, kNameEntrySize))
                    elements.push_back(element_of(own.adapter.handle(), name_in(entry)));
            else
                elements.push_back(without_fabric(own));
        }
    }

  private:
    InterConnectElement element_of(u32 handle, const base::Wwn& name) {
        InterConnectElement element;
        element.name = name;
        if (auto answer = GetInterconnectElementType(handle, name))
            element.type = base::load_u8(answer->bytes, 19);
        if (auto answer = GetInterconnectElementDomainID(handle, name))
            element.domain_id = base::load_u8(answer->bytes, 17);
        if (auto answer = GetInterconnectElementManagementAddressList(handle, name))
            for (base::Bytes entry : answer->entries(ct::kPayload, kAddressEntrySize))
                element.management_addresses.push_back(base::text_at(entry, 1, base::load_u8(entry, 0)));
        if (auto address = GetSwitchIP(element)) element.beacon = beacon_at(*address);
        if (auto answer = GetInterconnectElementPortType(handle, name))
            for (base::Bytes entry : answer->entries(ct::kPayload, kNameEntrySize))
                element.ports.push_back(port_of(handle, entry));
        return element;
    }

    InterConnectPort port_of(u32 handle, base::Bytes entry) const {
        InterConnectPort port;
        port.port_name = name_in(entry);
        port.module_type = base::load_u8(entry, 9);
        port.transmitter_type = base::load_u8(entry, 10);
        port.type = base::load_u8(entry, 11);
        if (auto answer = GetInterconnectElementPhyscalPortNumber(handle, port.port_name))
            port.number = base::load_be32(answer->bytes, ct::kPayload);
        if (auto answer = GetInterconnectElementPortState(handle, port.port_name)) {
            port.type = base::load_u8(answer->bytes, 19);
            port.state = base::load_u8(answer->bytes, 23);
        }
        if (auto answer = GetInterconnectElementAttachedPorts(handle, port.port_name))
            for (base::Bytes named : answer->entries(ct::kPayload, kNameEntrySize)) {
                Attached& attached = port.attached.emplace_back(identified(handle, name_in(named)));
                if (attached.device_type == Attached::kNoTarget && port.type != kEPort)
                    look_among_own_ports(attached);
            }
        return port;
    }

    void look_among_own_ports(Attached& attached) const {
        const auto found = by_name_.find(attached.port_name);
        if (found == by_name_.end()) return;
        const OwnPort& own = *found->second;
        attached.beacon = own.beacon();
        attached.serial_number = own.serial_number;
        VTCXLogMessage(kDebug, "Got adapter serial number:  %s, number:  %d.", own.serial_number.c_str(),
                       own.index);
        VTCXLogMessage(kDebug, "For attached WWPN 0x%02x%02x%02x%02x%02x%02x%02x%02x\n",
                       NAME_BYTES(attached.port_name.bytes));
    }

    // One login for each switch, however many ports see it: a row of refused ones may lock the account.
    u32 beacon_at(const std::string& address) {
        const auto [known, is_new] = beacons_.emplace(address, kElementBeaconUnsupported);
        const auto login = is_new ? stored_login(address) : std::nullopt;
        if (!login) return known->second;
        VTCXLogMessage(kDebug, "Calling GetBeacon.");
        if (u32 state = 0; SwitchGetBeacon(&*login, &state) == 0)
            known->second = MapBeaconState(state);
        else
            VTCXLogMessage(kDebug, "Unable to get the Beacon State.");
        return known->second;
    }

    std::list<OwnPort> own_ports_;
    std::map<base::Wwn, const OwnPort*> by_name_;
    std::map<std::string, u32> beacons_;
};

}  // namespace

int OSSUpdateCoreFabricDevices() {
    OSSCleanupTopo();
    VTCXLogMessage(kDebug, "***Rebuilding Device List.");
    const u32 count = HBA_GetNumberOfAdapters();
    if (count == 0) {
        CoreLogMessage(kError, "No Fibre Channel Adapters found ");
        return 1;
    }
    Scan(count).run();
    return 0;
}
