#include "menus/pages/fabric/qos_values.h"

#include "base/text.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"
#include "fc/fabric/qos/settings.h"
#include "menus/engine/headers.h"
#include "menus/engine/prompts.h"

namespace menus {
namespace {

i16 ask_percentage(const AdapterEntry& entry) {
    const int most = GetMaxQoSBandWidthValue(entry.WWPN);
    auto refusal = [=](i64 share) -> std::optional<std::string> {
        if (share >= 0 && share <= std::max(most, 0)) return std::nullopt;
        return base::format("Invalid QoS bandwith percentage settings (%ld%%)!", share);
    };
    return static_cast<i16>(
        ask_number({base::format("\n\tEnter Bandwidth Percentage [0-%d%%] [%d%%]: ", most, entry.QoSVal),
                    entry.QoSVal, 4, refusal}));
}

bool prefers_megabits() {
    for (;;) {
        const auto unit =
            ask_once("\n\tSelect bandwidth value type:\n\t1: Mbps\n\t2: Gbps\n\n\t\tEnter Selection: ");
        if (unit == 1 || unit == 2) return unit == 1;
    }
}

// A gigabit has 1024 megabits in the limit that is shown and 1000 elsewhere, as it always had.
i16 ask_speed(const AdapterEntry& entry) {
    constexpr int kEnterAlone = -3;
    const bool megabits = prefers_megabits();
    const char* unit = megabits ? "Mbps" : "Gbps";
    const float now = PercentageToSpeed(entry.QoSVal, entry.PortSpeed),
                line = GetQoSMaxLineRate(entry.PortSpeed);
    const bool is_small = now > 0 && now < 1;
    const float shown = is_small ? now * 1000 : now;
    for (;;) {
        say(base::format("\n\tEnter Bandwidth Speed [0-%01.02f %s] [%01.02f %s]: ",
                         megabits ? line * 1024 : line, unit, shown, is_small ? "Mbps" : "Gbps"));
        float typed = -1;
        const int status = DKMO_GetDefaultMenuUserInputFloat(typed, shown, 8);
        if (status == kEnterAlone) return entry.QoSVal;
        if (status != 0 && input_ended()) throw EndOfInput{};
        const i16 share = SpeedToPercentage(megabits ? typed / 1000 : typed, entry.PortSpeed);
        if (status == 0 && share >= 0 && share <= MAX_BW_PERCENTAGE) return share;
        say(base::format("Invalid QoS bandwith speed settings (%01.02f %s)!", typed, unit));
    }
}

int change(AdapterEntry& entry, i16 type, i16 bandwidth_type, i16 value) {
    bool neighbours_changed = false;
    const int status = AutoAdjustAndUpdateQoS(entry, type, value, neighbours_changed);
    if (status != 0) return status;
    entry.QoSBwType = bandwidth_type;
    g_bQoSConfigChanged = true;
    return 0;
}

}  // namespace

int SetvPortPriorityQoSMenu(AdapterEntry& entry) {
    const int level = MENU_DisplayMenuWithAdapterEntry(&entry, {"QoS Priority Menu",
                                                                {{"Low", gives(kLowPriority)},
                                                                 {"Medium", gives(kMediumPriority)},
                                                                 {"High", gives(kHighPriority)},
                                                                 return_row()}});
    return is_way_back(level) ? level : change(entry, QOS_BY_PRIORITY, 0, static_cast<i16>(level));
}

int SetvPortBandwidthTypeQoSMenu(AdapterEntry& entry, i16 bandwidth_type) {
    return change(entry, QOS_BY_BANDWIDTH, bandwidth_type,
                  bandwidth_type == kAsRate ? ask_speed(entry) : ask_percentage(entry));
}

}  // namespace menus
