#include "menus/pages/fabric/qos_values.h"

#include "base/text.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"
#include "fc/fabric/qos/settings.h"
#include "menus/frame/headers.h"
#include "menus/frame/prompts.h"

namespace menus {
namespace {

i16 ask_percentage(const SDMDevice& port) {
    const int most = GetMaxQoSBandWidthValue(port.port());
    auto refusal = [=](i64 share) -> std::optional<std::string> {
        if (share >= 0 && share <= std::max(most, 0)) return std::nullopt;
        return base::format("Invalid QoS bandwith percentage settings (%ld%%)!", share);
    };
    return static_cast<i16>(
        ask_number({base::format("\n\tEnter Bandwidth Percentage [0-%d%%] [%d%%]: ", most, port.QoSVal),
                    port.QoSVal, 4, refusal}));
}

bool prefers_megabits() {
    for (;;) {
        const auto unit =
            ask_once("\n\tSelect bandwidth value type:\n\t1: Mbps\n\t2: Gbps\n\n\t\tEnter Selection: ");
        if (unit == 1 || unit == 2) return unit == 1;
    }
}

// A gigabit has 1024 megabits in the limit that is shown and 1000 elsewhere, as it always had.
i16 ask_speed(const SDMDevice& port) {
    constexpr int kEnterAlone = -3;
    const bool megabits = prefers_megabits();
    const char* unit = megabits ? "Mbps" : "Gbps";
    const float now = PercentageToSpeed(port.QoSVal, speed_of(port)),
                line = GetQoSMaxLineRate(speed_of(port));
    const bool is_small = now > 0 && now < 1;
    const float shown = is_small ? now * 1000 : now;
    for (;;) {
        say(base::format("\n\tEnter Bandwidth Speed [0-%01.02f %s] [%01.02f %s]: ",
                         megabits ? line * 1024 : line, unit, shown, is_small ? "Mbps" : "Gbps"));
        float typed = -1;
        const int status = DKMO_GetDefaultMenuUserInputFloat(typed, shown, 8);
        if (status == kEnterAlone) return port.QoSVal;
        if (status != 0 && input_ended()) throw EndOfInput{};
        const i16 share = SpeedToPercentage(megabits ? typed / 1000 : typed, speed_of(port));
        if (status == 0 && share >= 0 && share <= MAX_BW_PERCENTAGE) return share;
        say(base::format("Invalid QoS bandwith speed settings (%01.02f %s)!", typed, unit));
    }
}

int change(SDMDevice& port, i16 type, i16 bandwidth_type, i16 value) {
    if (const int status = AutoAdjustAndUpdateQoS(port, type, value)) return status;
    port.QoSBwType = bandwidth_type;
    g_bQoSConfigChanged = true;
    return 0;
}

}  // namespace

int SetvPortPriorityQoSMenu(SDMDevice& port) {
    const int level = MENU_DisplayMenuWithAdapterEntry(port, {"QoS Priority Menu",
                                                              {{"Low", gives(kLowPriority)},
                                                               {"Medium", gives(kMediumPriority)},
                                                               {"High", gives(kHighPriority)},
                                                               return_row()}});
    return is_way_back(level) ? level : change(port, QOS_BY_PRIORITY, 0, static_cast<i16>(level));
}

int SetvPortBandwidthTypeQoSMenu(SDMDevice& port, i16 bandwidth_type) {
    return change(port, QOS_BY_BANDWIDTH, bandwidth_type,
                  bandwidth_type == kAsRate ? ask_speed(port) : ask_percentage(port));
}

}  // namespace menus
