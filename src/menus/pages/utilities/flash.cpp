// The flash of an adapter, updated and saved; and the firmware of one board's PHY.
#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/runtime/per_command.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "flash/update/dispatch.h"
#include "flash/update/methods.h"
#include "flash/update/save.h"
#include "flash/update/versions.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/generations.h"
#include "menus/pages/utilities/utilities.h"
#include "menus/pickers/adapters.h"
#include "port/nvram/san_boot.h"

namespace menus {
namespace {

constexpr char kUpdateTitle[] = "Flash Update Menu";

PerCommand<bool> leaves_out_reset;  // once chosen, for the whole visit of the page

constexpr char kAllAdaptersWarning[] =
    "Warning:\n\n"
    "\tThe Flash save/update operation requires that all the HBAs\n"
    "\thave no outstanding input and output operations. Please make sure\n"
    "\tthere are no active I/Os before starting the operation.\n"
    "\tAlso after the update operation, the HBAs will be reset. This may\n"
    "\tadversely affect your SAN.\n\n"
    "\tPlease note that only HBAs that are compatible with the image\n"
    "\tfile specified will be updated.\n\n"
    "\tDo you want to proceed with the operation?";
constexpr char kOneAdapterWarning[] =
    "Warning:\n\n"
    "\tThe Flash save/update operation requires that\n"
    "\tthe HBA has no outstanding input and output operations.\n"
    "\tPlease make sure there is no active I/O before starting the operation.\n"
    "\tAlso after the update operation, the HBA will be reset. This may\n"
    "\tadversely affect your SAN.\n\n"
    "\tDo you want to proceed with the operation?";

std::string request_refusal(int status, const std::string& file) {
    const std::string unfit = "The file " + file + " is not an acceptable Flash ";
    if (status == kFileOpenFailed) return "Cannot open file " + file + "!\n";
    if (status == kFileCorrupted) return "File " + file + " is corrupted!\n";
    if (status == kFirmwareFileRefused) return unfit + "FW file for this HBA port, wrong size!\n";
    if (status == kBootFileRefused) return unfit + "Boot Code file for this HBA port, wrong size!\n";
    return "Incorrect Flash file (Region update not available)!\n";
}

std::optional<std::string> ask_file_or_abort() {
    const auto file = ask_file_name(kLongestFileName);
    if (!file) say(kAbortedByUser);
    return file;
}

int HBA_UPDATE_BIOS_FCODE_SelectAllHbas() {
    if (Detect2GbHBA() && !confirmed(kAllAdaptersWarning)) return kToPreviousMenu;
    if (const auto file = ask_file_name(kLongestFileName)) {
        UpdateOptions options;
        const int status = addUserOptionROMRequest(options, "all", *file);
        status ? say("Error: " + request_refusal(status, *file))
               : void(updateOptionROMAllHBAs(*file, options));
        wait_for_enter();
    }
    return kToPreviousMenu;
}

// False when the user does not want this file.
bool ask_about_image(SDMDevice& port, const std::string& file, UpdateOptions& options) {
    MultibootVersions versions{};
    const int differ = GetFlashImageVersionPreUpdateInfo(port, file, versions);
    if (differ < 0) {
        say_and_wait("Unable to validate signature to match with current adapter!\n");
        return false;
    }
    auto text = [](int major, int minor, int third) {
        return base::format("%02d%02d%02d", major, minor, third);
    };
    const std::string present =
        text(versions.ExistingMultibootVersionMajor, versions.ExistingMultibootVersionMinor,
             versions.ExistingMultibootVersionSubMinor);
    const std::string coming = text(versions.NewMultibootVersionMajor, versions.NewMultibootVersionMinor,
                                    versions.NewMultibootVersionSubMinor);
    if (!confirmed(versions_question("the flash image", present, coming, differ == 0))) return false;

    if (IsConfigureToBootFromSAN(port)) return true;  // and so is not reset
    const auto answer = ask_once(
        "\n\tFlash Update: Confirm adapter reset\n\n\tActivate new firmware after upgrade is complete?\n\n"
        "    1: Yes\n    2: No\n\n\t\tEnter Selection: ");
    options.activate = answer == kYes;
    if (answer == kYes || answer == kNo) *leaves_out_reset = answer == kNo;
    return true;
}

int update_one(SDMDevice& port, const std::string& part, bool other_ports = false) {
    const auto file = ask_file_or_abort();
    if (!file || !readable_file(*file)) return kStay;
    UpdateOptions options;
    if (const int status = addUserOptionROMRequest(options, part, *file))
        return shows([&] { say(request_refusal(status, *file)); })();
    if (part == "all" && chip_of(port).menus.compares_versions && !ask_about_image(port, *file, options))
        return kStay;
    options.no_reset = *leaves_out_reset;
    return shows([&] {
        updateOptionROMSingleHBA(port, *file, options);
        if (other_ports) UpdateFlashtoAdapterOtherPorts(port, *file);
    })();
}

int BuildFlashUpdateMenu(SDMDevice& port) {
    Menu menu = {kUpdateTitle, {{"Update Entire Image", [&] { return update_one(port, "all"); }}}};
    if (VTCXPreferenceGetKeyValue("node.hba.utility.bootupdate.enable"))
        menu.items.push_back({"Update Boot Code Only", [&] { return update_one(port, "boot"); }});
    if (VTCXPreferenceGetKeyValue("node.hba.utility.fwupdate.enable"))
        menu.items.push_back({"Update FW Only", [&] { return update_one(port, "fw"); }});
    menu.items.push_back(return_row(kStay));
    return MENU_DisplayMenuWithHBA(&port, menu);
}

// Most 2 Gb boards have a BIOS for each port.
int update_early_chip(SDMDevice& adapter) {
    const PickedPort picked = MENU_DisplayAdapterPortSelection(
        adapter, kUpdateTitle,
        [](const SDMDevice& port) { return update_role(port) != UpdatePort::NotSupported; });
    if (!picked.item || GetConfirmation(kOneAdapterWarning) != kYes) return kStay;
    return update_one(*picked.item, "all", picked.code == kAllChosen);
}

int HBA_UPDATE_BIOS_FCODE_SelectHBAs(SDMDevice* port) {
    if (!port) return HBA_UPDATE_BIOS_FCODE_SelectAllHbas();
    return chip_of(*port).loop_era ? update_early_chip(*port) : BuildFlashUpdateMenu(*port);
}

int HBA_SAVE_BIOS_FCODE_SelectHBAs(SDMDevice* port) {
    if (FindWhichKXP2GType(*port) == 0) {
        say_not_supported(*port);
    } else if (Get4GbAnd8GbKXPType(*port) > 0 || GetConfirmation(kOneAdapterWarning) == kYes) {
        if (const auto file = ask_file_or_abort())
            shows([&] { SaveFlashToFile(*port, with_extension(*file, "bin")); })();
    }
    return kStay;
}

}  // namespace

int HBA_UPDATE_BIOS_FCODE_MENU_Display() {
    *leaves_out_reset = false;
    return for_each_adapter(kUpdateTitle, holds_board_flash, true, HBA_UPDATE_BIOS_FCODE_SelectHBAs);
}

int HBA_SAVE_BIOS_FCODE_MENU_Display() {
    return for_each_adapter(
        "Flash Save Menu", [](const SDMDevice& port) { return chip_of(port).menus.saves_flash; }, false,
        HBA_SAVE_BIOS_FCODE_SelectHBAs);
}

}  // namespace menus
