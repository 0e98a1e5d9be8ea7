#include "core/model/virtual_ports.h"

#include <algorithm>

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/model.h"
#include "core/model/port_state.h"
#include "core/runtime/log.h"

namespace {
u32 g_MaxNoVPorts = kVirtualPortSlots;
std::vector<UserVSAN> g_UserVSANOption;
const AtModelRelease free_fabrics(FreeUservSANList);
}  // namespace

std::vector<VPORT_INFO> read_virtual_ports(const SDMDevice& port) {
    std::vector<VPORT_INFO> ports;
    for (u32 place = 0; place < kVirtualPortSlots; ++place) {
        VPORT_INFO found{};
        u32 status = SDVportGetinfo(port.DeviceHandle, place, &found);
        if (status == SDM_NOT_FOUND) break;  // the list has no gaps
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

SDMDevice* FindVMwareVirtualPort(const SDMDevice* port, const std::string& serial_number, u32 id) {
    if (!port || isVirtualPortHBA(*port) || port->port_id().empty()) return nullptr;
    std::size_t same = chip_of(*port).login_areas ? 1 : 2;  // domain, or domain and area
    u32 index = port->HardwarePortNumber;
    if (index == 0) index = static_cast<u32>(GetPortIndex(port));
    for (const auto& record : GetDeviceList())
        if (isVirtualPortHBA(*record) && GetVirtualPortID(*record) == id &&
            record->DeviceNumber != port->DeviceNumber && record->DeviceChipProperty.PortNumber == index &&
            std::equal(record->DevicePortProperty.PortID, record->DevicePortProperty.PortID + same,
                       port->DevicePortProperty.PortID) &&
            base::same_word(base::field_text(record->DeviceNodeProperty.SerialNumber), serial_number))
            return record.get();
    return nullptr;
}

bool IsWwpnValid(const base::Wwn& name) {
    constexpr u8 kNone[] = {0, '0', 0xFF};
    return std::none_of(std::begin(kNone), std::end(kNone), [&](u8 filler) {
        return std::all_of(name.bytes.begin(), name.bytes.end(), [&](u8 byte) { return byte == filler; });
    });
}

u32 GetMaxVports() { return g_MaxNoVPorts; }
void SetMaxSupportedVPortsByDriver() { g_MaxNoVPorts = 63; }

std::vector<UserVSAN>& GetUserVSANList() { return g_UserVSANOption; }

void CreateUservSANs() {
    g_UserVSANOption.resize(7);
    for (i32 id = 0; UserVSAN & fabric : g_UserVSANOption) {
        fabric.id = id;
        fabric.QoS = id++ / 2;
    }
    VTCXLogMessage(kDebug, "Total vSANs created: %zu", g_UserVSANOption.size());
}

void FreeUservSANList() {
    for (const UserVSAN& fabric : g_UserVSANOption)
        VTCXLogMessage(kDebug, "FreeUservSANList: Freeing vSAN id %d...", fabric.id);
    g_UserVSANOption.clear();
}
