// The bridge engine's utilities: firmware, counters, logs, and what the preferences add for those who debug
// it.
#include "base/text.h"
#include "core/model/ports.h"
#include "core/runtime/prefs.h"
#include "fc/bridge/firmware.h"
#include "fc/bridge/logs.h"
#include "fc/bridge/panic.h"
#include "fc/bridge/statistics.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fcoe/engine.h"

namespace menus {
namespace {

constexpr char kWarning[] =
    "Warning:\n\n"
    "\tThe FCoE Engine FW Update/Reset operations requires\n"
    "\tthat the HBA port has no outstanding I/O operations. All active and\n"
    "\tpending I/Os on the updated HBA port will fail.\n\n"
    "\tPlease make sure there is no active I/O before starting the operation.\n\n"
    "\tAlso after the update operation the HBA port will be reset.\n"
    "\tThis may adversely affect your SAN.\n\n"
    "\tDo you want to proceed with the operation?";

struct Row {
    const char* label;
    int (*open)(SDMDevice& port);
    const char* preference = nullptr;  // without which the row is not shown
};

int show_once(SDMDevice& port, const char* title, std::span<const Row> rows) {
    Menu menu = {title, {}};
    for (const Row& row : rows)
        if (!row.preference || VTCXPreferenceGetKeyValue(row.preference))
            menu.items.push_back({row.label, [&] { return row.open(port); }});
    menu.items.push_back(return_row());
    return MENU_DisplayMenuWithHBA(&port, menu);
}

template <int (*kOperation)(SDMDevice& port)>
int run_and_wait(SDMDevice& port) {
    return shows([&] { kOperation(port); })();
}

int VestraFirmwareUpdateMenu(SDMDevice& port) {
    if (!isAdapterSupported(&port)) {
        say_not_supported(port);
    } else if (const auto file = confirmed(kWarning) ? ask_file_name(512) : std::nullopt) {
        VestraFirmwareUpdate(port, *file);
        wait_for_enter();
    }
    return 0;
}

int VestraResetChipMenu(SDMDevice& port) {
    return confirmed(kWarning) ? run_and_wait<ResetVestraChip>(port) : 0;
}

// The counters of both ports of the engine, and of their logical interfaces where these have any.
int counters_menu(SDMDevice& port, const char* title, bool with_lif,
                  int (*show)(SDMDevice& port, bool lif, int number)) {
    Menu menu = {title, {}};
    for (const bool lif : {false, true})
        for (const int number : {0, 1})
            if (!lif || with_lif)
                menu.items.push_back({base::format("%s Statistics (Port %d)", lif ? "LIF" : "Port", number),
                                      shows([=, &port] { show(port, lif, number); })});
    menu.items.push_back(return_row());
    return main_menu_or_stay(until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); }));
}

int ethernet_counters(SDMDevice& port) {
    return counters_menu(port, "Ethernet Stats Menu", true, GetVestraStatisticsEthernet);
}
int fc_counters(SDMDevice& port) { return counters_menu(port, "FC Stats Menu", true, GetVestraStatisticsFC); }
int interface_counters(SDMDevice& port) {
    return counters_menu(
        port, "Network Interface Stats Menu", false,
        [](SDMDevice& engine, bool, int number) { return GetVestraStatisticsNSL(engine, number); });
}

int VestraMonitoringMenu(SDMDevice& port) {
    static constexpr Row kRows[] = {
        {"ASIC Stats", run_and_wait<GetVestraStatisticsASIC>, "node.vestra.mon.asic.enable"},
        {"CPU Stats", run_and_wait<GetVestraStatisticsCPU>, "node.vestra.mon.cpu.enable"},
        {"Ethernet Stats", ethernet_counters, "node.vestra.mon.ethernet.enable"},
        {"FC Stats", fc_counters, "node.vestra.mon.fc.enable"},
        {"Network Interface Stats", interface_counters, "node.vestra.mon.nsl.enable"},
    };
    return as_subpage([&] { return show_once(port, "Stats Menu", kRows); });
}

int VestraLogsMenu(SDMDevice& port) {
    VestraLogTable logs;
    if (GetVestraLogEntryLayout(port, logs)) return kToSecondLevel;
    Menu menu = {"Logs Menu", {}};
    for (const EnabledLogEntry& log : BuildEnableLogsList())
        menu.items.push_back(
            {log.name, shows([&, id = log.id] { PrintVestraLogDataPerLogID(port, logs, id); })});
    menu.items.push_back(return_row());
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

}  // namespace

int BuildVestraUtilityMenu(SDMDevice& port) {
    static constexpr Row kRows[] = {
        {"Update Firmware", VestraFirmwareUpdateMenu},
        {"Stats", VestraMonitoringMenu},
        {"Logs", VestraLogsMenu},
        {"Reset FCoE Engine", VestraResetChipMenu, "node.vestra.reset.fcoe.enable"},
        {"Diagnostics", VestraDiagnosticsMenu, "node.vestra.diag.memory.enable"},
        {"Panic Log", run_and_wait<GetVestraPanicLog>, "node.vestra.logs.panic.enable"},
    };
    return until_way_back([&] { return show_once(port, kFcoeUtilitiesTitle, kRows); });
}

}  // namespace menus
