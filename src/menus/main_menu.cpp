/*
 * Runs the interactive mode: parses the menu configuration, then builds and shows the main menu
 * until a row answers kQuit or the input ends. The rows come from a fixed table filtered by
 * MenuControlList, and each carries its page or its answer as the handler. That answer comes back
 * through MENU_TopLevelDisplay() to the loop, where every code but kQuit brings the main menu
 * again, built anew.
 */
#include "menus/main_menu.h"

#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/paths.h"
#include "menus/control.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/pages.h"
#include "menus/pages/pages.h"
#include "report/version.h"

namespace menus {
namespace {

int DISPLAY_HELP_MENU_Display(void (*show_usage)()) {
    // Puts an empty line before the display; shows() then adds the wait for Enter and the kStay
    // that brings the help menu back.
    auto behind_empty_line = [](std::function<void()> display) {
        return shows([=] {
            say("\n");
            display();
        });
    };
    const Menu menu = {"Help Menu",
                       {{"Contents", shows(show_usage)},
                        {"Exit Codes", behind_empty_line(DisplayAppExitCodes)},
                        {"About", behind_empty_line(DisplayVersion)},
                        return_row()},
                       Complaint::kWithLineEnd};
    return until_way_back([&] { return MENU_Display(menu); });
}

Menu main_menu(void (*show_usage)()) {
    const std::pair<MainRow, MenuItem> MainMenuFixedContents[] = {
        {kGeneralRow, {"General Information", SYS_GEN_INFO_MENU_Display}},
        {kInformationRow, {"HBA Information ", HBA_GEN_INFO_MENU_Display}},
        {kParametersRow, {"HBA Parameters", HBA_PARAMS_MENU_Display}},
        {kTargetListRow, {"Target/LUN List", HBA_LUN_LIST_MENU_Display}},
        {kLinkSpeedRow, {"adDMA Settings", HBA_ADDMA_MENU_Display}},
        {kBindingsRow, {"Target Persistent Bindings", SET_HBA_TARGET_PERSIST_MENU_Display}},
        {kSelectiveLunsRow, {"Selective LUNs", SELECTIVE_LUNS_MENU_Display}},
        {kBootDeviceRow, {"Boot Device", HBA_BOOT_DEVICE_MENU_Display}},
        {kDriverSettingsRow, {"Driver Settings", FEATURE_MENU_Display}},
        {kUtilitiesRow, {"Utilities", HBA_UTILITY_MENU_Display}},
        {kBeaconRow, {"Beacon", FlashBeacon_Menu_Display}},
        {kDiagnosticsRow, {"Diagnostics", DIAG_MENU_Display}},
        {kStatisticsRow, {"Statistics", STATISTICS_MENU_Display}},
        {kSwitchRow, {"Switch", SWITCH_MENU_Display}},
        {kVirtualRow, {"Virtual", Virtual_Menu_Display}},
        {kQosRow, {"QoS", HBA_QOS_MENU_Display}},
        {kFcoeRow, {"FCoE", FCoE_UtilityMenu_Display}},
        {kHelpRow, {"Help", [=] { return DISPLAY_HELP_MENU_Display(show_usage); }}},
        {kExitRow, {"Exit", gives(kQuit)}},
    };
    Menu menu = {"Main Menu", {}, Complaint::kWithLineEnd};
    // The order of the table is the order on the screen, and the numbers close up over disabled
    // rows: without General Information, HBA Information becomes row 1.
    for (const auto& [row, item] : MainMenuFixedContents)
        if (MenuControlList[row].enabled) menu.items.push_back(item);
    return menu;
}

}  // namespace

int MAIN_MENU_Display(void (*show_usage)()) { return MENU_TopLevelDisplay(main_menu(show_usage)); }

void run_menus(void (*show_usage)()) {
    VTCXLogMessage(kDebug, "InitMenus: Enter");
    VTCXLogMessage(kDebug, "InitMenus: Menu Config file=%s", GetMenuConfigFileName().c_str());
    MC_ParseConfigFile(GetMenuConfigFileName());
    VTCXLogMessage(kDebug, "InitMenus: exit 0");
    // EndOfInput may come from a page at any depth. Caught here, it unwinds all the pages in
    // between, and their pending edits go with them.
    try {
        while (MAIN_MENU_Display(show_usage) != kQuit) continue;
    } catch (const EndOfInput&) {
        say("\n");  // behind the prompt that got no answer
    }
}

}  // namespace menus
