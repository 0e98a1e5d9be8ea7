// The user's virtual fabrics: what is bound to them, and their priority.
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/virtual.h"
#include "menus/pickers/virtual_ports.h"

namespace menus {
namespace {

constexpr char kTitle[] = "vSAN Menu";

// The 4 and 8 Gb FC adapters, and those with a bridge engine.
bool is_served(const SDMDevice& port) {
    const int update_class = Get4GbAnd8GbKXPType(port);
    return update_class == 1 || update_class == 3 || update_class == 4;
}

Picked<UserVSAN*> vSANsDisplayMenu(SDMDevice& port, bool with_priority, const char* title) {
    Menu menu = {title, {}};
    for (const UserVSAN& fabric : GetUserVSANList())
        menu.items.push_back({base::format("VF (%d)", fabric.id) +
                              (with_priority ? base::format(", QoS %d", fabric.QoS) : "")});
    menu.items.push_back(return_row(kToSecondLevel));
    const int row = MENU_DisplayMenuWithHBA(&port, menu);
    if (row < 0) return {row};
    return {0, &GetUserVSANList()[static_cast<std::size_t>(row - 1)]};
}

bool agrees(const std::string& question) {
    for (;;) {
        const std::optional<int> answer =
            ask_once(question + "\n\n\t1: Yes\n\t2: No\n\n\t\tEnter Selection: ");
        if (answer == kYes || answer == kNo) return answer == kYes;
    }
}

std::string words_for(const SDMDevice& own) {
    return base::format("vPort %d (%s)", GetVirtualPortID(own), base::to_text(own.port()).c_str());
}

void bind(SDMDevice& port, SDMDevice& own) {
    const UserVSAN* fabric = vSANsDisplayMenu(port, false, "Bind vPorts to VF").item;
    if (!fabric || !agrees(base::format("\n\tBind vPort %d to VF %d?", GetVirtualPortID(own), fabric->id)))
        return;
    if (own.vSANBound != kNoFabric)
        return say_and_wait(words_for(own) + base::format(" is currently bound to vF %d!\n", own.vSANBound));
    const std::string what = words_for(own) + base::format(" to vF %d (QoS=%d)", fabric->id, fabric->QoS);
    say_and_wait(bind_to_fabric(own, *fabric) == 0 ? "Binding " + what + "..., done\n"
                                                   : "Unable to bind " + what + "!\n");
}

void unbind(SDMDevice& own) {
    if (own.vSANBound == kNoFabric) return say_and_wait(words_for(own) + " is not currently bound!\n");
    if (!agrees(base::format("\n\tUnbind vPort %d from VF %d?", GetVirtualPortID(own), own.vSANBound)))
        return wait_for_enter();
    const std::string what = words_for(own) + base::format(" from VF %d", own.vSANBound);
    say_and_wait(unbind_from_fabric(own) == 0 ? "Unbinding " + what + " ..., done"
                                              : "Unable to unbind " + what + "!\n");
}

void set_priority(const UserVSAN& fabric) {
    auto refusal = [](i64 value) -> std::optional<std::string> {
        if (value >= 0 && value <= kHighestFabricPriority) return std::nullopt;
        return base::format("VF QoS Priority Setting failed (Out of Range %ld)!\n", value);
    };
    const i64 priority =
        ask_number({base::format("New vF QoS Priority [0-7] [%d]: ", fabric.QoS), fabric.QoS, 2, refusal});
    if (AddUserVSANParameters(fabric.id, static_cast<int>(priority), {}, kSetFabricPriority) != 0) return;
    say(base::format("VF QoS Priority Settings completed with good status for VF %d\n", fabric.id));
    g_bVirtualPortConfigChanged = true;
}

int for_each_picked_fabric(SDMDevice& port, void (*serve)(const UserVSAN&)) {
    for (;;) {
        const auto [code, fabric] = vSANsDisplayMenu(port, true, kTitle);
        if (!fabric) return code;
        serve(*fabric);
        wait_for_enter();
    }
}

}  // namespace

int vSANsConfigMenu(SDMDevice& port, FabricCommand request) {
    if (!is_served(port)) return 0;
    const bool binds = request == kBindToFabric;
    for (;;) {
        const auto [code, own] =
            MENU_Display_VPorts_Selection(port, binds ? "Bind vPorts Menu" : "Unbind vPorts Menu");
        if (code == kNoVirtualPorts) return kToPreviousMenu;
        if (!own) return offer_refresh_after_change().value_or(code);
        binds ? bind(port, *own) : unbind(*own);
    }
}

int VSAN_MENU_Display(SDMDevice& port) {
    if (!is_served(port)) return 0;
    const Menu menu = {kTitle,
                       {{"View VFs Info", [&] { return for_each_picked_fabric(port, DisplayUservSANInfo); }},
                        {"Set QoS Priority", [&] { return for_each_picked_fabric(port, set_priority); }},
                        return_row()}};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

}  // namespace menus
