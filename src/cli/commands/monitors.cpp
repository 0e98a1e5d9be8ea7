// -gs, -ls, -tm and -tb: statistics, link errors and temperatures live, and the beacon of targets.
#include "cli/commands/monitors.h"

#include "cli/commands.h"
#include "fc/monitor/link_status.h"
#include "fc/monitor/statistics.h"
#include "fc/monitor/target_beacon.h"
#include "fc/monitor/temperature.h"

namespace {

Refusal read_setting(const std::string& name, const std::string& value, const MonitorSettings& settings) {
    const int row = settings.index(name);
    if (row < 0) return refuse(kStatisticsOptionInvalid, "Invalid/unsupported option!");
    const auto number = base::parse_number(value);
    std::string unused;  // the command line has one message for all values
    const bool good =
        is_one_of(name, {"LogToFile", "LF"})
            ? !value.empty()
            : number && *number <= UINT32_MAX && settings.check(row, static_cast<u32>(*number), unused) == 0;
    if (!good) return refuse(settings.refusal, "Invalid/unsupported value!");
    settings.set(name, value);
    return {};
}

Parsed parse_port_monitor(const MonitorSettings& settings, int (*monitor)(SDMDevice&)) {
    if (word_count() < 2) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (word_count() % 2 != 0) return refuse_missing_input();
    if (auto bad = ParseHBAId(word(2))) return *bad;
    if (auto bad = read_monitor_settings(3, settings)) return *bad;
    return inspect({.port = monitor});
}

Parsed parse_statistics() { return parse_port_monitor(kStatisticsSettings, CreateThreadForHBAStatistics); }
Parsed parse_link_status() { return parse_port_monitor(kLinkStatusSettings, CreateThreadForLinkStatus); }

Parsed parse_temperatures() {
    if (word_count() % 2 == 0) return refuse_missing_input();
    if (auto bad = read_monitor_settings(2, kTemperatureSettings)) return *bad;
    return inspect({.run = CreateThreadForHBAGetBoardTemp});
}

int flash_targets(SDMDevice& port, const std::vector<base::Wwn>& targets, const std::string& mode) {
    for (std::size_t i = 0; i < targets.size(); ++i)
        if (!FindTargetInBeaconList(targets[i]))
            AddTargetToBeaconTargetList(nullptr, targets[i], mode, static_cast<u16>(i));
    const int status = UpdateTargetBeaconControlFlag(port);
    return status ? status : CreateThreadForTargetBeacon(port);
}

Parsed parse_target_beacon() {
    if (word_count() < 3) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (auto bad = parse_one_hba(word(2))) return *bad;
    TargetChoice first;
    if (auto bad = word_count() > 3 ? ParseTargetId(word(3), first) : Refusal()) return *bad;
    const std::string mode = word(word_count());
    if (!is_one_of(mode, {"on", "0", "preset", "1"})) return refuse(kOptionUnrecognized, kUnrecognized);
    std::vector<base::Wwn> targets;
    for (std::size_t at = 3; at < word_count(); ++at)
        if (auto bad = RetrieveTargetWWPN(word(at), targets.emplace_back())) return *bad;
    return choose({.port = [=](SDMDevice& port) { return flash_targets(port, targets, mode); }});
}

#define SETTINGS_TABLE                                                         \
    "      Name        Alias  Value\n"                                         \
    "      ----------  -----  ------------------------------------\n"          \
    "      AutoPoll    AP     0 (automatic, until <Enter>) or 1-256 samples\n" \
    "      SetRate     SR     5-30 (seconds between samples)\n"                \
    "      LogToFile   LF     Name of a log file (CSV)\n"

constexpr char StatisticsTable[] = "Table 4: HBA Port Statistics Options\n" SETTINGS_TABLE
                                   "\nTable 5: Statistics/Link Status Options\n" SETTINGS_TABLE;

constexpr char StatUsage[] = R"(   -gs <hba instance>|<hba wwpn> {<param name>|<param alias> <param value>}
                     - Monitors the statistics of an HBA port (Table 4).
)";

void DisplayHBAStatisticsUsage() {
    print_page(R"(HBA Statistics
USAGE:
      tsxadm -gs <hba instance>|<hba wwpn> {<param name>|<param alias>
             <param value>}

)" SETTINGS_TABLE R"(
      <Enter> ends the monitor; R or r resets the counters.
)");
}

constexpr char LinkStatUsage[] =
    R"(   -ls <hba instance>|<hba wwpn> {<param name>|<param alias> <param value>}
                     - Monitors the link errors of an HBA port and its targets
                       (Table 5).
)";

void DisplayLinkStatusUsage() {
    print_page(R"(Link Status
USAGE:
      tsxadm -ls <hba instance>|<hba wwpn> {<param name>|<param alias>
             <param value>}

)" SETTINGS_TABLE R"(
      <Enter> ends the monitor. R or r resets the counts, C or c shows the
      current ones, T or t the totals.
)");
}

constexpr char GetThermalTemperatureUsage[] =
    R"(   -tm <hba instance>|<hba wwpn> {<param name>|<param alias> <param value>}
                     - Monitors the temperatures of all HBAs; leave the HBA out.
)";

void DisplayHBAThermalTemperatureMonitoringUsage() {
    print_page(R"(Monitor Temperature
USAGE:
      tsxadm -tm {<param name>|<param alias>
             <param value>}

      Name        Alias  Value
      ----------  -----  ------------------------------------
      AutoPoll    AP     0 (automatic, until <Enter>) or 1-256 samples
      SetRate     SR     5-300 (seconds between samples)
      LowAlarm    LO     0-5 (degrees Celsius)
      HiAlarm     HI     1-100 (degrees Celsius)
      LogToFile   LF     Name of a log file (CSV)

      Monitors the temperatures of all HBAs. <Enter> ends the monitor.
)");
}

constexpr char TargetBeaconUsage[] = R"(   -tb <hba instance>|<hba wwpn> {<target wwpn>} <beacon mode>
                     - Flashes the activity lights of disks: mode on until
                       <Enter> is pressed, mode preset 12 times.
)";

void DisplayTargetBeaconUsage() {
    print_page(R"(Target Beacon
USAGE:
      tsxadm -tb <hba instance>|<hba wwpn> {<disk device wwpn>} <beacon mode>

      <beacon mode>:
         0 or On       Until <Enter> is pressed.
         1 or Preset   12 times.

      JBOD disks only.
)");
}

constexpr Command kCommands[] = {
    {.words = {"-gs"},
     .gate = {"ENABLE_STATISTICS", kStrict},
     .parse = parse_statistics,
     .page = {Topic::Statistics, DisplayHBAStatisticsUsage}},
    {.words = {"-ls"},
     .gate = {"ENABLE_STATISTICS", kStrict137},
     .parse = parse_link_status,
     .page = {Topic::LinkStatus, DisplayLinkStatusUsage}},
    {.words = {"-tm"},
     .gate = {"node.host.monitor.temperature.enable", kPreference, ""},
     .parse = parse_temperatures,
     .page = {Topic::Temperature, DisplayHBAThermalTemperatureMonitoringUsage}},
    {.words = {"-tb"},
     .gate = {"ENABLE_BEACON", kStrict},
     .parse = parse_target_beacon,
     .page = {Topic::TargetBeacon, DisplayTargetBeaconUsage}},
};
constexpr UsageLines kUsage[] = {
    {Listed::TargetBeacon, TargetBeaconUsage, "ENABLE_BEACON"},
    {Listed::Statistics, StatUsage, "ENABLE_STATISTICS"},
    {Listed::LinkStatus, LinkStatUsage, "ENABLE_STATISTICS"},
    {Listed::Temperature, GetThermalTemperatureUsage},
    {Listed::StatisticsTable, StatisticsTable, "ENABLE_STATISTICS"},
};

}  // namespace

Refusal read_monitor_settings(std::size_t first, const MonitorSettings& settings) {
    Refusal last;
    for (std::size_t at = first; at < word_count(); at += 2)
        if (auto bad = read_setting(word(at), word(at + 1), settings)) last = bad;
    return last;
}

const Subject kMonitorCommands = {kCommands, kUsage};
