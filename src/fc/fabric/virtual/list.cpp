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

Values values_of(const SDMDevice& port) {
    return {
        std::to_string(port.DeviceNumber),      model_text(port),           port.Description,
        std::to_string(GetVirtualPortID(port)), base::to_text(port.node()), base::to_text(port.port()),
        base::to_text(port.port_id()),          GetAdapterSerialNo(&port),  std::to_string(port.vSANBound)};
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

int PrintVirtualPortInfo(const SDMDevice& port) {
    dkmoPrint(kRule);
    print_fields(kText, values_of(port));
    return kSuccess;
}

int XML_EmitVirtualPortInfo(const SDMDevice& port) {
    SDMDevice* listed = FindDeviceInDeviceListByDeviceNumber(port.DeviceNumber);
    if (!listed) return report_no_adapters();
    const XmlDocument document;
    const XmlPort element(nullptr);
    GetHBADevicePortStatus(*listed);
    xml_line("\t\t<GeneralInfo %s=\"%d\"", command.bXmlOutPut2 ? "Instance" : "Port", port.DeviceNumber);
    xml_fields(kXml, values_of(port), "/>");
    return kSuccess;
}

int ListVirtualPortsHBA(SDMDevice& port, const std::optional<base::Wwn>& name) {
    if (!chip_of(port).virtual_ports) return report_unsupported_feature(port, kHbaNotSupported);
    const XmlDocument document;
    std::optional<int> status;
    for (const SDMDevice* own : virtual_ports_of(port))
        if (name ? own->port() == *name : own->ConfigStatus)
            status = command.xml() ? XML_EmitVirtualPortInfo(*own) : PrintVirtualPortInfo(*own);
    if (status) return *status;
    return name ? report(kVportNone, no_such_virtual_port(*name, port.DeviceNumber))
                : report_no_virtual_ports(port);
}

int CmdLineListVirtualPortsHBA(SDMDevice& port, const std::optional<base::Wwn>& name) {
    if (!name) UpdateAllAdapterEntryNodesInAdapterList(port, true);
    return ListVirtualPortsHBA(port, name);
}
