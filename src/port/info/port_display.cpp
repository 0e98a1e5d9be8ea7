#include "port/info/port_display.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/prompt.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

// The end of the document, or of the text. A message becomes part of the status block.
void finish(const std::string& message) {
    if (command.xml())
        xml_end(message);
    else
        dkmoPrint(kRule);
}

std::string failure_text(const PortDisplay& display, const SDMDevice& port) {
    std::string text = base::format(display.failure, port.DeviceNumber);
    print_unless_xml(text);
    return text;
}

}  // namespace

int display_port(const PortDisplay& display, SDMDevice& port) {
    if (command.xml()) XML_EmitMainHeader();
    int status = display.show(port);
    finish(status ? failure_text(display, port) : "");
    return status;
}

SDMDevice* find_port(const PortKey& key) {
    return std::visit([](const auto& given) { return find_listed_port(given); }, key);
}

SDMDevice* locate_port(const PortKey& key) {
    if (SDMDevice* port = find_port(key)) return port;
    const auto* name = std::get_if<base::Wwn>(&key);
    std::string wanted =
        name ? "WWPN=" + base::to_text(*name) : base::format("Instance %d", std::get<u32>(key));
    report(kHbaNotFound, "Unable to locate the specified HBA (" + wanted + ")!");
    return nullptr;
}

int display_port(const PortDisplay& display, const PortKey& key) {
    SDMDevice* port = locate_port(key);
    return port ? display_port(display, *port) : kHbaNotFound;
}

int display_all_ports(const PortDisplay& display) {
    if (GetMyDeviceList().empty()) return report_no_adapters();
    if (command.xml()) XML_EmitMainHeader();
    int status = kHbaNotFound;
    std::string failure;
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port)) continue;
        status = display.show(*port);
        if (status) failure = failure_text(display, *port);
        if (command.bMenu) press_enter_to_continue();
    }
    finish(failure);
    return status;
}
