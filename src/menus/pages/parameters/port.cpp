// HBA Parameters: a port's settings shown, changed, and set back.
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "core/runtime/writing.h"
#include "fc/nvram/images/defaults.h"
#include "fc/nvram/parameters/display.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fcoe/engine.h"
#include "menus/pages/pages.h"
#include "menus/pages/parameters/editors.h"
#include "menus/pages/parameters/warnings.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

constexpr char kTitle[] = "HBA Parameters Menu";

// The edits go into the settings as they are now: the page may have been open for long.
void commit(SDMDevice& port, const UserParameters& pending) {
    auto tell = [&](const char* pattern) { say(about(port, pattern)); };
    constexpr char kFailed[] = "Unable to modify HBA Parameters settings on selected HBA (Instance %d)!\n";
    const WritingAdapter writing;
    HBAParameters record;
    if (GetHBAParamsInfo(port, record) != kSuccess) return tell(kFailed);
    if (!IsConfigChanged(port, pending, record)) return say(kNoChanges);
    const Told taken = UpdateUserNVRAMConfig(port, pending, record);
    if (!taken.text.empty()) say(taken.text + "\n");
    if (taken.status() != kSuccess) return;
    if (UpdateHBAParameters(port, record, RetrieveValueFromUserNVRAMConfig(pending, "LT").has_value()) !=
        SDM_OK)
        return tell(kFailed);
    if (const u32 status = PostVerifyHBAParameter(port))
        VTCXLogMessage(kDebug, "CommitChangesMenu: PostVerifyHBAParameter returned 0x%x", status);
    tell(IsNoRebootRequired()
             ? "HBA Parameters Update Complete. Changes have been saved to HBA instance %d.\n"
             : "HBA Parameters Update Complete. Changes have been saved to HBA instance %d and a reboot is "
               "required.\n");
}

int ConfigParamsMenu(ParameterEdits& edits) {
    Menu menu = {"Configure Parameters Menu", {}};
    for (const ParameterEditor& editor : parameter_editors())
        if (editor.offered[chip_of(edits.port).nvram.menu])
            menu.items.push_back({editor.label, [&] { return editor.open(edits); }});
    menu.items.push_back({"Commit Changes", [&] { return commit_and_leave(edits.port, edits.pending); }});
    menu.items.push_back({"Abort Changes", gives(kToPreviousMenu)});
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&edits.port, menu); });
}

int restore_defaults(SDMDevice& port) {
    if (GetConfirmation(kOneAdapterWarning) != kYes) return kStay;
    return shows([&] { RestoreDefaultNVRAM(port); })();
}

int MENU_HBA_Parameters(SDMDevice& port) {
    Menu menu = {kTitle, {{"Display HBA Parameters", shows([&] { DisplayHBAParamsInfoByDevWWPN(port); })}}};
    if (isAdapterSupported(&port)) {
        menu.items.push_back({"Configure HBA Parameters", [&] { return ConfigHBAParameters(port); }});
        if (chip_of(port).nvram.restores_in_menu)
            menu.items.push_back({"Restore Defaults", [&] { return restore_defaults(port); }});
    }
    menu.items.push_back(return_row(kToSecondLevel));
    return until_second_level([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

int Display_NVRAM_Settings_HBA_or_All(SDMDevice* port) {
    if (!port) return DisplayAllHBAParamsInfo();
    return isFCOeHBA(*port) ? MENU_Vestra_Parameters(*port) : MENU_HBA_Parameters(*port);
}

}  // namespace

int commit_and_leave(SDMDevice& port, const UserParameters& pending) {
    commit(port, pending);
    wait_for_enter();
    return kToPreviousMenu;
}

int ConfigHBAParameters(SDMDevice& port) {
    if (!isAdapterSupported(&port)) {
        say(kCurrentHbaUnsupported);
        return kToPreviousMenu;
    }
    ParameterEdits edits{port};
    return GetHBAParamsInfo(port, edits.record) == kSuccess ? ConfigParamsMenu(edits) : kToMainMenu;
}

int HBA_PARAMS_MENU_Display() {
    return for_each_picked([] { return MENU_Display_Select_PhysicalHBA_Or_ALL(kTitle, true); },
                           Display_NVRAM_Settings_HBA_or_All);
}

}  // namespace menus
