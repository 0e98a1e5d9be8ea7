#include "hbacli/fabric_menus.h"

#include "fc/fabric/virtual/marks.h"
#include "menus/frame/headers.h"
#include "menus/pages/fabric/pages.h"
#include "menus/pages/fabric/virtual.h"
#include "menus/pickers/virtual_ports.h"
#include "port/info/general_info.h"

using namespace menus;

namespace {

constexpr char kTitle[] = "vPort Menu";

// The number of the row; kStay for the last one.
int choose_for_one(SDMDevice* virtual_port) {
    Menu menu = {kTitle, {{"View vPorts Info"}}};
    if (has_virtual_fabrics()) menu.items.insert(menu.items.end(), {{kBindRow}, {kUnbindRow}});
    menu.items.push_back(return_row(kStay));
    return MENU_DisplayMenuWithHBA(virtual_port, menu);
}

int configure_one(SDMDevice& physical) {
    enum { kView = 1, kBind };
    const auto [code, port] = MENU_Display_Select_Virtual_HBA(physical, kTitle);
    if (!port) return code;
    for (;;) {
        const int row = choose_for_one(port);
        if (row < 0) return row;
        if (row == kView)
            PrintHBAGenInfos(*port);
        else if (vSANsConfigMenu(physical, row == kBind ? kBindToFabric : kUnbindFromFabric) == kToMainMenu)
            return kToMainMenu;  // after a refresh, too: both ports are gone then
    }
}

// As older pickers answer: the item, and a number that is no code.
int pick_for_host(SDMDevice* port, SDMDevice** item, const char* title,
                  Picked<SDMDevice*> (*pick)(SDMDevice&, const std::string&), int without_port,
                  int beyond_count) {
    return exported_page([&] {
        if (!port || !item) return without_port;
        const Picked<SDMDevice*> picked = pick(*port, title ? title : "");
        if (!picked.item) return picked.code;
        *item = picked.item;
        return static_cast<int>(virtual_ports_of(*port).size()) + beyond_count;
    });
}

}  // namespace

int MenuDisplaySwitchInformation() { return exported_page(switch_information_by_address); }
int MenuSetSwitchSettings() { return 0; }

int CreateVirtualPortsMenu(SDMDevice* port) {
    return exported_page([=] { return port ? CreateVirtualPortsMenu(*port) : kToPreviousMenu; });
}

int ConfigureVirtualPortsMenu(SDMDevice* port) {
    return exported_page([=] { return port ? configure_one(*port) : kToPreviousMenu; });
}

int BuildVPortConfigMenu(SDMDevice* virtual_port) {
    return exported_page([=] { return choose_for_one(virtual_port); });
}

int MENU_Display_VPorts_Selection_Old(SDMDevice* port, AdapterEntry** entry, const char* title) {
    SDMDevice* chosen = nullptr;
    const int answer = pick_for_host(port, entry ? &chosen : nullptr, title,
                                     menus::MENU_Display_VPorts_Selection_Old, kToPreviousMenu, 1);
    if (chosen) *entry = chosen;
    return answer;
}

int MENU_Display_Select_Phys_Virtual_HBA(SDMDevice* port, SDMDevice** virtual_port, const char* title) {
    return pick_for_host(port, virtual_port, title, menus::MENU_Display_Select_Virtual_HBA, -1, 0);
}

int HBA_NPIV_MENU_Init() { return 0; }
int HBA_QOS_MENU_Init() { return 0; }
