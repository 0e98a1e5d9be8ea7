#include "menus/pickers/ports.h"

#include <algorithm>

#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"
#include "port/info/port_text.h"

namespace menus {

std::string model_line(const SDMDevice& port) {
    return (isFCOeHBA(port) ? "CNA Model " : "HBA Model ") + model_text(port);
}

std::string port_row(SDMDevice& port, int number, bool first_of_adapter, bool engine_as_port) {
    const std::string start =
        (first_of_adapter ? "\n    " : "") + (number ? base::format(" %2d: ", number) : "     ");
    if (isFCOeHBA(port) && !engine_as_port)
        return start + (first_of_adapter && !number ? " FCoE Engine" : "FCoE Engine ");
    const bool is_virtual = isVirtualPortHBA(port);
    const int width = number && !first_of_adapter && !is_virtual ? 1 : 2;  // as it always was
    return start +
           base::format("%s %*d: WWPN: %s ", is_virtual ? "vPort" : "Port ", width, shown_port_number(port),
                        base::to_text(port.port()).c_str()) +
           GetAdapterStatus(port);
}

std::vector<std::vector<SDMDevice*>> ports_by_adapter(bool skip_virtual) {
    std::vector<std::vector<SDMDevice*>> adapters;
    std::string serial;
    for (const auto& port : GetMyDeviceList()) {
        if (skip_virtual && isVirtualPortHBA(*port)) continue;
        const std::string own = GetAdapterSerialNo(port.get());
        if (adapters.empty() || own.empty() || !base::same_word(own, serial)) adapters.emplace_back();
        adapters.back().push_back(port.get());
        serial = own;
    }
    return adapters;
}

Picker<SDMDevice*> list_ports(const std::string& title, const PortList& list) {
    Picker<SDMDevice*> picker(title);
    for (const auto& adapter : ports_by_adapter(list.skip_virtual))
        for (SDMDevice* port : adapter) {
            const bool first = port == adapter.front(), offered = port->HasAnswered && list.offered(*port);
            const std::string row =
                "    " + (first ? model_line(*port) + list.behind_model : list.before_later_rows) +
                port_row(*port, offered ? picker.next_number() : 0, first, list.engines_as_ports) + "\n";
            offered ? picker.offer(port, row) : picker.show(row);
        }
    if (list.with_all) picker.offer_row(kAllChosen, "All HBAs");
    if (list.with_return) picker.offer_return();
    return picker;
}

PickedPort pick_port(const std::string& title, const PortList& list) { return list_ports(title, list).ask(); }

PickedPort MENU_Display_HBA_Optional(const std::string& title, int mode, bool with_all, bool skip_virtual) {
    return pick_port(title, {ports_of_mode(mode), with_all, skip_virtual});
}

PickedPort MENU_Display_Select_PhysicalHBA_Or_ALL(const std::string& title, bool with_all) {
    return pick_port(title, {.with_all = with_all, .skip_virtual = true});
}

PickedPort MENU_Display_Select_HBA_Or_ALL(const std::string& title) {
    return pick_port(title, {.with_all = true});
}

PickedPort MENU_Display_Select_Top_Level_HBA_Or_ALL(const std::string& title) {
    return pick_port(title, {.with_all = true, .with_return = false, .engines_as_ports = true});
}

Picked<std::vector<SDMDevice*>> MENU_Display_Select_MULTIPLE_HBAs_By_NUM_WWPN() {
    const auto picker = list_ports("Select an HBA port:", {.engines_as_ports = true, .behind_model = ": "});
    const int ports = picker.next_number() - 2;  // the way back follows them
    for (;;) {
        picker.draw();
        std::vector<int> numbers;
        const int count =
            DKMO_GetMultipleMenuUserInput(numbers, static_cast<std::size_t>(std::max(ports, 1)));
        if (count < 0 && input_ended()) throw EndOfInput{};
        if (count == 0) continue;
        if (count == 1 && (numbers[0] == 0 || numbers[0] == ports + 1))
            return {picker.choice(numbers[0]).code};
        if (count > 0 &&
            std::ranges::all_of(numbers, [&](int number) { return number >= 1 && number <= ports; })) {
            Picked<std::vector<SDMDevice*>> picked;
            for (int number : numbers) picked.item.push_back(picker.choice(number).item);
            return picked;
        }
        say("Invalid input!\n");
    }
}

int for_each_picked(const std::function<PickedPort()>& pick, const std::function<int(SDMDevice*)>& serve) {
    return until_way_back([&]() -> int {
        const PickedPort picked = pick();
        if (is_way_back(picked.code)) return picked.code;
        return main_menu_or_stay(serve(picked.item));
    });
}

}  // namespace menus
