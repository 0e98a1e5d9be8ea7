#include "menus/frame/headers.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "port/info/port_text.h"

namespace menus {
namespace {

using base::format;

constexpr char kAllAdapters[] = "    All HBAs\n\n";

std::string port_line(bool is_virtual, u32 instance, const std::string& model, int number,
                      const std::string& state) {
    return format(is_virtual ? "    HBA Instance %u (%s Virtual Port %d): %s\n"
                             : "    HBA Instance %u (%s Port %d) : %s\n",
                  instance, model.c_str(), number, state.c_str());
}

std::string port_line(SDMDevice& port, bool is_virtual) {
    return port_line(is_virtual, port.DeviceNumber, model_text(port),
                     is_virtual ? shown_port_number(port) : GetPortIndex(&port), GetAdapterStatus(port));
}

std::string name_line(const base::Wwn& name) { return "        WWPN: " + base::to_text(name) + "\n"; }
std::string description_line(const std::string& text) { return "        Desc: " + text + "\n\n"; }

std::string header_of(SDMDevice& port) {
    if (isFCOeHBA(port)) return "    FCoE Engine (" + model_text(port) + ")\n";
    const std::string first = port_line(port, isVirtualPortHBA(port));
    if (!isFCoECNA(port)) return first + name_line(port.port()) + description_line(port.Description);
    return first + "        ENode MAC Addr: " + base::hex_pairs(GetDeviceMacAddress(port).bytes, ":") +
           "\n        WWPN          : " + base::to_text(port.port()) +
           "\n        Desc          : " + port.Description + "\n\n";
}

std::string header_of(const SDMTarget& target) {
    return format(
        "    Device\n"
        "        Product Vendor: %.8s\n"
        "        Product ID    : %.16s\n"
        "        Product Rev   : %.4s\n"
        "        Node Name     : %s\n"
        "        Port Name     : %s\n"
        "        Port ID       : %s\n\n",
        target.TargetVendorID, target.TargetProductID, target.TargetRevision,
        base::to_text(target.node()).c_str(), base::to_text(target.port()).c_str(),
        base::to_text(target.port_id()).c_str());
}

// Above a target or a LUN the port is one line, that of a physical port.
std::string short_header(SDMDevice* port) { return port ? port_line(*port, false) + "\n" : kAllAdapters; }

constexpr char kAllTargets[] = "    All Targets\n\n";

}  // namespace

std::function<std::string()> port_header(SDMDevice* port) {
    return [port] { return port ? header_of(*port) : kAllAdapters; };
}

std::function<std::string()> fcoe_header(SDMDevice* port, int engine_port) {
    return [=]() -> std::string {
        if (!port) return kAllAdapters;
        const std::string above =
            isFCOeHBA(*port)
                ? format("    FCoE Engine (%s) Port %d\n", model_text(*port).c_str(), engine_port)
                : port_line(*port, isVirtualPortHBA(*port)) + name_line(port->port());
        return above + description_line(port->Description);
    };
}

int MENU_DisplayMenuWithHBA(SDMDevice* port, const Menu& menu) {
    return MENU_Display(menu, port_header(port));
}

int MENU_DisplayMenuWithFCoE(SDMDevice* port, const Menu& menu, int engine_port) {
    return MENU_Display(menu, fcoe_header(port, engine_port));
}

int MENU_DisplayMenuWithAdapterEntry(const SDMDevice& port, const Menu& menu) {
    return MENU_Display(menu, [&] {
        return port_line(true, port.DeviceNumber, model_text(port), GetVirtualPortID(port),
                         port.cAdapterState) +
               name_line(port.port()) + description_line(port.Description);
    });
}

std::function<std::string()> target_header(SDMDevice* port, const SDMTarget* target) {
    return [=] { return short_header(port) + (target ? header_of(*target) : kAllTargets); };
}

std::function<std::string()> lun_header(SDMDevice* port, const SDMTarget* target, std::optional<u16> lun) {
    return [=] {
        return short_header(port) +
               (target ? "    Target WWPN " + base::to_text(target->port()) + "\n\n" : kAllTargets) +
               (lun ? format("    LUN %d: \n\n", *lun) : "    All LUNs\n\n");
    };
}

int MENU_DisplayMenuWithTarget(SDMDevice* port, const SDMTarget* target, const Menu& menu) {
    return MENU_Display(menu, target_header(port, target));
}

int MENU_DisplayMenuWithLUN(SDMDevice* port, const SDMTarget* target, std::optional<u16> lun,
                            const Menu& menu) {
    return MENU_Display(menu, lun_header(port, target, lun));
}

}  // namespace menus
