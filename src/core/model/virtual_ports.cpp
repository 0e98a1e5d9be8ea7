/*
 * Ties each physical port to its virtual ports and keeps the list of virtual fabrics.
 * find_virtual_ports() has two sources: for a VMware driver it searches the device list by id,
 * otherwise it asks the library slot by slot and looks up each reported name. Both ways end in the
 * same check of id and name before the port's map is filled, and virtual_ports_of() later reads
 * that map without asking the library again. The fabrics and the limit on virtual ports are shared
 * by the whole process.
 */
#include "core/model/virtual_ports.h"

#include <algorithm>

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/model.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"

namespace {
u32 g_MaxNoVPorts = kVirtualPortSlots;
std::vector<UserVSAN> g_UserVSANOption;
const AtModelRelease free_fabrics(FreeUservSANList);
const AnewInChildren anew(g_UserVSANOption);

// A VMware driver gives virtual ports instances of their own. Null when there is none with this id.
SDMDevice* FindVMwareVirtualPort(const SDMDevice& port, u32 id) {
    if (port.port_id().empty()) return nullptr;
    // Leading bytes of the port ID that must agree. With 2, the IDs 01 02 00 and 01 02 05 match
    // but 01 03 00 does not; with 1, all three do.
    std::size_t same = chip_of(port).login_areas ? 1 : 2;  // domain, or domain and area
    // The first record that meets every condition wins. A port number of 0 is compared as 1.
    for (const auto& record : GetDeviceList())
        if (isVirtualPortHBA(*record) && GetVirtualPortID(*record) == id &&
            record->DeviceNumber != port.DeviceNumber &&
            record->DeviceChipProperty.PortNumber == std::max(port.PortNumber, 1u) &&
            std::equal(record->DevicePortProperty.PortID, record->DevicePortProperty.PortID + same,
                       port.DevicePortProperty.PortID) &&
            base::same_word(base::field_text(record->DeviceNodeProperty.SerialNumber), *port.SerialNumber))
            return record.get();
    return nullptr;
}
}  // namespace

std::vector<VPORT_INFO> read_virtual_ports(const SDMDevice& port) {
    constexpr int kMostFailures = 3;  // in a row, for each takes its time on a port that hangs
    std::vector<VPORT_INFO> ports;
    int failures = 0;
    for (u32 place = 0; place < kVirtualPortSlots && failures < kMostFailures; ++place) {
        VPORT_INFO found{};
        u32 status = SDVportGetinfo(port.DeviceHandle, place, &found);
        if (status != SDM_OK && status != SDM_NOT_FOUND)
            status = SDVportGetinfo(port.DeviceHandle, place, &found);  // it may have been busy for a moment
        if (status == SDM_NOT_FOUND) break;                             // the list has no gaps
        // A success sets the count back: failures at places 0, 1, 3 and 4 with a success at 2 do
        // not end the loop, those at 0, 1 and 2 do.
        failures = status == SDM_OK ? 0 : failures + 1;
        if (status == SDM_OK)
            ports.push_back(found);
        else
            VTCXLogMessage(kError,
                           status == 1 ? "Fatal error (%u) from SDVportGetinfo call (fake), VPort ID: %d"
                                       : "Unknown error (%u) from SDVportGetinfo call, VPort ID: %d",
                           status, place);
    }
    return ports;
}

void find_virtual_ports(SDMDevice& port) {
    if (!chip_of(port).virtual_ports) return;
    // A name without a virtual port's record leaves a null entry, which virtual_ports_of() passes
    // over. Otherwise the map shares ownership of the record.
    auto add = [&port](u32 id, const base::Wwn& name) {
        if (id >= kVirtualPortSlots || !IsWwpnValid(name)) return;
        SDMDevice* own = FindSDMAPIAdapterByWWPN(name);
        port.VirtualPorts[id] = own && isVirtualPortHBA(*own) ? own->shared_from_this() : nullptr;
    };
    if (isCurrDriverType(&port, "-vm") || isCurrDriverType(&port, "vmw")) {
        for (u32 id = 0; id < kVirtualPortSlots; ++id)
            if (const SDMDevice* own = FindVMwareVirtualPort(port, id)) add(id, own->port());
    } else {
        for (const VPORT_INFO& found : read_virtual_ports(port)) add(found.id, base::Wwn(found.wwpn));
    }
}

std::vector<SDMDevice*> virtual_ports_of(const SDMDevice& port) {
    std::vector<SDMDevice*> ports;
    for (const auto& [id, own] : port.VirtualPorts)
        if (own) ports.push_back(own.get());
    return ports;
}

// Ids are unique only within one physical port, so with several of those the answer depends on the
// order of the list.
SDMDevice* FindVirtualPortInAdapterListByVPortID(u32 id) {
    for (const auto& port : GetMyDeviceList())
        if (isVirtualPortHBA(*port) && GetVirtualPortID(*port) == id) return port.get();
    return nullptr;
}

u32 ConvertPortSpeedToDecimal(u32 code) {
    // The code's hexadecimal digits are the decimal ones.
    bool two_digits = code == 0x10 || code == 0x16 || code == 0x20 || code == 0x32;
    // 0x32 gives 3 * 10 + 2 = 32; a code outside the four, such as 8, comes back unchanged.
    return two_digits ? code / 16 * 10 + code % 16 : code;
}

bool IsWwpnValid(const base::Wwn& name) {
    constexpr u8 kNone[] = {0, '0', 0xFF};
    // A filler must fill the whole name: one differing byte makes the name valid.
    return std::none_of(std::begin(kNone), std::end(kNone), [&](u8 filler) {
        return std::all_of(name.bytes.begin(), name.bytes.end(), [&](u8 byte) { return byte == filler; });
    });
}

// The limit is only reported; the loops over ids above go by kVirtualPortSlots.
u32 GetMaxVports() { return g_MaxNoVPorts; }
void SetMaxSupportedVPortsByDriver() { g_MaxNoVPorts = 63; }

std::vector<UserVSAN>& GetUserVSANList() { return g_UserVSANOption; }

void CreateUservSANs() {
    g_UserVSANOption.resize(7);
    for (i32 id = 0; UserVSAN & fabric : g_UserVSANOption) {
        fabric.id = id;
        // The ids 0 to 6 get the priorities 0, 0, 1, 1, 2, 2, 3.
        fabric.QoS = id++ / 2;
    }
    VTCXLogMessage(kDebug, "Total vSANs created: %zu", g_UserVSANOption.size());
}

void FreeUservSANList() {
    for (const UserVSAN& fabric : g_UserVSANOption)
        VTCXLogMessage(kDebug, "FreeUservSANList: Freeing vSAN id %d...", fabric.id);
    g_UserVSANOption.clear();
}
