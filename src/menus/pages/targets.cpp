// Target/LUN List: what the ports have found, and the persistent names of a LUN.
#include "menus/pickers/targets.h"

#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/ports.h"
#include "core/model/version_gates.h"
#include "fc/info/lun_section.h"
#include "fc/info/luns.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/lun_names.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"
#include "port/info/port_text.h"
#include "port/targets/target_display.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Target List Menu";

// The picker again and again, and the page of what is picked, for as long as that answers true.
template <typename Pick, typename Show>
int browse(Pick pick, Show show) {
    for (;;) {
        const auto picked = pick();
        if (picked.code == kToMainMenu) return kToMainMenu;
        if (picked.code == kNoTargets || picked.code == kNoLuns) say_and_wait(kNoFabricDevices);
        if (picked.code != 0 && picked.code != kAllChosen) return kStay;
        const bool again = show(picked.item);
        wait_for_enter();
        if (!again) return kStay;
    }
}

int browse_all_targets() {
    return browse([] { return MENU_Display_Select_Targets_From_ALL_HBAS(kTitle); },
                  [](const TargetPlace& place) {
                      PrintSingleTargetInformation(*place.port, *place.target, TargetForm::Full);
                      return true;
                  });
}

std::size_t count_luns() {
    std::size_t count = 0;
    for (const auto& port : GetMyDeviceList())
        for (const auto& target : *port->Targets) count += isFCOeHBA(*port) ? 0 : target->LunList.size();
    return count;
}

int browse_all_luns() {
    return browse(MENU_Display_Select_Luns_From_ALL_HBAS, [](const TargetPlace& place) {
        DisplaySingleHBASingleTargetSingleLunsByDevNumAndTargetPortID(
            place.port->DeviceNumber, place.target->port_id(), place.lun->LunID);
        return count_luns() > 1;
    });
}

// These two pause by themselves.
int list_all_targets() {
    DisplayAllHBATargetInfo(TargetForm::Full);
    return kStay;
}
int list_all_luns() { return DisplayALLHBAsAllTargetsAllLuns(); }

int HBA_LUN_LIST_Display_SelectAllHBAs() {
    const Menu menu = {kTitle,
                       {{"Individual Target", browse_all_targets},
                        {"Individual LUN", browse_all_luns},
                        {"All Target(s)", list_all_targets},
                        {"All LUN(s)", list_all_luns},
                        return_row()}};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(nullptr, menu); });
}

int lun_menu(const TargetPlace& place) {
    const Menu menu = {
        "LUN List Menu",
        {{"Information", shows([&] { DisplayLunList(*place.lun); })},
         {"Persistent Names", [&] { return lun_names_page(*place.port, *place.target, *place.lun); }},
         return_row(kToSecondLevel)}};
    return until_second_level([&] { return MENU_DisplayMenuWithHBA(place.port, menu); });
}

int HBA_LUN_LIST_Display_SelectedSingleHBAsLuns(SDMDevice& port) {
    const bool with_names =
        !DetectLinuxIOCTLModuleDriver() && !DetectLinuxVmWareDriver() && !isLinux24Kernel();
    for (SDMTarget* target = nullptr;;) {
        const auto [code, place] = MENU_Display_Luns_Via_Targets_in_HBA(port, target);
        target = place.target;
        if (is_way_back(code)) return code;
        if (code == kNoTargets) return shows([] { say(kNoFabricDevices); })();
        if (code == kNoLuns) say_and_wait("Selected device is offline or unconfigured!\n");
        if (code == kAllChosen)
            shows([&] { DisplayHBATargetInfoByDevWWPN(port.port(), TargetForm::Full); })();
        if (code == kAllLuns) shows([&] { DisplayTargetLunList(*target); })();
        if (code != 0) continue;
        if (!with_names) return shows([lun = place.lun] { DisplayLunList(*lun); })();
        if (lun_menu({&port, target, place.lun}) == kToMainMenu) return kToMainMenu;
    }
}

// The older pages, which know no LUNs.
int browse_targets(SDMDevice& port) {
    return browse([&] { return MENU_Display_Select_Targets_For_HBA(port, kTitle); },
                  [&](const SDMTarget* target) {
                      if (target) PrintHBAHeader(port);
                      target ? PrintSingleTargetInformation(port, *target, TargetForm::Full)
                             : PrintTargetInformation(port, TargetForm::Full);
                      return true;
                  });
}

int targets_page(SDMDevice* port) {
    const Menu menu = {
        kTitle,
        {{"Individual Target", [=] { return port ? browse_targets(*port) : browse_all_targets(); }},
         {"All Target(s)",
          port ? shows([=] { PrintTargetInformation(*port, TargetForm::Full); }) : list_all_targets},
         return_row()}};
    return until_way_back([&] { return MENU_Display(menu); });
}

}  // namespace

int HBA_LUN_LIST_MENU_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional(kTitle, kNoEngines, true, false); },
                           [](SDMDevice* port) {
                               return port ? HBA_LUN_LIST_Display_SelectedSingleHBAsLuns(*port)
                                           : HBA_LUN_LIST_Display_SelectAllHBAs();
                           });
}

int targets_without_luns_menu() {
    return for_each_picked([] { return MENU_Display_Select_Top_Level_HBA_Or_ALL(kTitle); }, targets_page);
}

}  // namespace menus
