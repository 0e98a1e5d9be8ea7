#include "hbacli/menus.h"

#include <utility>

#include "cli/pages.h"
#include "cna/bridging.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "fc/info/vpd.h"
#include "fc/monitor/link_status.h"
#include "fc/monitor/statistics.h"
#include "fc/nvram/phy/firmware.h"
#include "fc/nvram/phy/hex_file.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/main_menu.h"
#include "menus/pages/fcoe/engine.h"
#include "menus/pages/pages.h"
#include "menus/pages/parameters/editors.h"
#include "menus/pages/utilities/tables.h"
#include "menus/pages/utilities/utilities.h"

using namespace menus;

int DKMO_DisplayMainMenu(int) {
    return exported_page([] { return MAIN_MENU_Display(DisplayUsage); });
}

int DKMO_SetHBAsParameters(int) { return 0; }
int DKMO_UpdateHBABios_Fcode(int) { return 0; }
int DKMO_SetHBAsPersistentBinding(int) { return 0; }
int DKMO_UpdateHBAsNVRAM(int) { return 0; }
int DKMO_UpdateHBAsDriver(int) { return 0; }

// Information, parameters and targets.

namespace {
int show_vpd(SDMDevice* port) {
    return port ? shows([=] { GetHBAVPDData(*port); })() : GetAllHBAsVPDData();
}

UserParameters& edits_of_the_host() {
    static UserParameters pending(hba_parameters());
    return pending;
}
}  // namespace

int HBA_VPD_MENU_Display() {
    return exported_page(
        [] { return for_each_picked([] { return MENU_Display_Select_HBA_Or_ALL("VPD Menu"); }, show_vpd); });
}

int SET_HBA_PARAMS_MENU_Display() {
    return exported_page([] {
        return until_way_back([]() -> int {
            const PickedPort picked = MENU_Display_Select_PhysicalHBA_Or_ALL("HBA Parameters Menu", false);
            if (!picked.item) return picked.code;
            const int code = ConfigHBAParameters(*picked.item);
            return code == kToPreviousMenu && isAdapterSupported(picked.item) ? kStay : code;
        });
    });
}

int DescendingLoopIDSearchMenu(SDMDevice* port) {
    return exported_page([&]() -> int {
        if (!port) return kToSecondLevel;
        ParameterEdits edits{*port, {}, edits_of_the_host()};
        if (GetHBAParamsInfo(*port, edits.record) != kSuccess) return kToMainMenu;
        const int code = edit_loop_search(edits);
        edits_of_the_host() = edits.pending;
        return code;
    });
}

int CommitChangesMenu(SDMDevice* port) {
    return exported_page([&]() -> int {
        const UserParameters pending = std::exchange(edits_of_the_host(), UserParameters(hba_parameters()));
        return port ? commit_and_leave(*port, pending) : kToPreviousMenu;
    });
}

int DKMO_DisplayHBATargetInfo(int) { return exported_page(targets_without_luns_menu); }
int HBA_SETTINGS_MENU_Display() { return 0; }

// Resets of the counters.

namespace {
using Reset = int (*)(SDMDevice& port);

int reset_chosen(Reset reset) {
    const auto [code, ports] = MENU_Display_Select_MULTIPLE_HBAs_By_NUM_WWPN();
    for (SDMDevice* port : ports) shows([&] { reset(*port); })();
    return code == kToMainMenu ? kToMainMenu : kStay;
}

int reset_all(Reset reset) {
    for (const auto& port : GetMyDeviceList())
        if (reset(*port))
            say(base::format("Unable to reset statistics data on HBA %u!\n", port->DeviceNumber));
    GetMyDeviceList().empty() ? say("No compatible HBA found in current host!\n") : wait_for_enter();
    return kToPreviousMenu;
}

int reset_page(const char* title, Reset reset) {
    return exported_page([&] {
        const Menu menu = {title,
                           {{"Select an HBA Port", [=] { return reset_chosen(reset); }},
                            {"Select All HBA Ports", [=] { return reset_all(reset); }},
                            return_row()},
                           Complaint::kWithLineEnd};
        return until_way_back([&] { return MENU_Display(menu); });
    });
}
}  // namespace

int HBA_RESET_STATISTICS_MENU_Display() {
    return reset_page("HBA Reset Statistics Menu", StartResetHBAStatistics);
}
int Reset_Link_Status_Menu_Display() {
    return reset_page("HBA Reset Link Status Menu", StartResetLinkStatus);
}

// Utilities.

namespace {
constexpr char kEdcWarning[] =
    "Warning:\n\n"
    "\tPlease update the EDC FW with extreme care.\n"
    "\tIncorrectly updating the EDC FW may render the HBA inoperable.\n\n"
    "\tDo you want to proceed with the operation?";

int HBAEDCFirmwareUpdateMenu(SDMDevice* port) {
    const auto file = confirmed(kEdcWarning) ? ask_file_name(kLongestFileName) : std::nullopt;
    if (!file) return kStay;
    if (!port)
        say_and_wait("This feature is currently not available!\n");
    else if (!readable_file(*file))
        return kStay;
    else if (checkVitessEdcHexFile(*file) == kEdcFileUnsupported)
        say_and_wait("Incorrect file, please use non-BAV edc firmware file!\n");
    else
        shows([&] { UpdateAdapterEDCChipset(*port, kFirstPhyAddress, *file); })();
    return kStay;
}
}  // namespace

int HBA_UPDATE_EDC_FW_MENU_Display() {
    return exported_page([] {
        return for_each_adapter(
            "EDC Firmware Update Menu",
            [](const SDMDevice& port) { return isVitesseEDCUpdateSupported(port) != 0; }, true,
            HBAEDCFirmwareUpdateMenu);
    });
}

int MenuSetSolarisExtendedLogging() {
    return exported_page([] {
        std::optional<std::string> path;
        while (!path)
            path = ask_text(
                "Device path should be of the form: /devices/<pci path info>:devctl\nCVX ioctl path: ",
                kLongestFileName);
        auto refusal = [](i64 mode) {
            return mode == 0 || mode == 1 ? std::nullopt
                                          : std::optional("Invalid input (" + std::to_string(mode) + ")!");
        };
        const i64 mode = ask_number({"Extended Logging Mode [0-1] [1]: ", 1, 2, refusal});
        VTCXLogMessage(kDebug, "MenuSetSolarisExtendedLogging: path=%s mode=%d", path->c_str(),
                       static_cast<int>(mode));
        wait_for_enter();
        return 0;
    });
}

int HBA_BIOS_FCODE_UTILITY_MENU_Display() { return 0; }
int HBA_UTILITY_UpdateDriver() { return kToSecondLevel; }

// Converged adapters and bridge engines.

namespace {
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
    if (question && GetConfirmation(*question) == kYes) {
        table.update(port, file);
        wait_for_enter();
    }
    return 0;
}
}  // namespace

int FCoEDataCenterBridgingConfigMenu(SDMDevice* port) {
    return exported_page([&]() -> int {
        if (!port) return kToSecondLevel;
        const int status = DisplayNicMpiParameters(*port);
        wait_for_enter();
        return status;
    });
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
        if (std::exchange(bFoundFcoEDevice, false)) menu.items.push_back({"FCoE", gives(1)});
        if (std::exchange(bHasVestraDevice, false)) menu.items.push_back({"FCoE (Jesmont)", gives(2)});
        menu.items.push_back(return_row(kStay));
        return MENU_Display(menu);
    });
}

int Vestra_Utility_Menu_Display() {
    return exported_page([]() -> int {
        const PickedPort picked = MENU_Display_HBA_Optional(kFcoeUtilitiesTitle, kEnginesOnly, false, true);
        return (picked.item ? engine_utilities(*picked.item) : picked.code) == kToMainMenu ? kToMainMenu
                                                                                           : kToSecondLevel;
    });
}

int VestraParamsActionMenu(SDMDevice* port, int engine_port) {
    return exported_page([&] { return port ? VestraParamsActionMenu(*port, engine_port) : kToPreviousMenu; });
}

int VestraPortSelectionMenu(int* engine_port) {
    return exported_page([&]() -> int {
        if (!engine_port) return kStay;
        const Chosen chosen = choose_value(kEnginePortTitle, {{"Port 0", 0}, {"Port 1", 1}}, *engine_port);
        if (chosen.code == 0) *engine_port = chosen.value;
        return chosen.code == kToMainMenu ? kToMainMenu : kStay;
    });
}
