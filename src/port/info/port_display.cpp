#include "port/info/port_display.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/prompt.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

int show(const PortDisplay& display, SDMDevice& port) {
    const int status = display.show(port);
    return status ? report(status, base::format(display.failure, port.DeviceNumber)) : kSuccess;
}

}  // namespace

int display_port(const PortDisplay& display, SDMDevice& port) {
    const XmlDocument document;
    const int status = show(display, port);
    print_unless_xml(kRule);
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
    const XmlDocument document;
    int status = kHbaNotFound;
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port)) continue;
        status = show(display, *port);
        if (command.bMenu) press_enter_to_continue();
    }
    print_unless_xml(kRule);
    return status;
}
