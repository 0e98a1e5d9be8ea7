// Statistics: three monitors, each with its settings; and the resets of their counters.
#include "fc/monitor/statistics.h"

#include "core/model/driver_kind.h"
#include "core/model/ports.h"
#include "core/model/version_gates.h"
#include "core/runtime/prefs.h"
#include "fc/monitor/link_status.h"
#include "fc/monitor/temperature.h"
#include "menus/frame/prompts.h"
#include "menus/pages/monitors/settings.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

struct MonitorPages {
    const char *title, *start_row, *settings_title, *poll_title, *picker_title;
    const MonitorSettings& settings;
    void (*restore_defaults)();
    PortMode ports;
    int (*run)(SDMDevice& port);

    bool is_temperature() const { return &settings == &kTemperatureSettings; }
};

void ResetDefaultLinkStatSettings() {
    for (const auto& [alias, value] : {std::pair{"AP", "10"}, {"SR", "5"}, {"LF", "N/A"}})
        AddUserDataForLinkStatus(alias, value);
}

// clang-format off
const MonitorPages kStatistics = {
    "HBA Statistics Menu", "Show HBA Statistics", "HBA Statistics Settings Menu", "Statisctics Poll Menu", "Statistics Menu",
    kStatisticsSettings, ResetDefaultUserStatSettings, kNoEngines, CreateThreadForHBAStatistics};
const MonitorPages kLinkStatus = {
    "Link Status Menu", "Show Link Status", "Link Status Settings Menu", "Link Status Poll Menu", "Link Status Menu",
    kLinkStatusSettings, ResetDefaultLinkStatSettings, kNoEngines, CreateThreadForLinkStatus};
const MonitorPages kTemperature = {
    "Temperature Monitoring", "Monitor Temperature", "Temperature Monitor Settings Menu", "Statisctics Poll Menu", "Temperature Monitor Menu",
    kTemperatureSettings, ResetDefaultUserStatSettings, kWithTemperature, [](SDMDevice&) { return CreateThreadForHBAGetBoardTemp(); }};
// clang-format on

int settings_page(const MonitorPages& monitor) {
    auto restore = [&] {
        monitor.restore_defaults();
        say("Resetting to default settings..., done.\n\n");
        return kStay;
    };
    Menu menu = {monitor.settings_title,
                 {{"Current Settings", shows([&] { monitor.settings.print(); })},
                  {"Restore Default", restore},
                  {"Auto Poll", [&] { return AutoPollSettings(monitor.settings, monitor.poll_title); }},
                  {"Set Rate", [&] { return SamplingRateSettings(monitor.settings); }}}};
    if (monitor.is_temperature())
        menu.items.insert(menu.items.end(), {{"Low Alaram", LowAlarmTriggerSettings},
                                             {"High Alaram", HighAlarmTriggerSettings}});
    menu.items.push_back({"Log to File", [&] { return LogFileSettings(monitor.settings); }});
    menu.items.push_back(return_row());
    return until_way_back([&] { return MENU_Display(menu); });
}

int start_page(const MonitorPages& monitor) {
    return for_each_picked(
        [&] {
            return MENU_Display_HBA_Optional(monitor.picker_title, monitor.ports, false,
                                             monitor.is_temperature());
        },
        [&](SDMDevice* port) { return shows([&] { monitor.run(*port); })(); });
}

std::function<int()> page_of(const MonitorPages& monitor) {
    return [&monitor] {
        const Menu menu = {monitor.title,
                           {{"Configuration", [&] { return settings_page(monitor); }},
                            {monitor.start_row, [&] { return start_page(monitor); }},
                            return_row(kToSecondLevel)},
                           Complaint::kWithLineEnd};
        return until_second_level([&] { return MENU_Display(menu); });
    };
}

bool driver_has_statistics() {
    if (DetectLinuxIOCTLModuleDriver()) return false;
    return DetectLinuxVmWareDriver() || !DetectLinuxSysFSDriver() || IsLinuxSysfsWithStatsSupportsDriver();
}

}  // namespace

int STATISTICS_MENU_Display() {
    Menu menu = {"Statistics Menu", {}, Complaint::kWithLineEnd};
    if (driver_has_statistics()) menu.items.push_back({"HBA Monitoring", page_of(kStatistics)});
    menu.items.push_back({"Link Status", page_of(kLinkStatus)});
    if (VTCXPreferenceGetKeyValue("node.hba.stats.temperature.enable"))
        menu.items.push_back({"Temperature Monitoring", page_of(kTemperature)});
    menu.items.push_back(return_row());
    return until_way_back([&] { return MENU_Display(menu); });
}

}  // namespace menus
