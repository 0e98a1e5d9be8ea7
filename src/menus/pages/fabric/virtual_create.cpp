// Create vPorts: how many, under which names.
#include "base/text.h"
#include "fc/fabric/virtual/ports.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/virtual.h"
#include "menus/pickers/virtual_ports.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Create vPorts Menu";

int GetMaxvPortsCreateMenu(const SDMDevice& port) {
    const int available = GetNumberOfAvailableVports(port);
    if (available == 0) return 0;
    auto refusal = [=](i64 count) -> std::optional<std::string> {
        if (count < 0) return "Invalid request (-1), please check your inputs!\n";
        return count >= 1 && count <= available ? std::nullopt : std::optional<std::string>("");
    };
    return static_cast<int>(
        ask_number({base::format("Number of vPort(s) to generate (1-%d) [%d]: ", available, available),
                    available, 4, refusal}));
}

bool create(SDMDevice& port, std::optional<u8> byte = {}) {
    const bool created = CreateVirtualPortHBA(port, byte) == 0;
    g_bVirtualPortConfigChanged |= created;
    return created;
}

void commit(SDMDevice& port) {
    for (i32 byte : GetVPortWWNArray())
        if (!create(port, static_cast<u8>(byte))) return;
    say_and_wait(base::format(
        "Configuration changed, %zu new vPort(s) have been created successfully. A manual refresh is needed "
        "at this time to ensure a duplicate WWN is not already created or the max number of vPorts have been "
        "created!\n ",
        GetVPortWWNArray().size()));
}

int generate(SDMDevice& port, int count) {
    populateVPortWWNArray(port.port(), count);
    int code = kStay;
    while (code == kStay) code = MENU_VPortsDisplayMenu(port, kTitle);
    if (code == kProceed) commit(port);
    initVPortWWNArray();
    return main_menu_or_stay(code);
}

int create_with_any_names(SDMDevice& port, int count) {
    while (count-- > 0) create(port);
    wait_for_enter();
    return kStay;
}

int create_with_typed_names(SDMDevice& port, int count) {
    std::optional<u8> byte;
    auto take = [&](const std::string& text) {
        const bool good = parse_user_byte(text, byte) == 0;
        if (!good) say(kInvalidName);
        return good;
    };
    while (count-- > 0) {
        if (!ask_name_byte(port, "", take)) continue;
        create(port, byte);
        wait_for_enter();
    }
    return kStay;
}

struct Way {
    const char* label;
    int (*create)(SDMDevice& port, int count);
};

int create_menu(SDMDevice& port, std::initializer_list<Way> ways) {
    int count = 1;
    auto options = [&] {
        count = GetMaxvPortsCreateMenu(port);
        say(count ? base::format("Updating number of vPort(s) to be generated to %d..., done\n", count)
                  : port_is_full(port));
        return kStay;
    };
    Menu menu = {kTitle, {{"Options", options}}};
    for (const Way& way : ways)
        menu.items.push_back({way.label, [&, way]() -> int {
                                  count = std::min(count, GetNumberOfAvailableVports(port));
                                  if (count > 0) return way.create(port, count);
                                  say_and_wait(port_is_full(port));
                                  return kStay;
                              }});
    menu.items.push_back(return_row());
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

}  // namespace

int CreateVirtualPortsSelectionMenu(SDMDevice& port) { return create_menu(port, {{"Generate", generate}}); }
int CreateVirtualPortsMenu(SDMDevice& port) {
    return create_menu(port, {{"Default", create_with_any_names}, {"Custom", create_with_typed_names}});
}

}  // namespace menus
