// The topology as XML, alike in both schemas.
#include "fc/fabric/topology/report.h"
#include "fc/fabric/topology/values.h"
#include "fc/fabric/topology/words.h"

namespace {

constexpr Field<ElementValues> kElement[] = {
    {"DomainID", &ElementValues::domain},
    {"ManagementID", &ElementValues::management_id},
    {"IPAddress", &ElementValues::address},
    {"Model", &ElementValues::model},
    {"SymbolicName", &ElementValues::symbolic_name},
    {"SerialNumber", &ElementValues::serial_number},
    {"MACAddress", &ElementValues::mac},
    {"FirmwareVersion", &ElementValues::firmware},
    {"PortCount", &ElementValues::port_count},
    {"BeaconStatus", &ElementValues::beacon},
};

constexpr Field<EndValues> kTarget[] = {
    {"PortName", &EndValues::port_name},
    {"VendorId", &EndValues::vendor},
    {"ProductId", &EndValues::product},
    {"ProductRevision", &EndValues::revision},
    {"ProductSerialNumber", &EndValues::serial_number},
};

constexpr Field<EndValues> kOwnPort[] = {
    {"VendorId", &EndValues::vendor},
    {"Model", &EndValues::model},
    {"SerialNumber", &EndValues::serial_number},
    {"Alias", &EndValues::alias},
    {"PortAlias", &EndValues::port_alias},
    {"DriverVersion", &EndValues::driver},
    {"FirmwareVersion", &EndValues::firmware},
};

void write_own_port(EndValues values) {
    if (values.alias->empty()) values.alias = " ";
    xml_fields(kOwnPort, values, "", "\t");
}

void write_attached(const EndValues& values, bool to_switch) {
    const bool indented = to_switch || values.form == EndValues::kTarget;
    const XmlElement element(base::format("\t<AttachedPort Type=\"%s\">", values.kind->c_str()),
                             indented ? "\t</AttachedPort>" : "</AttachedPort>");
    if (values.form == EndValues::kTarget) {
        xml_line("\t<%s NodeName=\"%s\"", values.kind->c_str(), values.node_name->c_str());
        xml_fields(kTarget, values, "/>", "\t");
    } else if (values.form == EndValues::kOwnPort) {
        xml_line("\t<HBA NodeName=\"%s\"", values.node_name->c_str());
        xml_line("\tPortName=\"%s\"", values.port_name->c_str());
        write_own_port(values);
        if (to_switch) xml_line("\tTotalNumberOfDevices=\"%s\"", values.device_count->c_str());
        xml_line("\tHost=\"%s\"/>", values.host->c_str());
    } else {
        xml_line("\t<HBA PortName=\"%s\"", values.port_name->c_str());
        xml_line("\tHost=\"%s\"/>", to_switch ? "DataUnavailable" : "External Host");
    }
}

void write_attached(const InterConnectElement& element, const InterConnectPort& port) {
    for (const InterConnectAttachedPort& attached : port.attached)
        write_attached(values_of(attached, element, port), element.is_of_fabric());
}

void write_switch(const InterConnectElement& element) {
    const ElementValues values = values_of(element);
    xml_line("<%s WWPN=\"%s\"", values.type->c_str(), values.name->c_str());
    xml_fields(kElement, values, "/>", "");
    const XmlElement ports("\t<PhysicalPortInformation>");
    for (const InterConnectPort& port : element.ports) {
        const XmlElement physical_port(base::format("\t<PhysicalPort Number=\"%d\">", port.number));
        xml_line("\t<Port WWPN=\"%s\"", base::to_text(port.port_name).c_str());
        xml_line("\tState=\"%s\"", word_for(kFabricPortStates, port.state));
        xml_line("\tType=\"%s\"", word_for(kFabricPortTypes, port.type));
        xml_line("\tTXPortType=\"%s\"", word_for(kTransmitterTypes, port.transmitter_type));
        xml_line("\tModuleType=\"%s\"/>", word_for(kModuleTypes, port.module_type));
        write_attached(element, port);
    }
}

void write_adapter(const InterConnectElement& element) {
    for (const InterConnectPort& port : element.ports) {
        const EndValues values = values_of(element, port);
        const bool is_own = values.form == EndValues::kOwnPort;
        const char* indent = is_own ? "\t" : "";
        xml_line("%s<HBA WWNN=\"%s\"", indent, values.node_name->c_str());
        xml_line("%sWWPN=\"%s\"", indent, values.port_name->c_str());
        if (is_own) {
            write_own_port(values);
            xml_line("\tHost=\"%s\"", values.host->c_str());
            xml_line("\tTotalNumberOfDevices=\"%s\"", values.device_count->c_str());
        } else {
            xml_line("SerialNumber=\"%s\"", values.serial_number->c_str());
        }
        xml_line("NumberofPort=\"%d\"", element.port_count());
        xml_line("BeaconStatus=\"%s\"", word_for(kBeaconStates, element.beacon));
        xml_line("PortType=\"%s\"", word_for(kHbaPortTypes, port.type));
        xml_line("PortState=\"%s\"/>", word_for(kHbaPortStates, port.state));
        write_attached(element, port);
    }
}

}  // namespace

void XML_PrintElement(const InterConnectElement& element) {
    if (!element.is_of_fabric() && element.type != kHbaElement) return;
    const XmlElement whole(
        base::format("<InterConnectElement Type=\"%s\">", word_for(kElementTypes, element.type)),
        "\t</InterConnectElement>");
    element.is_of_fabric() ? write_switch(element) : write_adapter(element);
}
