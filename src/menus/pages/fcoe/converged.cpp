#include "menus/pages/fcoe/converged.h"

#include "cna/bridging.h"
#include "cna/general_info.h"
#include "cna/monitor.h"
#include "cna/tlvs.h"
#include "core/runtime/command.h"
#include "hbacli/menus.h"
#include "menus/engine/headers.h"
#include "menus/engine/prompts.h"
#include "menus/pages/fcoe/engine.h"
#include "menus/pages/monitors/settings.h"
#include "menus/pages/utilities/tables.h"
#include "menus/pages/utilities/utilities.h"

namespace menus {
namespace {

int waited(int status) {
    wait_for_enter();
    return status;
}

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
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

// The page of the utilities in older words.
int update_mpi_table(const SDMDevice& port) {
    kMpiTable.show_version(port);
    if (GetConfirmation(kPreloadTable.warning) != kYes) {
        say(about(port, "Configuration aborted by user. Changes will not be saved to HBA %u\n"));
        return kToPreviousMenu;
    }
    const auto name = ask_file_name(kLongestFileName);
    if (!name) return kNotAvailable;

    const DataFile file(*name);
    constexpr Message kRefusals[] = {kNoMpiFile, kNoMpiVersion, kWrongSignature};
    TablePages table = kMpiTable;
    table.refusals = kRefusals;
    const auto question = checked_file_question(table, port, file);
    if (question && GetConfirmation(*question) == kYes) waited(table.update(port, file));
    return 0;
}

}  // namespace

int BuildFCoEUtilityMenu(SDMDevice& port) {
    Menu menu = {kFcoeUtilitiesTitle, {{"Information", [&] { return waited(DisplayCNAGeneralInfo(port)); }}}};
    if (!isVirtualPortHBA(port))
        menu.items.insert(menu.items.end(),
                          {{"Data Center Bridging", [&] { return waited(DisplayNicMpiParameters(port)); }},
                           {"DCE Statistics Menu", [&] { return CnaDiagnosticsMenu(port); }},
                           {"TLV", [&] { return CNA_TLV_MENU_Display(port); }}});
    menu.items.push_back(return_row(kStay));
    return MENU_DisplayMenuWithHBA(&port, menu);
}

}  // namespace menus

using namespace menus;

int FCoEDataCenterBridgingConfigMenu(SDMDevice* port) {
    return exported_page([&] { return port ? waited(DisplayNicMpiParameters(*port)) : kToSecondLevel; });
}

int FCoEMpiConfigUpdateMenu(SDMDevice* port) {
    return exported_page([&] {
        return port ? update_mpi_table(*port) : update_table(kMpiTable, nullptr).value_or(kToPreviousMenu);
    });
}

int FCoEMpiConfigTableSaveMenu(SDMDevice* port) {
    return exported_page([&]() -> int {
        if (!port) return kToSecondLevel;
        return save_table(kMpiTable, *port) ? 0 : kToPreviousMenu;
    });
}

int BuildFCoEMainMenu() {
    return exported_page([] {
        Menu menu = {kFcoeUtilitiesTitle, {}};
        if (std::exchange(command.bFoundFcoEDevice, false)) menu.items.push_back({"FCoE", gives(1)});
        if (std::exchange(command.bHasVestraDevice, false))
            menu.items.push_back({"FCoE (Jesmont)", gives(2)});
        menu.items.push_back(return_row(kStay));
        return MENU_Display(menu);
    });
}
