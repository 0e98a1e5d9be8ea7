// The topology as text. Odd spellings and widths are known to scripts.
#include "fc/fabric/switch/commands.h"
#include "fc/fabric/topology/report.h"
#include "fc/fabric/topology/values.h"
#include "fc/fabric/topology/words.h"
#include "hbacli/fabric.h"

namespace {

struct Layout {
    const char* indent;
    int width;
};
constexpr Layout kOfElement = {"", 25}, kOfPort = {"  ", 23}, kOfAttached = {"\t", 23},
                 kOfConnected = {"    ", 25};

void line(const Layout& layout, const char* label, const std::string& value) {
    dkmoPrint(base::format("%s%-*s: %s", layout.indent, layout.width, label, value.c_str()).substr(0, 255));
}

template <typename Report, std::size_t N>
void lines(const Layout& layout, const Field<Report> (&fields)[N], const Report& values) {
    for (const Field<Report>& field : fields)
        if (const Value& value = values.*field.value) line(layout, field.name, *value);
}

void banner(const char* rule, const std::string& title) {
    dkmoPrint(rule);
    dkmoPrint(title);
    dkmoPrint(rule);
}
constexpr char kElementRule[] = "=================================",
               kPortRule[] = "=============================";

constexpr Field<ElementValues> kElement[] = {
    {"Type", &ElementValues::type},
    {"World Wide Name", &ElementValues::name},
    {"Domain ID", &ElementValues::domain},
    {"Management ID", &ElementValues::management_id},
    {"IP Address", &ElementValues::address},
    {"Model", &ElementValues::model},
    {"Symbolic Name", &ElementValues::symbolic_name},
    {"Serial Number", &ElementValues::serial_number},
    {"MAC Address", &ElementValues::mac},
    {"Firmware Version", &ElementValues::firmware},
};

constexpr Field<EndValues> kAttachedNames[] = {
    {"Target/Initiator", &EndValues::kind},
    {"Node Name", &EndValues::node_name},
    {"Port Name", &EndValues::port_name},
};

constexpr Field<EndValues> kAdapterNames[] = {
    {"World Wide Node Name", &EndValues::node_name},
    {"World Wide Port Name", &EndValues::port_name},
};

constexpr Field<EndValues> kTarget[] = {
    {"Vendor Id", &EndValues::vendor},
    {"Product Id", &EndValues::product},
    {"Product Revision", &EndValues::revision},
};

constexpr Field<EndValues> kOwnPort[] = {
    {"Vendor Id", &EndValues::vendor},
    {"HBA Model", &EndValues::model},
    {"HBA Serial Number", &EndValues::serial_number},
    {"HBA Alias", &EndValues::alias},
    {"Port Alias", &EndValues::port_alias},
    {"Driver Version", &EndValues::driver},
    {"Firmware Version", &EndValues::firmware},
    {"Total Number of Devices", &EndValues::device_count},
    {"Host", &EndValues::host},
};

void print_attached(const InterConnectElement& element, const InterConnectPort& port) {
    if (!port.attached.empty()) banner("  ========================", "  =  Attached Port       =");
    for (const InterConnectAttachedPort& attached : port.attached) {
        const EndValues values = values_of(attached, element, port);
        lines(kOfAttached, kAttachedNames, values);
        if (values.form == EndValues::kTarget) {
            lines(kOfAttached, kTarget, values);
            line(kOfAttached, "Product Serial Number", *values.serial_number + "\n");
        } else if (values.form == EndValues::kOwnPort) {
            lines(kOfAttached, kOwnPort, values);
        } else {
            line(kOfAttached, "Host", element.is_of_fabric() ? "Data Unvailable" : "External Host");
        }
    }
}

void print_switch(const InterConnectElement& element) {
    const ElementValues values = values_of(element);
    lines(kOfElement, kElement, values);
    if (values.address) line(kOfElement, "Port Count", *values.port_count);
    line(kOfElement, "Beacon Status", *values.beacon);
    banner(kPortRule, "= Port Information        =");
    for (const InterConnectPort& port : element.ports) {
        banner(kPortRule, base::format("Physical Port Number     : %d", port.number));
        line(kOfPort, "Port Name", base::to_text(port.port_name));
        line(kOfPort, "Port state", word_for(kFabricPortStates, port.state));
        line(kOfPort, "Port Type", word_for(kFabricPortTypes, port.type));
        line(kOfPort, "TX Port Type", word_for(kTransmitterTypes, port.transmitter_type));
        line(kOfPort, "Port Module Type", word_for(kModuleTypes, port.module_type));
        print_attached(element, port);
    }
}

void print_adapter(const InterConnectElement& element) {
    line(kOfElement, "Type", "HBA");
    for (const InterConnectPort& port : element.ports) {
        const EndValues values = values_of(element, port);
        lines(kOfElement, kAdapterNames, values);
        if (values.form == EndValues::kOwnPort)
            lines(kOfElement, kOwnPort, values);
        else
            line(kOfElement, "Serial Number", *values.serial_number);
        line(kOfElement, "Number of Port", std::to_string(element.port_count()));
        const std::string beacon = word_for(kBeaconStates, element.beacon);
        line(beacon == "Unknown" ? Layout{"", 24} : kOfElement, "Beacon status", beacon);
        line(kOfElement, "Port Type", word_for(kHbaPortTypes, port.type));
        line(kOfElement, "Port State", word_for(kHbaPortStates, port.state));
        print_attached(element, port);
    }
}

}  // namespace

void PrintElement(const InterConnectElement& element) {
    if (!element.is_of_fabric() && element.type != kHbaElement) return;
    banner(kElementRule, "= InterConnect Element          =");
    element.is_of_fabric() ? print_switch(element) : print_adapter(element);
}

void GetConnectedSwitch(const ElementList& elements) {
    int number = 0;
    for (const InterConnectElement& element : elements) {
        if (!element.is_of_fabric()) continue;
        ++number;
        if (FindEntryFromInterConnectElementLocalList(element.name.bytes.data())) continue;
        banner(kElementRule, "= Connected Switch(es)          =");
        dkmoPrint(base::format("%d - %s", number, word_for(kElementTypes, element.type)));
        line(kOfConnected, "World Wide Name", base::to_text(element.name));
        line(kOfConnected, "Domain ID", base::format("%d (0x%x)", element.domain_id, element.domain_id));
        line(kOfConnected, "Management ID", std::to_string(element.management_id));
        const auto address = GetSwitchIP(element);
        if (!address) continue;
        line(kOfConnected, "IP Address", *address);
        // Only the log tells whether it answers.
        if (const auto login = stored_login(*address, kConnectedSwitchPassword)) GetSwitchAttributes(*login);
    }
}
