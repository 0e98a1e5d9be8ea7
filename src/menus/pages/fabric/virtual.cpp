// Virtual: the virtual ports of a port, to look at and to delete; the ways to the pages beside this file.
#include "menus/pages/fabric/virtual.h"

#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/model.h"
#include "core/model/version_gates.h"
#include "core/runtime/prefs.h"
#include "fc/fabric/virtual/ports.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/pages.h"
#include "menus/pickers/ports.h"
#include "menus/pickers/virtual_ports.h"

namespace menus {

bool g_bVirtualPortConfigChanged = false;

namespace {

constexpr char kTitle[] = "vPorts Menu";

// kProceed with some marked, or the way back.
int mark_virtual_ports(SDMDevice& port, const char* title) {
    for (;;) {
        const int code = MENU_Display_MultiVPorts_Selection(port, title);
        if (code == kNothingMarked)
            say("No virtual port was selected. Please check your input!\n");
        else if (code != kStay)
            return code == kNoVirtualPorts ? kToPreviousMenu : code;
    }
}

int ListVirtualPortsSelectionMenu(SDMDevice& port) {
    for (;;) {
        if (const int code = mark_virtual_ports(port, "Display vPorts Menu"); code != kProceed) return code;
        ListVirtualPortsHBA(port);
        UpdateAllAdapterEntryNodesInAdapterList(port, false);
        wait_for_enter();
    }
}

int DeleteVirtualPortsSelectionMenu(SDMDevice& port) {
    if (const int code = mark_virtual_ports(port, "Delete vPorts Menu"); code != kProceed) return code;
    const std::size_t before = virtual_ports_of(port).size();
    DeleteVirtualPortHBA(port);
    g_bVirtualPortConfigChanged |= virtual_ports_of(port).size() != before;
    UpdateAllAdapterEntryNodesInAdapterList(port, false);
    wait_for_enter();
    return kToPreviousMenu;
}

bool driver_makes_virtual_ports(const SDMDevice& port) {
    const std::string driver = base::field_text(port.DeviceNodeProperty.DriverVersion);
    return !isCurrDriverType(&port, "-vm") && !isCurrDriverType(&port, "vmw") &&
           (isImprovedInboxPhase2DriverVersion(driver) || countTokenDriverVersion(driver) > 5);
}

Menu MENU_BuildVirtualPortMenu(SDMDevice& port) {
    Menu menu = {kTitle, {{"View vPorts Info", [&] { return ListVirtualPortsSelectionMenu(port); }}}};
    if (isAdapterSupported(&port) && driver_makes_virtual_ports(port)) {
        menu.items.push_back({"Create vPorts", [&] { return CreateVirtualPortsSelectionMenu(port); }});
        menu.items.push_back({"Delete vPorts", [&] { return DeleteVirtualPortsSelectionMenu(port); }});
    }
    if (isAdapterSupported(&port) && has_virtual_fabrics()) {
        menu.items.push_back({kBindRow, [&] { return vSANsConfigMenu(port, kBindToFabric); }});
        menu.items.push_back({kUnbindRow, [&] { return vSANsConfigMenu(port, kUnbindFromFabric); }});
    }
    menu.items.push_back(return_row(kToSecondLevel));
    return menu;
}

int HBA_VPort_MENU_Display(SDMDevice& port) {
    for (int code = 0;; code = MENU_DisplayMenuWithHBA(&port, MENU_BuildVirtualPortMenu(port))) {
        if (const auto answer = offer_refresh_after_change()) return *answer;
        if (code == kToMainMenu || code == kToSecondLevel) return code;
    }
}

int BuildVirtualFabricMenu(SDMDevice& port) {
    Menu menu = {kTitle, {}};
    if (VTCXPreferenceGetKeyValue("node.hba.virtual.vport.enable"))
        menu.items.push_back({"vPorts", [&] { return HBA_VPort_MENU_Display(port); }});
    menu.items.push_back(
        {"VFs", [&] { return VSAN_MENU_Display(port) == kToMainMenu ? kToMainMenu : kToPreviousMenu; }});
    menu.items.push_back(return_row());
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

}  // namespace

std::optional<int> offer_refresh_after_change() {
    if (!g_bVirtualPortConfigChanged) return std::nullopt;
    const std::optional<int> answer = ask_once(
        "\n\tWould you like to refresh the configuration\n\tfor current host?\n\n\t1: Yes\n\t2: "
        "No\n\n\t\tEnter Selection: ");
    if (answer == kYes) {
        VTCXReinitializeDevices();
        g_bVirtualPortConfigChanged = false;
        return kToMainMenu;
    }
    if (answer != kNo) return std::nullopt;
    say("It is strongly recommended that a manual refresh to be done at this time to ensure a duplicate WWN "
        "is not already created or the max number of vPorts have been created!");
    return kToSecondLevel;
}

bool has_virtual_fabrics() { return VTCXPreferenceGetKeyValue("node.hba.virtual.vf.enable"); }

int Virtual_Menu_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional(kTitle, kWithVirtualPorts, false, true); },
                           [](SDMDevice* port) {
                               return has_virtual_fabrics() ? BuildVirtualFabricMenu(*port)
                                                            : HBA_VPort_MENU_Display(*port);
                           });
}

}  // namespace menus
