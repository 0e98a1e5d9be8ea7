// Beacon: the LED of a port, or the lights of its targets, so that somebody in front of them finds them.
#include "port/info/beacon.h"

#include "base/cli_status.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "fc/monitor/target_beacon.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"
#include "menus/pickers/target_rows.h"
#include "port/targets/beacon_list.h"

namespace menus {
namespace {

constexpr char kTargetsTitle[] = "Target Beacon Menu";
// An answer of this page alone. until_way_back() ends only at kToMainMenu and kToPreviousMenu, so
// after this one the target list comes up again.
constexpr int kStartBeacon = -18;

const char* state_text(u32 state) {
    return state == SDM_BEACON_ON    ? " ON"
           : state == SDM_BEACON_OFF ? " OFF"
           : state == kNoBeacon      ? " N/A"
                                     : " Unknown";
}

// Lists the ports adapter by adapter, with the model line at the first port of each.
PickedPort MENU_Display_Select_Beacon_HBA() {
    Picker<SDMDevice*> picker("HBA Beacon Menu");
    for (const auto& adapter : ports_by_adapter(true))
        for (SDMDevice* port : adapter) {
            const u32 state = beacon_to_locate(*port);
            // A port that has not answered, or that has no beacon, gets 0 for its number and is
            // shown without being offered.
            const bool first = port == adapter.front(), offered = port->HasAnswered && state != kNoBeacon;
            const std::string row = "    " + (first ? model_line(*port) : "") +
                                    port_row(*port, offered ? picker.next_number() : 0, first) +
                                    (isFCOeHBA(*port) ? "" : state_text(state)) + "\n";
            offered ? picker.offer(port, row) : picker.show(row);
        }
    picker.offer_return();
    return picker.ask();
}

// The picker shows the outcome; a failure is told as well, lest somebody look for a light that is not on.
int toggle(SDMDevice* port) {
    // Read afresh, so the switch goes by the present state and not by the one in the list.
    const u32 state = beacon_to_locate(*port);
    const BeaconOutcome outcome = switch_beacon_over(*port, state);
    VTCXLogMessage(kDebug, "%s", outcome.message.c_str());
    if (outcome.status != kSuccess)
        say(outcome.status == kBeaconUnsupported
                ? "HBA beacon is currently not supported with selected HBA!\n"
                : outcome.message + "\n");
    return kStay;
}

// The targets that are marked during one visit of a port.
class Marks {
  public:
    explicit Marks(SDMDevice& port) : port_(port) {}
    // Runs on each way out of locate_targets() once the marks exist, the exception at the end of
    // the input included, so neither the reset nor the freeing of the list can be skipped.
    ~Marks() {
        StartResetTargetBeacon(port_);
        FreeBeaconTargetList();
    }
    // A copy would reset and free a second time when it goes.
    Marks(const Marks&) = delete;
    Marks& operator=(const Marks&) = delete;

    void toggle(SDMTarget& target) {
        if (!is_present(target))
            return say("Target " + base::to_text(target.port()) + " is offline/unconfigured!\n");
        // Picking a target again takes its mark off. Flag and list change together, and the lookup
        // keeps a target from being listed twice.
        target.BeaconControlFlags = !target.BeaconControlFlags;
        if (!target.BeaconControlFlags)
            DeleteBeaconEntryInBeaconTargetList(target.port());
        else if (!FindTargetInBeaconList(target.port()))
            AddTargetToBeaconTargetList(nullptr, target.port(), "on", added_++);
    }

  private:
    SDMDevice& port_;
    // Counts additions and is not lowered by a removal: after two targets are marked and one is
    // unmarked, the next one gets 2.
    u16 added_ = 0;
};

Picked<SDMTarget*> MENU_Display_Select_Targets_to_FlashBeacon_For_HBA(SDMDevice& port) {
    auto label = [](const SDMTarget& target) {
        return type_word(target) + " " + identity_lines(target) +
               detail_line("Flash Beacon", target.BeaconControlFlags == 1 ? "Yes" : "No");
    };
    return pick_target(port, kTargetsTitle, label,
                       {{"Beacon Selected Device(s)", gives(kStartBeacon)}, return_row()});
}

int locate_targets(SDMDevice* port) {
    // Both early answers come before the marks exist, so nothing is reset for them. The handler
    // that shows() makes is called at once and answers kStay.
    if (isFCOeHBA(*port)) return shows([] { say(kEnginePortSelected); })();
    if (port->Targets->empty()) return shows([] { say(kNoFabricDevices); })();
    Marks marks(*port);
    return until_way_back([&] {
        const auto [code, target] = MENU_Display_Select_Targets_to_FlashBeacon_For_HBA(*port);
        if (code == 0) marks.toggle(*target);
        // A true answer from UpdateTargetBeaconControlFlag() only waits for Enter; a false one
        // creates the thread. The cast to void gives both arms of the conditional one type.
        if (code == kStartBeacon)
            UpdateTargetBeaconControlFlag(*port) ? wait_for_enter()
                                                 : void(CreateThreadForTargetBeacon(*port));
        return code;
    });
}

// The Beacon menu would itself end at kToPreviousMenu. as_subpage() answers kToSecondLevel
// instead, so going back from the port list shows the Beacon menu again.
int ToggleFlashHBALed_MENU_Display() {
    return as_subpage([] { return for_each_picked(MENU_Display_Select_Beacon_HBA, toggle); });
}

int FlashDeviceBeacon_Menu_Display() {
    return as_subpage([] {
        return for_each_picked([] { return MENU_Display_Select_PhysicalHBA_Or_ALL(kTargetsTitle, false); },
                               locate_targets);
    });
}

}  // namespace

int FlashBeacon_Menu_Display() {
    const Menu menu = {"Beacon Menu",
                       {{"Locate HBA", ToggleFlashHBALed_MENU_Display},
                        {"Locate Target(s)", FlashDeviceBeacon_Menu_Display},
                        return_row()},
                       Complaint::kWithLineEnd};
    return until_way_back([&] { return MENU_Display(menu); });
}

}  // namespace menus
