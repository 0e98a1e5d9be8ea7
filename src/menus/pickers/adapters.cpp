#include "menus/pickers/adapters.h"

#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/port_state.h"
#include "port/info/port_text.h"

namespace menus {
namespace {

// The model and a line for each port. Of those that can be chosen the one with the lowest number stands for
// the adapter: an update of the first flash chip goes on to the second.
void add_adapter(Picker<SDMDevice*>& picker, const char* indent, const std::vector<SDMDevice*>& ports,
                 const PortTest& offered) {
    SDMDevice* chosen = nullptr;
    for (SDMDevice* port : ports)
        if (port->HasAnswered && offered(*port) && (!chosen || GetPortIndex(port) < GetPortIndex(chosen)))
            chosen = port;
    std::string row = indent + (chosen ? base::format("%2d: ", picker.next_number()) : "    ") +
                      "HBA Model: " + model_text(chosen ? *chosen : *ports.front());
    for (SDMDevice* port : ports) {
        if (isFCOeHBA(*port))
            row += port == ports.front() ? "\n\n          FCoE Engine" : "\n          FCoE Engine";
        else
            row += base::format("\n          Port %2d WWPN: %s ", shown_port_number(*port),
                                base::to_text(port->port()).c_str());
        row += GetAdapterStatus(*port);
    }
    chosen ? picker.offer(chosen, row + "\n") : picker.show(row + "\n");
}

}  // namespace

PickedPort pick_adapter(const std::string& title, const std::vector<std::vector<SDMDevice*>>& rows,
                        const PortTest& offered, bool with_all) {
    if (GetMyDeviceList().empty()) return {kToPreviousMenu};
    Picker<SDMDevice*> picker(title);
    for (const auto& ports : rows) add_adapter(picker, "     ", ports, offered);
    if (with_all && picker.next_number() > 2) picker.offer_row(kAllChosen, "All HBAs");
    picker.offer_return();
    return picker.ask();
}

PickedPort MENU_Display_Select_HBA_Level(const std::string& title, const PortTest& offered, bool with_all) {
    return pick_adapter(title, ports_by_adapter(true), offered, with_all);
}

PickedPort MENU_Display_Select_HBA(const std::string& title) {
    Picker<SDMDevice*> picker(title);
    for (const auto& ports : ports_by_adapter(true))
        add_adapter(picker, "    ", ports, [](const SDMDevice&) { return true; });
    picker.offer_code(kToPreviousMenu,
                      base::format("    %2d: Return to Previous Menu\n", picker.next_number()));
    return picker.ask();
}

PickedPort MENU_DisplayAdapterPortSelection(SDMDevice& given, const std::string& title,
                                            const PortTest& offered) {
    if (GetNumberOfPortsOnThisHBA(&given) <= 1) return {kSinglePort, &given};
    Picker<SDMDevice*> picker(title);
    bool first = true;
    for (SDMDevice* port : ports_of_board(&given)) {
        const bool is_twin = port->node() == given.node() || port->port() == given.port() ||
                             port->DeviceNumber == given.DeviceNumber;
        if (port != &given && is_twin) continue;
        // Each row has its place in the count; one that cannot be chosen answers without a port.
        const bool takes = port->HasAnswered && offered(*port);
        picker.offer(takes ? port : nullptr,
                     "    " + (first ? "HBA Model " + model_text(*port) : "") +
                         port_row(*port, takes || first ? picker.next_number() : 0, first) + "\n");
        first = false;
    }
    picker.offer_row(kAllChosen, "All Ports");
    picker.offer_return(kToSecondLevel);
    PickedPort picked = picker.ask();
    if (picked.code == kAllChosen) picked.item = &given;
    return picked;
}

}  // namespace menus
