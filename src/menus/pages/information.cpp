// HBA Information: a port's page and VPD, and the aliases.
#include "core/board/board.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "fc/bridge/firmware.h"
#include "fc/info/alias.h"
#include "fc/info/general.h"
#include "fc/info/vpd.h"
#include "menus/frame/headers.h"
#include "menus/frame/prompts.h"
#include "menus/generations.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"
#include "port/info/port_text.h"

namespace menus {
namespace {

constexpr char kTitle[] = "HBA Information Menu";

// The port with its alias, to be confirmed as the one that is meant.
int confirm_port(SDMDevice& port, Alias kind) {
    const bool of_port = kind == Alias::Port;
    GetHBADevicePortStatus(port);
    const std::string names = of_port ? base::format("Port %2d WWPN: %s ", shown_port_number(port),
                                                     base::to_text(port.port()).c_str())
                                      : "WWNN: " + base::to_text(port.node()) + " ";
    Picker<bool> picker(of_port ? "Port Alias Menu" : "HBA Alias Menu");
    picker.offer(true, "   \n    1: HBA Model: " + model_text(port) + "\n         " + names +
                           "\n         Serial Number: " + GetAdapterSerialNo(&port) + "\n         " +
                           (of_port ? "Port Alias: " : "HBA Alias: ") + GetAdapterAlias(port, kind) + "\n");
    picker.offer_code(kToPreviousMenu, "\n    2: Cancel\n");
    return picker.ask().code;
}

int alias_page(SDMDevice& port, Alias kind) {
    if (const int code = confirm_port(port, kind)) return code;
    const auto alias = ask_text(kind == Alias::Port ? "\n\tPort Alias: " : "\n\tHBA Alias:  ");
    if (ask_yes("\n\tDo you want to apply the changes?")) {
        UpdateAdapterAlias(port, alias.value_or(""), kind);
        wait_for_enter();
    }
    return kToPreviousMenu;
}

Menu menu_of(SDMDevice& port) {
    Menu menu = {kTitle,
                 {{"Information", shows([&] { DisplayHBAGeneralInfoByDevWWPN(port.port()); })},
                  {"HBA Alias", [&] { return alias_page(port, Alias::Adapter); }},
                  {"HBA Port Alias", [&] { return alias_page(port, Alias::Port); }}}};
    if (Get4GbAnd8GbKXPType(port) > 0) menu.items.push_back({"VPD", shows([&] { GetHBAVPDData(port); })});
    menu.items.push_back(return_row(kToSecondLevel));
    return menu;
}

// The displays of all ports pause by themselves.
Menu menu_of_all() {
    return {
        kTitle,
        {{"Information", DisplayAllHBAGeneralInfo}, {"VPD", GetAllHBAsVPDData}, return_row(kToSecondLevel)}};
}

int MENU_HBA_Information(SDMDevice* port) {
    if (!port && !Detect4GbHBA() && !Detect8GbHBA()) return DisplayAllHBAGeneralInfo();
    if (port && isFCOeHBA(*port)) return shows([=] { DisplayVestraGeneralInfo(*port); })();
    const Menu menu = port ? menu_of(*port) : menu_of_all();
    return until_second_level([&] { return MENU_DisplayMenuWithHBA(port, menu); });
}

}  // namespace

int HBA_GEN_INFO_MENU_Display() {
    return for_each_picked([] { return MENU_Display_Select_HBA_Or_ALL(kTitle); }, MENU_HBA_Information);
}

}  // namespace menus
