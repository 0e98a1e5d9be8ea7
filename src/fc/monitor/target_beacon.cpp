/*
 * Makes chosen targets show activity by sending each an INQUIRY in every round, and keeps the
 * marks that say which targets are beaconing. UpdateTargetBeaconControlFlag has to come first: it
 * matches the global beacon list with the port's targets, marks them and stores the mode. The run
 * then reads that mode, prints the list, repeats its rounds, and finally removes the marks and
 * empties the list. The rounds follow the list, while the status pages and SetTargetBeaconOn
 * follow the marks.
 */
#include "fc/monitor/target_beacon.h"

#include "core/model/scsi.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "port/info/port_text.h"
#include "port/targets/device_type.h"
#include "port/worker/monitor.h"
#include "report/fields.h"
#include "report/report.h"

namespace {

constexpr char kActive[] = "On - Active  ";

// The marker behind the last line of the list; it is empty until the first round of the process.
const char* BeaconStatusIndicator = "";
// Counts the rounds for the whole process, so a second run goes on where the first one stopped.
int LEDCounter = 0;

// An odd count gives the star and an even one the blank, each after a backspace that overwrites
// the character before it. Going from 11 to 0 keeps the alternation, because the 12 that is
// replaced is even too.
void UpdateBeaconLED() {
    if (LEDCounter > 11) LEDCounter = 0;
    BeaconStatusIndicator = LEDCounter % 2 ? "\b*" : "\b ";
}

bool is_endless(const std::string& mode) { return mode == "0" || base::same_word(mode, "on"); }
bool is_preset(const std::string& mode) { return mode == "1" || base::same_word(mode, "preset"); }

// The data that comes back is dropped; the command is sent for the activity it causes and for its
// status.
u32 inquire(const SDMDevice& port, const base::Wwn& target, u16 lun) {
    scsi::InquiryData unread;
    const u32 status = scsi::inquiry({port.DeviceHandle, target, lun}, unread).status;
    if (status) VTCXLogMessage(kDebug, "SetTargetBeaconOn: Error retrieving SCSI inquiry data\n");
    return status;
}

// The last of all lines stays open for the marker.
void print_target_line(const base::Wwn& name, const char* gap, int number) {
    const std::string line = base::to_text(name) + gap + kActive;
    if (number < CountTargetInBeaconList())
        dkmoPrint(line);
    else
        dkmoDiagnosticsPrint(line);
}

void PrintTargetBeaconHeader() {
    constexpr char kLine[] = "--------------------------------------------------";
    for (const char* line :
         {"Target Beacon ", kLine, "Press <Enter> to abort", kLine,
          "Device Port Name           Beacon Status", "------------------------   -------------"})
        dkmoPrint(line);
}

void PrintTargetBeaconResult() {
    int number = 0;
    for (const BeaconTargetEntry& entry : g_BeaconTargetList)
        print_target_line(entry.port_name, "    ", ++number);
}

int StartQueryTargetBeacon(SDMDevice& port) {
    if (!command.xml()) {
        PrintHBAHeader(port);
        PrintTargetBeaconHeader();
        PrintTargetBeaconResult();
    }
    std::string mode;
    GetTargetBeaconUserConfig("FC", mode);
    Pace pace = pace_of(kBeaconSettings);
    // 0 stands for a run without a limit. The preset mode gets 12 rounds, and another word or an
    // empty mode gets 6.
    pace.rounds = is_endless(mode) ? 0 : is_preset(mode) ? 12 : 6;
    auto round = [&](CsvLog&) {
        const u32 status = FlashTargetLED(port);
        // Shows the marker that the round before prepared, so the first round of the process
        // prints nothing, the second a star and the third a blank. After a failure the marker
        // stands still, but the count moves on.
        if (status == SDM_OK && !command.xml()) dkmoDiagnosticsPrint(BeaconStatusIndicator);
        ++LEDCounter;
        UpdateBeaconLED();
        return static_cast<int>(status);
    };
    const int status = run_monitor({
        .name = "StartQueryTargetBeacon",
        .port = &port,
        .pace = pace,
        .pauses = Pauses::NotAfterFirst,
        .round = round,
        .abort_key = '\n',  // whatever the preferences say
    });
    // The marks have to go before the list is freed, because StartResetTargetBeacon finds the
    // targets through the list. In the other order it would find none and the marks would stay.
    StartResetTargetBeacon(port);
    FreeBeaconTargetList();
    rest(std::chrono::seconds(3));
    return status;
}

}  // namespace

int UpdateTargetBeaconControlFlag(SDMDevice& port) {
    if (port.Targets->empty()) return report(kNoDevices, no_targets(port));
    bool any = false;
    for (BeaconTargetEntry& entry : g_BeaconTargetList) {
        SDMTarget* target = port.Targets->find(entry.port_name);
        // A listed name that this port does not have is passed over; the command fails only when
        // none of the names match.
        if (!target) continue;
        // A target listed with another word stays unmarked but still counts as selected, and the
        // rounds still reach it because FlashTargetLED goes by the list.
        target->BeaconControlFlags = is_endless(entry.option_text) || is_preset(entry.option_text);
        entry.node_name = target->node();
        entry.port_id = target->port_id();
        AddUserDataForTargetBeacon("FC", entry.option_text);
        AddUserDataForTargetBeacon("SR", "1");
        any = true;
    }
    if (!any)
        return report(
            kBeaconNoTarget,
            base::format("Unable to complete command. No device have been selected (HBA Instance %u)!",
                         port.DeviceNumber));
    print_unless_xml("");  // the run writes the document
    return 0;
}

int CreateThreadForTargetBeacon(SDMDevice& port) {
    run_worker({"CreateThreadForTargetBeacon"}, [&] { return StartQueryTargetBeacon(port); });
    return 0;
}

void StartResetTargetBeacon(const SDMDevice& port) {
    VTCXLogMessage(kDebug, "StartResetTargetBeacon: enter");
    for (const BeaconTargetEntry& entry : g_BeaconTargetList)
        if (SDMTarget* target = port.Targets->find(entry.port_name)) target->BeaconControlFlags = 0;
    VTCXLogMessage(kDebug, "StartResetTargetBeacon: exit");
}

// An empty list gives SDM_OK here, whereas SetTargetBeaconOn reports an error when it finds no
// marked target. This one asks LUN 0, the other the LUN kept in the target.
u32 FlashTargetLED(const SDMDevice& port) {
    for (const BeaconTargetEntry& entry : g_BeaconTargetList)
        if (u32 status = inquire(port, entry.port_name, 0)) return status;
    return SDM_OK;
}

u32 SetTargetBeaconOn(const SDMDevice& port) {
    u32 status = kHbaNotFound;
    for (const auto& target : *port.Targets) {
        if (target->BeaconControlFlags != 1) continue;
        status = inquire(port, target->port(), target->lunNumberForInquiry);
        if (status != SDM_OK) break;
        UpdateBeaconLED();
    }
    return status;
}

BeaconStatus QueryTargetBeaconStatus(const SDMTarget& target) {
    const std::string node = base::to_text(target.node());
    // Presence is tested before the mark, so a marked target that has gone is reported as unknown
    // and not as on.
    const BeaconStatus status = !is_present(target)         ? kTargetBeaconUnknown
                                : target.BeaconControlFlags ? kTargetBeaconOn
                                                            : kTargetBeaconOff;
    if (command.xml()) return status;
    if (status == kTargetBeaconUnknown) {
        dkmoPrint("Error: Device (" + node + ") status is unknown!");
    } else {
        print_field("Product Type", GetDeviceTypeStr(target));
        dkmoPrint("Target (" + node + "): Beacon " + (status == kTargetBeaconOn ? kActive : "Off  "));
    }
    return status;
}

int DisplayTargetBeaconingSpecificHBA(const SDMDevice& port) {
    if (port.Targets->empty()) return report(kHbaNotFound, no_targets(port));
    int status = 0;
    for (std::size_t i = 0; i < port.Targets->size(); ++i) {
        // Presence and mark are judged after the refresh, so the target is taken from the list
        // only then.
        refresh_target(port, i);
        status = QueryTargetBeaconStatus(*(*port.Targets)[i]);
    }
    // Off is 0, on is 1 and unknown is 2, so the XML status is 1 unless the last target is off.
    // Targets that are on and then off give 0.
    xml_status({.status = status != 0});
    return status;
}

void PrintTargetInBeaconList(const SDMDevice& port) {
    int number = 0;
    for (const auto& target : *port.Targets)
        if (target->BeaconControlFlags == 1) print_target_line(target->port(), "  ", ++number);
}
