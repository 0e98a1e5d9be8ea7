// QoS: a priority or a share of the bandwidth for each virtual port of a port.
#include "base/cli_status.h"
#include "fc/fabric/qos/settings.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/pages.h"
#include "menus/pages/fabric/qos_values.h"
#include "menus/pickers/ports.h"
#include "menus/pickers/virtual_ports.h"

namespace menus {
namespace {

constexpr int kSetValue = -28;

// One of the three lists of virtual ports.
struct Kind {
    const char* title;
    i16 type, bandwidth_type;
};
constexpr Kind kPriority = {"QoS Priority Menu", QOS_BY_PRIORITY, 0},
               kSpeed = {"QoS Bandwidth Speed Menu", QOS_BY_BANDWIDTH, kAsRate},
               kPercentage = {"QoS Bandwidth Percentage Menu", QOS_BY_BANDWIDTH, kAsPercent};
constexpr char kBandwidthTitle[] = "QoS Bandwidth Menu";

const char* title_below(const Kind& kind) {
    return kind.type == QOS_BY_PRIORITY ? kPriority.title : kBandwidthTitle;
}

struct Flag {
    const char *on, *off;
    bool (*get)(const SDMDevice&);
    int (*set)(SDMDevice&, bool);
};
constexpr Flag kEnable = {"Enable", "Disable", GetQoSEnableState, SetQoSEnableState},
               kLock = {"Lock", "Unlock", GetQoSLockState, SetQoSLockState};

int flag_menu(const Flag& flag, SDMDevice& port, const Kind& kind) {
    const bool is_on = flag.get(port);
    auto row = [&](std::string label, bool wanted) {
        return MenuItem{label + (wanted == is_on ? " (Current)" : ""),
                        [&, wanted] { return flag.set(port, wanted); }};
    };
    return MENU_DisplayMenuWithAdapterEntry(
        port, {title_below(kind), {row(flag.on, true), row(flag.off, false), return_row(kStay)}});
}

// Another process may have changed the flags while the menu stood.
int CheckvPortEnableStatus(const SDMDevice& port) {
    const bool enabled = GetQoSEnableState(port);
    if (enabled && !GetQoSLockState(port)) return kSetValue;
    say("QoS settings of vPort " + base::to_text(port.port()) + " is currently " +
        (enabled ? "locked\n" : "disabled\n"));
    return kStay;
}

int QoSLockUnlockSettingMenu(SDMDevice& port, const Kind& kind) {
    if (GetQoSEnableState(port)) return flag_menu(kLock, port, kind);
    say("QoS settings is currently disabled for this vPort");
    return CheckvPortEnableStatus(port);
}

int vPortQoSConfigMenu(SDMDevice& port, const Kind& kind) {
    Menu menu = {title_below(kind), {{"Enable/Disable QoS", [&] { return flag_menu(kEnable, port, kind); }}}};
    if (GetQoSEnableState(port)) {
        menu.items.push_back({"Lock/Unlock QoS", [&] { return QoSLockUnlockSettingMenu(port, kind); }});
        if (!GetQoSLockState(port))
            menu.items.push_back({"Set QoS Value", [&] { return CheckvPortEnableStatus(port); }});
    }
    menu.items.push_back(return_row());
    return MENU_Display(menu);
}

// Until a value has been asked for, or the way back.
int configure(SDMDevice& port, const Kind& kind) {
    for (;;) {
        int code = vPortQoSConfigMenu(port, kind);
        const bool ends = code == kSetValue || is_way_back(code);
        if (code == kSetValue)
            code = kind.type == QOS_BY_PRIORITY ? SetvPortPriorityQoSMenu(port)
                                                : SetvPortBandwidthTypeQoSMenu(port, kind.bandwidth_type);
        if (code != kSuccess && code != kStay && !is_way_back(code)) say(qos_failure(code, port.port()));
        if (ends) return code;
    }
}

// False when there is nothing to apply.
bool apply_changes(const SDMDevice& port, const Kind& kind) {
    g_bQoSConfigChanged |= IsQoSTypeChanged(port, kind.type);
    if (!g_bQoSConfigChanged) {
        say_and_wait(kNoChanges);
        return false;
    }
    const bool applied = UpdateQoSForVPortsPerHBA(port, kind.type) == kSuccess;
    if (applied && kind.type == QOS_BY_PRIORITY) g_bQoSConfigChanged = false;
    FreeQoSList();
    say_and_wait(applied
                     ? "Changes in QoS settings have been applied to selected vPort(s)"
                     : "Unable to apply new QoS settings to selected vPorts.\nPossible causes are:\n"
                       "    1. Incorrect/old Firmware Preload Table is loaded for the specific adapter type\n"
                       "    2. The current O/S does not support MSI-X!\n"
                       "    3. Insufficient system resources to support QoS!");
    return true;
}

// kToMainMenu, or kStay for the menu above.
int list_page(SDMDevice& port, const Kind& kind) {
    for (;;) {
        const auto [code, own] = MENU_Display_VPorts_QoS_Selection(port, kind.title);
        if (code == kToMainMenu || (own && configure(*own, kind) == kToMainMenu)) return kToMainMenu;
        if (!own && (code != kApplyQos || apply_changes(port, kind))) return kStay;
    }
}

int VirtualPortQoSMenu(SDMDevice& port, i16 type) {
    if (type == QOS_BY_PRIORITY) return list_page(port, kPriority);
    const Menu menu = {kBandwidthTitle,
                       {{"Bandwidth Speed", [&] { return list_page(port, kSpeed); }},
                        {"Bandwidth Percentage", [&] { return list_page(port, kPercentage); }},
                        return_row()},
                       Complaint::kNone};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

int type_menu(SDMDevice* port) {
    for (;;) {
        const Chosen chosen = choose_value(
            "QoS Type Menu", {{"QoS Priority", QOS_BY_PRIORITY}, {"QoS Bandwidth", QOS_BY_BANDWIDTH}},
            GetCurrentAdapterQoSType(*port), port_header(port));
        if (chosen.code) {
            if (g_bQoSConfigChanged && offer_refresh()) g_bQoSConfigChanged = false;
            return chosen.code;
        }
        // However that page is left, this menu follows: it has the question about the refresh.
        VirtualPortQoSMenu(*port, static_cast<i16>(chosen.value));
        g_bQoSConfigChanged |= IsQoSTypeChanged(*port, static_cast<i16>(chosen.value));
    }
}

}  // namespace

int HBA_QOS_MENU_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional("QoS Menu", kWithQos, false, true); },
                           type_menu);
}

}  // namespace menus
