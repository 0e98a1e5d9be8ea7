#include "menus/pages/fcoe/converged.h"

#include "cna/bridging.h"
#include "cna/general_info.h"
#include "cna/monitor.h"
#include "cna/tlvs.h"
#include "menus/frame/headers.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fcoe/engine.h"
#include "menus/pages/monitors/settings.h"
#include "menus/pages/utilities/tables.h"
#include "menus/pages/utilities/utilities.h"

namespace menus {
namespace {

int BuildCnaStatisticDetailsMenu(SDMDevice& port) {
    constexpr const char* kConfirmed[] = {"Absolute", "Rate Per Seconds", "Baseline"};
    const Chosen chosen =
        choose_value("DCE Statistics Details Menu",
                     {{"Absolute", kAbsolute}, {"Rate (Per Second)", kRate}, {"Baseline", kBaseline}},
                     kDceSettings.get("DT"), port_header(&port));
    if (chosen.code != 0) return chosen.code;
    AddUserDataForCNAStatistics("DT", std::to_string(chosen.value));
    say(base::format("Details display has been set to %s\n", kConfirmed[chosen.value]));
    return kStay;
}

int CnaDiagnosticsMenu(SDMDevice& port) {
    const Menu menu = {
        "DCE Statistics Menu",
        {{"Display Settings", shows(PrintUserDataForCNAStatistics)},
         {"Auto Polling", [] { return AutoPollSettings(kDceSettings); }},
         {"Set Rate", [] { return SamplingRateSettings(kDceSettings); }},
         {"Set Details ", [&] { return until_way_back([&] { return BuildCnaStatisticDetailsMenu(port); }); }},
         {"Start", shows([&] { CreateThreadForCnaStatistics(port); })},
         return_row(kToSecondLevel)}};
    return until_second_level([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

int CNA_TLV_MENU_Display(SDMDevice& port) {
    const Menu menu = {"TLV Menu",
                       {{"Details", shows([&] { GetCnaDcbxParametersInfo(port, TlvForm::Decoded); })},
                        {"Raw", shows([&] { GetCnaDcbxParametersInfo(port, TlvForm::Raw); })},
                        return_row()}};
    return as_subpage([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

}  // namespace

int BuildFCoEUtilityMenu(SDMDevice& port) {
    Menu menu = {kFcoeUtilitiesTitle, {{"Information", shows([&] { DisplayCNAGeneralInfo(port); })}}};
    if (!isVirtualPortHBA(port))
        menu.items.insert(menu.items.end(),
                          {{"Data Center Bridging", shows([&] { DisplayNicMpiParameters(port); })},
                           {"DCE Statistics Menu", [&] { return CnaDiagnosticsMenu(port); }},
                           {"TLV", [&] { return CNA_TLV_MENU_Display(port); }}});
    menu.items.push_back(return_row());
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

}  // namespace menus
