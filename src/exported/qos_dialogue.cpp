// A dialogue about the share of one virtual port.
#include "hbacli/qos.h"

#include <cstdio>

#include "base/cli_status.h"
#include "base/text.h"
#include "core/model/port_state.h"
#include "core/model/ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/console.h"
#include "core/runtime/prompt.h"
#include "fc/fabric/qos/settings.h"

namespace {

int ask(const std::string& question) {
    std::fputs(question.c_str(), stdout);
    int answer = -1;
    return DKMO_GetMenuUserInput(answer) == 0 ? answer : -1;
}

struct Option {
    const char* label;
    i16 lock = kNotGiven, enable = kNotGiven;
};

const Option* choose(const SDMDevice& port, const char* state, const std::vector<Option>& options) {
    dkmoPrint("\n  Adapter : " + base::to_text(port.port()) + "  is currently " + state);
    std::string question;
    int count = 0;
    for (const Option& option : options) question += base::format("  %d. %s\n", ++count, option.label);
    const int answer = ask(question + "\n  Enter Selection : ");
    if (answer >= 1 && answer <= count) return &options[static_cast<std::size_t>(answer - 1)];
    dkmoPrint("\n\tError : Invalid Selection...\n");
    return nullptr;
}

bool change_flags(SDMDevice& port, const char* state, const std::vector<Option>& options) {
    const Option* chosen = choose(port, state, options);
    return chosen && (chosen->lock == kNotGiven || SetQoSLockState(port, chosen->lock) == kSuccess) &&
           (chosen->enable == kNotGiven || SetQoSEnableState(port, chosen->enable) == kSuccess);
}

bool change_share(vPortList& list, QoSvPortEntry& node, SDMDevice& port) {
    const int typed = ask(base::format("\n  Enter Bandwidth Percent [0-%d]: ",
                                       CalculateRemainingPercentageBW(list).value_or(0)));
    const auto share = static_cast<i16>(std::clamp<int>(typed, INT16_MIN, INT16_MAX));
    if (SetPercentBwFor(node, list, share) != kSuccess) {
        dkmoPrint("\n\tError :  Can't allocate the bandwidth\n");
        return false;
    }
    const std::vector<Option> options = {{"LOCK and apply new setting", 1},
                                         {"Return to Previous Menu with new value (apply setting later)"}};
    const Option* chosen = choose(port, "UNLOCKED\n\n", options);
    if (!chosen || chosen->lock == kNotGiven) return chosen;

    CommitChangesToAdapterList();
    const int status = SetvPortQoS(port, port.QoSType, chosen->lock, kNotGiven, port.QoSVal);
    if (status == kQosDisabled)
        dkmoPrint(
            base::format("\n\tError : QoS settings is currently disabled with selected virtual port %d\n",
                         GetVirtualPortID(port)));
    else if (status != kSuccess)
        dkmoPrint("\n\tError : Failed to LOCK...\n");
    return true;
}

bool converse(vPortList& list, QoSvPortEntry& node) {
    SDMDevice& port = *FindAdapterInAdapterListByWWN(node.WWPN);
    const bool takes_part = node.vPortId < kVirtualPortsWithQoS;
    const bool locked = !takes_part || node.QoSSettingLock, enabled = takes_part && node.QoSSettingEnable;
    const Option unlock = {"Unlock vPort", 0}, enable = {"Enable vPort", kNotGiven, 1}, leave = {"Return"};
    if (locked && enabled)
        return change_flags(port, "LOCKED and ENABLED\n ", {unlock, {"Disable vPort", kNotGiven, 0}, leave});
    if (locked)
        return change_flags(port, "LOCKED and DISABLED\n",
                            {{"Enable and Unlock vPort", 0, 1}, enable, unlock, leave});
    if (!enabled) return change_flags(port, "UNLOCKED and DISABLED\n", {enable, leave});
    return change_share(list, node, port);
}

}  // namespace

int SelectAndSetBandwidth(int slot, int position) {
    bool ended_well = false;
    at_work([&] {
        if (slot < 0 || position < 0 || slot >= std::ssize(GetQoSList())) return 0;
        vPortList& list = GetQoSList()[static_cast<std::size_t>(slot)];
        if (!list.ports.empty())
            ended_well = converse(list, list.ports[std::min<std::size_t>(position, list.ports.size() - 1)]);
        return 0;
    });
    return ended_well;
}
