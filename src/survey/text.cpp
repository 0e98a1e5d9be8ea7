// The full report of one port as text.
#include <ctime>

#include "base/host.h"
#include "cna/summary.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "fc/bridge/firmware.h"
#include "fc/bridge/logs.h"
#include "fc/bridge/parameters.h"
#include "fc/bridge/statistics.h"
#include "fc/info/lun_section.h"
#include "fc/info/vpd.h"
#include "fc/nvram/parameters/display.h"
#include "fc/nvram/transceiver/display.h"
#include "fc/persist/binding/display.h"
#include "fc/persist/boot/display.h"
#include "fc/persist/features/driver.h"
#include "fc/persist/luns/display.h"
#include "fc/persist/save.h"
#include "port/info/general_info.h"
#include "port/info/port_text.h"
#include "port/targets/lookup.h"
#include "port/targets/target_section.h"
#include "report/fields.h"
#include "report/report.h"
#include "survey/survey.h"

namespace {

// The first and the last line of a port's report.
class Timed {
  public:
    // The member start_ is set before this body runs, so the printed date and the final count of
    // seconds rest on the same reading of the clock.
    Timed() {
        // ctime_r writes up to 26 bytes, its own line end and the closing null included, so the
        // buffer must not shrink below that.
        char text[32];
        dkmoPrint(std::string("Time and date:\t\t\t") + ctime_r(&start_, text));
    }
    // Printed when the report function returns. The object has to be the first local there, so
    // that no section can follow this line.
    ~Timed() { dkmoPrint(base::format("Finish in %ld second(s)...", base::host::wall_clock() - start_)); }

  private:
    const std::time_t start_ = base::host::wall_clock();
};

void section(const char* title) {
    for (const char* line : {kRule, title, kRule}) dkmoPrint(line);
}

// Overwrites the bind flag of each target of the port, bound or not, from the bindings loaded
// here. It runs before the first section, so the flags are up to date by the time show_targets
// prints the targets.
void mark_bound_targets(const SDMDevice& port) {
    BindingList bindings;
    load_bindings(port, bindings);
    PrintTargetItemList(bindings.items, "PrintPersistentDeviceList");
    for (const auto& target : *port.Targets)
        target->TargetBindFlags =
            SearchTargetInTargetItemList(bindings, item_of(*target)) ? kBound : kUnbound;
}

void show_targets(SDMDevice& port) {
    constexpr char kLunRule[] = "---------------------------------------";
    // No return is needed after the message: with an empty list the loop below runs zero times.
    if (port.Targets->empty())
        dkmoPrint(
            base::format("No fabric attached devices on selected HBA (Instance %u)!", port.DeviceNumber));
    for (std::size_t i = 0; i < port.Targets->size(); ++i) {
        // The reference is taken before the refresh, which gets only the index. What is printed
        // afterwards is new only as long as refresh_target updates this object in place; if it
        // ever put another object into the list, the reference would have to be taken after it.
        const SDMTarget& target = *(*port.Targets)[i];
        PrintHBAHeader(port);
        refresh_target(port, i);
        PrintSingleTargetInformation(port, target, TargetForm::Full);
        for (const SDMLun& lun : target.LunList) {
            for (const std::string& line :
                 {std::string(kLunRule), "LUN " + std::to_string(lun.LunID), std::string(kLunRule)})
                dkmoPrint(line);
            DisplayLunList(lun);
        }
    }
}

void show_persistent_settings(SDMDevice& port) {
    dkmoPrint(kRule);
    dkmoPrint("\nTarget Persistent Binding Information \n");
    DisplayTargetPersistBinding(port);
    dkmoPrint(kRule);
    dkmoPrint("\nSelective LUNs Information \n");
    // The headings above appear even for a port without targets; only the reading of the stored
    // table is spared.
    if (port.Targets->empty()) return;
    LunTable stored;
    // One reading serves all targets, so their selections come from the same state of the table.
    stored.read(port, kStored);
    for (const auto& target : *port.Targets) DisplaySelectiveLunsThisOneTarget(port, stored, *target);
}

}  // namespace

// The order of the calls is the order of the printed sections. Whether the driver has persistent
// settings is asked once, and the answer governs three places: the marking of targets, the feature
// list and the bindings with the selective LUNs.
void AllInfoForThisOneDevice(SDMDevice& port) {
    const Timed timed;
    const bool persistent = has_persistent_settings(port);
    if (persistent) mark_bound_targets(port);

    section("\nHBA General Information \n");
    PrintHBAGenInfos(port);
    section("\nHBA VPD Information\n");
    GetHBAVPDData(port);
    if (!isKXP6530(port)) {
        section("\nHBA Parameters Settings  \n");
        DisplayHBAParamsInfoByDevNum(port);
    }
    section("\nDriver Settings Information \n");
    // The heading before it is printed in any case, so for a driver without such settings the
    // section stands there empty.
    if (persistent) GetHBAFeatureList(port);
    section("\nDevices/LUNs Information \n");
    show_targets(port);
    if (persistent) show_persistent_settings(port);
    ViewSingleAdapterBootDevices(port);
    DisplayDMIGenHBA(port, false);
    DisplayDMIDetailsHBA(port, false);
    if (isFCoECNA(port)) {
        section("\nCNA FCoE Information \n");
        print_converged_section(port);
    }
}

// Each section goes through its numbers in turn: 0 and 1 for parameters and statistics, then the
// logs in the order of kReportedLogs, 8 before 9. Timed encloses it all, as in the report of a
// port.
void AllInfoForThisFCoEDevice(SDMDevice& engine) {
    const Timed timed;
    section("\nFCoE General Information\n");
    DisplayVestraGeneralInfo(engine);
    section("\nFCoE Parameters Settings\n");
    for (const int number : {0, 1}) DisplayVestraParameters(engine, number);
    section("\nFCoE Network Interface Stats\n");
    for (const int number : {0, 1}) GetVestraStatisticsNSL(engine, number);
    section("\nFCoE Log\n");
    for (const int log : kReportedLogs) DisplayVestraLogDataPerLogID(engine, log);
}
