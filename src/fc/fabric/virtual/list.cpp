// Virtual ports as the user sees them.
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "fc/fabric/virtual/ports.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

struct Values {
    Value instance, model, description, id, node_name, port_name, port_id, serial_number, fabric;
};

Values values_of(const AdapterEntry& entry) {
    return {std::to_string(entry.Number),
            entry.Model,
            entry.Description,
            std::to_string(entry.vPortId),
            base::to_text(entry.WWNN),
            base::to_text(entry.WWPN),
            base::to_text(entry.PortID),
            entry.SerialNumber,
            std::to_string(entry.vSANBound)};
}

constexpr Field<Values> kText[] = {
    {"HBA Instance", &Values::instance},
    {"HBA Model", &Values::model},
    {"HBA Description", &Values::description},
    {"Virtual Port", &Values::id},
    {"Node Name", &Values::node_name},
    {"Port Name", &Values::port_name},
    {"Port ID", &Values::port_id},
    {"Serial Number", &Values::serial_number},
};

constexpr Field<Values> kXml[] = {
    {"Model", &Values::model},
    {"Description", &Values::description},
    {"VirtualPort", &Values::id},
    {"WWNN", &Values::node_name},
    {"WWPN", &Values::port_name},
    {"PortID", &Values::port_id},
    {"SerialNumber", &Values::serial_number},
    {"BoundVF", &Values::fabric},
};

}  // namespace

std::string no_such_virtual_port(const base::Wwn& name, u32 instance) {
    return base::format("Specified vPort %s does not exist (HBA instance %u)!", base::to_text(name).c_str(),
                        instance);
}

int report_no_virtual_ports(const SDMDevice& port) {
    return report(kVportNotFound,
                  base::format("HBA instance %d does not have any virtual port!", port.DeviceNumber));
}

int PrintVirtualPortInfo(const AdapterEntry& entry) {
    dkmoPrint(kRule);
    print_fields(kText, values_of(entry));
    return kSuccess;
}

int XML_EmitVirtualPortInfo(const AdapterEntry& entry) {
    SDMDevice* port = FindDeviceInDeviceListByDeviceNumber(entry.Number);
    if (!port) return report_no_adapters();
    const XmlDocument document;
    const XmlPort element(nullptr);
    GetHBADevicePortStatus(*port);
    xml_line("\t\t<GeneralInfo %s=\"%d\"", command.bXmlOutPut2 ? "Instance" : "Port", entry.Number);
    xml_fields(kXml, values_of(entry), "/>");
    return kSuccess;
}

int ListVirtualPortsHBA(SDMDevice& port, const std::optional<base::Wwn>& name) {
    if (!chip_of(port).virtual_ports) return report_unsupported_feature(port, kHbaNotSupported);
    const XmlDocument document;
    std::optional<int> status;
    for (const AdapterEntry* entry : virtual_ports_of(port))
        if (name ? entry->WWPN == *name : entry->ConfigStatus == 1)
            status = command.xml() ? XML_EmitVirtualPortInfo(*entry) : PrintVirtualPortInfo(*entry);
    if (status) return *status;
    return name ? report(kVportNone, no_such_virtual_port(*name, port.DeviceNumber))
                : report_no_virtual_ports(port);
}

int CmdLineListVirtualPortsHBA(SDMDevice& port, const std::optional<base::Wwn>& name) {
    if (!name) UpdateAllAdapterEntryNodesInAdapterList(&port, 1);
    return ListVirtualPortsHBA(port, name);
}
