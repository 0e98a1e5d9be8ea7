/*
 * Describes the host and its ports, as text or as an XML element. Both forms fill a
 * HostInformation first and then print it field by field; the XML form adds the port list and a
 * count. `XML_EmitSysGenInfo` opens no document itself, so its caller must have one open.
 */
#include "report/host.h"

#include "core/model/board_ports.h"
#include "core/model/host_info.h"
#include "core/runtime/command.h"
#include "report/fields.h"

namespace {

// The first schema counts ports, the second adapters.
int adapter_count() {
    // A port is compared with its predecessor only, so ports of one board must be neighbours in
    // the list. Two ports of one board followed by one of another count as 3 in the first schema
    // and 2 in the second.
    int count = 0;
    const SDMDevice* previous = nullptr;
    for (const auto& port : GetMyDeviceList()) {
        if (!command.bXmlOutPut2 || !previous || !same_board(*previous, *port)) count++;
        previous = port.get();
    }
    return count;
}

void XML_EmitDisplayCorvaneAdapters() {
    for (const auto& port : GetMyDeviceList()) xml_port_line("\t\t", *port);
    xml_line("\t\t<NumOfHBA>%d</NumOfHBA>", adapter_count());
}

}  // namespace

void XML_EmitSysGenInfo() {
    HostInformation host;
    GetHostInformation(host);
    const XmlElement element("\t<Host>");
    xml_line("\t\t<Name>%s</Name>", host.HostName.c_str());
    xml_line("\t\t\t<OSType>%s</OSType>", host.HostType.c_str());
    xml_line("\t\t\t<OSVersion>%s</OSVersion>", host.HostVersion.c_str());
    if (command.bXmlOutPut2) {
        xml_line("\t\t\t<FOAPIVersion>%s</FOAPIVersion>", host.FoApiVersion.c_str());
        xml_line("\t\t\t<SDMAPIVersion>%s</SDMAPIVersion>", host.SdmApiVersion.c_str());
    }
    XML_EmitDisplayCorvaneAdapters();
}

void ShowHostInfo() {
    // Declared before the switch is tested, so that it encloses the element and writes its status
    // after it.
    const XmlDocument document;
    if (command.xml()) return XML_EmitSysGenInfo();
    HostInformation host;
    GetHostInformation(host);
    dkmoPrint(kRule);
    print_field("Host Name", host.HostName);
    print_field("OS Type", host.HostType);
    print_field("OS Version", host.HostVersion);
    print_field("FO API Version", host.FoApiVersion);
    print_field("SDM API Version", host.SdmApiVersion);
    dkmoPrint(kRule);
}
