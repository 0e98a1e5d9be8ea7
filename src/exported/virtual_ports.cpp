// Host programs say which ones they mean before they list or delete them.
#include "hbacli/virtual_ports.h"

#include "base/guard.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/per_command.h"
#include "fc/fabric/virtual/ports.h"
#include "port/info/general_info.h"
#include "report/report.h"
#include "report/xml.h"

namespace {

struct VportChoice {
    int command = kListVports;
    std::optional<base::Wwn> name;  // none: all
};
PerCommand<VportChoice> g_UserVPortOption;

int list_from_library(const SDMDevice& port) {
    if (!chip_of(port).virtual_ports) return report_unsupported_feature(port, kHbaNotSupported);
    const std::optional<base::Wwn>& name = g_UserVPortOption->name;
    const XmlDocument document;
    bool listed = false;
    for (const VPORT_INFO& found : read_virtual_ports(port)) {
        SDMDevice* virtual_port = FindDeviceInDeviceListByDeviceWWPN(found.wwpn);
        if (!virtual_port || !isVirtualPortHBA(*virtual_port) || (name && *name != virtual_port->port()))
            continue;
        const XmlPort element(nullptr);
        command.xml() ? XML_EmitHBAGenInfo(*virtual_port) : PrintHBAGenInfos(*virtual_port);
        listed = true;
    }
    if (listed) return kSuccess;
    if (!name) return report_no_virtual_ports(port);
    return report(kVportNone, base::format("Virtual port (%s) not found on this HBA (Instance %d)!",
                                           base::to_text(*name).c_str(), port.DeviceNumber));
}

}  // namespace

int ParseVportParameters(int command_type, const char* text) {
    if (!text || command_type < kListVports || command_type > kNameVport) return kVportNameInvalid;
    return at_work([&] {
        if (std::optional<u8> byte; command_type == kCreateVport) return parse_user_byte(text, byte);
        VportChoice choice{command_type, {}};
        const int status = parse_vport_name(static_cast<VportCommand>(command_type), text, choice.name);
        if (!status) *g_UserVPortOption = choice;
        return status;
    });
}

VirtualCreateResult* CreateVirtualPortAdapter(RemoteHBAVirtualPortInfo* request) {
    static VirtualCreateResult result;
    result = {};
    result.status = static_cast<u32>(at_work([&]() -> int {
        const SDMDevice* port =
            request ? FindDeviceInDeviceListByDeviceNumber(request->device_number) : nullptr;
        if (!port) return kHbaNotFound;
        result = create_on_adapter(*port, *request);
        return static_cast<int>(result.status);
    }));
    return &result;
}

int DeleteVirtualPort(const VirtualPortRequest* request) {
    return at_work([&] {
        const SDMDevice* port =
            request ? FindDeviceInDeviceListByDeviceNumber(request->device_number) : nullptr;
        return port && delete_on_adapter(*port, request->vport_id) ? kSuccess : kVportDeleteFailed;
    });
}

int ListVirtualPortsHBA_1(SDMDevice* port) {
    return at_work([&] { return port ? list_from_library(*port) : report_no_such_port(); });
}

int DeletevPortInAdapterList(AdapterEntry* entry) {
    return at_work([&]() -> int {
        if (!entry) return report_no_adapters();
        const auto [chosen_for, name] = *g_UserVPortOption;
        if (!name && chosen_for != kDeleteVports) return kHbaNotFound;  // nobody asked for all of them
        auto& port = static_cast<SDMDevice&>(*entry);
        if (!name) return port.HasAnswered ? CmdLineDeleteVirtualPortHBA(port, name) : report_no_adapters();
        if (port.port() != *name) return kHbaNotFound;
        return port.PhysicalPort && port.PhysicalPort->HasAnswered
                   ? DeleteVirtualPortHBA(*port.PhysicalPort, name)
                   : report(kVportNotFound, no_such_virtual_port(*name, port.DeviceNumber));
    });
}

AdapterEntry* FindAdapterInAdapterListByWWN(const u8* port_name8) {
    const BackgroundTurn turn;
    return base::guarded(nullptr, [&]() -> AdapterEntry* {
        if (!port_name8) return nullptr;
        return FindAdapterInAdapterListByWWN(base::load_record<base::Wwn>({port_name8, 8}));
    });
}

// The system's own driver would tell them by an instance number that only that platform has.
SDMDevice* FindSolarisVirtualPort(const SDMDevice* port, const char* serial_number, u32 id) {
    SDMDevice* found = nullptr;
    at_work([&] {
        if (!port || !serial_number || isVirtualPortHBA(*port) || port->port_id().empty() ||
            isCVXDriver(port))
            return 0;
        for (const auto& record : GetDeviceList()) {
            const base::Wwn name = record->port();
            if (!isVirtualPortHBA(*record) || GetVirtualPortID(*record) != id || name == port->port() ||
                name != virtual_name(port->port(), name.bytes[1]) ||
                !base::same_word(GetAdapterSerialNoFromAPIs(record.get()), serial_number))
                continue;
            CoreLogMessage(kDebug, "FindSolarisVirtualPort: Found vPort %u, WWPN %s", id,
                           base::to_text(name).c_str());
            found = record.get();
            break;
        }
        return 0;
    });
    return found;
}
