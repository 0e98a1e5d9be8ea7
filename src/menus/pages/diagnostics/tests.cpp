// Diagnostics: a port's loopback and buffer tests, and its transceiver.
#include "core/board/board.h"
#include "core/model/driver_kind.h"
#include "core/model/version_gates.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "fc/diag/exclusions.h"
#include "fc/diag/loopback.h"
#include "fc/diag/request.h"
#include "fc/diag/target_tests.h"
#include "fc/nvram/transceiver/display.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/diagnostics/settings.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Diagnostics Menu";

LoopbackType first_loopback_type(const SDMDevice* port) {
    switch (port ? chip_of(*port).menus.first_loopback : FirstLoopback::External) {
        case FirstLoopback::External:
            return kExternal;
        case FirstLoopback::TenBit:
            return kInternal10Bit;
        case FirstLoopback::EchoOrExternal:
            return is_point_to_point_now(*port) ? kExternalEcho : kExternal;
        default:
            return kInternal;
    }
}

int RestoreVariablesToDefault(const SDMDevice* port) {
    InitializeUserDiagnosticsTable(first_loopback_type(port));
    PrintUserDiagnosticsData();
    say("\nRestoring default settings ..., done.\n");
    return kStay;
}

void DisplayCurrentVariables(const DiagTest& test) {
    PrintUserDiagnosticsData();
    PrintDiagnosticsDataParams(test.port, CopyUserDiagnosticsDataToDiagTable(test.port, test.mode),
                               test.mode);
}

// Some may have been left out at another port.
bool leaves_out_all(const TargetList& targets) {
    return std::ranges::all_of(
        targets, [](const auto& target) { return FindDeviceInDisableDiagList(target->port()); });
}

int RunDiagTest(const DiagTest& test) {
    if (test.is_loopback())
        CreateLoopbackThreadTest(test.port);
    else if (test.port.Targets->empty())
        say_and_wait("Diagnostics R/W buffer test aborted. No device found on selected HBA!\n");
    else if (leaves_out_all(*test.port.Targets))
        say_and_wait("Read/Write buffer test aborted (Devices not found)!\n");
    else
        CreateReadWriteBufferThreadTest(test.port);
    return kStay;
}

int StartDiagnosticsMenuTest(const DiagTest& test) {
    auto decline = [] {
        constexpr int kRowOfNo = 2;
        VTCXLogMessage(kDebug, "StartDiagnosticsMenuTest:: abort and return to previous menu %d!\n",
                       kRowOfNo);
        return kStay;
    };
    return MENU_Display(
        {"Warning: The Diagnostic Loopback and Read/Write Buffer Tests require\n"
         "\tthat the HBA has no outstanding input and output operations.\n"
         "\tPlease make sure there is no active I/O before starting the test(s).\n\n"
         "\tDo you want to proceed with the test(s) ?",
         {{"Yes", [&] { return RunDiagTest(test); }}, {"No", decline}}});
}

int SelectVariables(const DiagTest& test) {
    InitializeUserDiagnosticsTable(first_loopback_type(&test.port));
    const Menu menu = {test.is_loopback() ? "Loopback Test Menu" : "Read/Write Buffer Test Menu",
                       {{"Display Test Parameters", shows([&] { DisplayCurrentVariables(test); })},
                        {"Reset Test Parameters", [&] { return RestoreVariablesToDefault(&test.port); }},
                        {"Configure Test Parameters", [&] { return CustomizeVariables(test); }},
                        {"Start Diagnostics Test", [&] { return StartDiagnosticsMenuTest(test); }},
                        return_row()}};
    const int code = until_way_back([&] { return MENU_DisplayMenuWithHBA(&test.port, menu); });
    VTCXLogMessage(kDebug, "SelectVariables::Return with return value %d\n", code);
    return code;
}

int LoopBackTest(SDMDevice& port) {
    const std::string driver = base::field_text(port.DeviceNodeProperty.DriverVersion);
    if (DetectLinuxIOCTLModuleDriver()
            ? isLinuxIOCTLModuleOnlyDriverVersion(driver)
            : !DetectLinuxSysFSDriver() || isImprovedInboxPhase2DriverVersion(driver))
        return SelectVariables({port, DiagTestMode::Loopback});
    say_and_wait("Diagnostic loopback test is currently disabled (Driver unsupported).\n");
    return kToSecondLevel;
}

int HBA_DMI_MENU_Display(SDMDevice& port) {
    const Menu menu = {"Transceiver Details Menu",
                       {{"General", shows([&] { DisplayDMIGenHBA(port, false); })},
                        {"Details", shows([&] { DisplayDMIDetailsHBA(port, false); })},
                        return_row()}};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

bool shows_transceiver(const SDMDevice& port) {
    constexpr int kBoardWithout = 5;
    const TransceiverPage page = chip_of(port).menus.transceiver;
    if (page == TransceiverPage::Offered) return true;
    if (isCurrDriverType(&port, "ioctl")) return false;
    return (page == TransceiverPage::SomeBoards && isOXA8GMezzHBA(port) <= 0) ||
           (page == TransceiverPage::MostBoards && isOXA8GMezzHBA(port) != kBoardWithout);
}

// The targets that the buffer test leaves out, until the user leaves the page.
struct Exclusions {
    ~Exclusions() { DeleteAllDeviceFromDisableDiagList(); }
};

int MENU_Build_DiagnosticsMenu(SDMDevice* port) {
    Menu menu = {kTitle, {}};
    const Offered loopback = chip_of(*port).menus.loopback;
    if (loopback == Offered::Yes ||
        (loopback == Offered::ByPreference && VTCXPreferenceGetKeyValue(kConvergedLoopbackKey)))
        menu.items.push_back({"Loopback Test", [=] { return LoopBackTest(*port); }});
    menu.items.push_back({"Read/Write Buffer Test", [=] {
                              return SelectVariables({*port, DiagTestMode::ReadWriteBuffer});
                          }});
    if (shows_transceiver(*port))
        menu.items.push_back({"Transceiver Details", [=] { return HBA_DMI_MENU_Display(*port); }});
    menu.items.push_back(return_row(kToSecondLevel));
    return until_second_level([&] { return MENU_DisplayMenuWithHBA(port, menu); });
}

PickedPort pick() {
    const PickedPort picked = MENU_Display_HBA_Optional(kTitle, kNoEngines, false, false);
    if (picked.code == kToMainMenu) RestoreVariablesToDefault(nullptr);
    return picked;
}

}  // namespace

int DIAG_MENU_Display() {
    VTCXLogMessage(kDebug, "DIAG_MENU_Display: <entry>\n");
    const Exclusions exclusions;
    const int code = for_each_picked(pick, MENU_Build_DiagnosticsMenu);
    VTCXLogMessage(kDebug, "DIAG_MENU_Display: <exit>\n");
    return code;
}

}  // namespace menus
