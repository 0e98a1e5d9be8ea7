// Boot Device: a port's boot targets and switches, collected and then written in one go.
#include "core/board/board.h"
#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/writing.h"
#include "fc/persist/boot/change.h"
#include "fc/persist/boot/display.h"
#include "menus/frame/headers.h"
#include "menus/pages/pages.h"
#include "menus/pages/persist/common.h"
#include "port/targets/lookup.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Boot Device Settings Menu";

struct Pending {
    SDMDevice& port;
    HBAParameters settings = {};  // as the page shows them
    BootDeviceList requests = {};
    std::size_t written = 0;  // so many of them have been committed, and are only listed
    std::vector<i32 HBAParameters::*> switched = {};  // since the last commit that worked
    bool changed = false;                             // since then
};

std::string slot_lines(std::size_t slot, const base::Wwn& name, int lun) {
    return base::format("\n\t  (%s) Boot Port Name: %s\n\t  LUN: %d", kBootSlotNames[slot],
                        base::to_text(name).c_str(), lun);
}

// No target for the row that clears the slot. "Current" is what the adapter has, not what is pending.
Picked<SDMTarget*> MENU_Display_Select_Targets_For_Boot_Device_On_HBA(SDMDevice& port, std::size_t slot) {
    HBAParameters stored;
    GetBootDeviceInfo(port, stored);
    auto label = [&](const SDMTarget& target) {
        const bool current = target.port() == (stored.*kBootSlots[slot].port_name).wwn();
        const int first_lun = target.LunList.empty() ? 0 : target.LunList[0].LunID;
        return type_word(target) + (current ? "  (Current)" : " ") +
               slot_lines(slot, target.port(), current ? stored.*kBootSlots[slot].lun : first_lun);
    };
    return pick_target(port, kTitle, label, {{"Device " + slot_lines(slot, {}, 0), gives(0)}, return_row()});
}

int configure_slot(Pending& pending, std::size_t slot) {
    const auto [code, target] = MENU_Display_Select_Targets_For_Boot_Device_On_HBA(pending.port, slot);
    if (code != 0) return main_menu_or_stay(code);
    RecordName& slot_name = pending.settings.*kBootSlots[slot].port_name;
    if (!target) {
        slot_name = {};
        AddBootDeviceToDeviceList(pending.requests, {.Entry = slot});
    } else {
        if (target->LunList.empty()) return say_and_wait("Selected Target is offine or unconfigured!", kStay);
        auto label = [&](const SDMLun& lun) {
            const bool boots =
                slot_name.wwn() == target->port() && lun.LunID == pending.settings.*kBootSlots[slot].lun;
            return base::format(boots ? "LUN: %d (boot)" : "LUN: %d", lun.LunID);
        };
        const auto lun =
            pick_lun(*target, kTitle, label, {{"Cancel", gives(kStay)}}, port_header(&pending.port));
        if (lun.code != 0) return lun.code;
        AddBootDeviceToDeviceList(
            pending.requests,
            {target->node(), target->port(), GetCurrentTargetID(*target), lun.item->LunID, slot, true});
        PrintBootDeviceList(pending.requests);
    }
    if (g_bIsIA64Host) {
        pending.settings.EnableSelectiveLogin = 1;
        pending.switched.push_back(&HBAParameters::EnableSelectiveLogin);
    }
    pending.changed = true;
    return kStay;
}

MenuItem switch_row(Pending& pending, const char* title, i32 HBAParameters::*field) {
    auto page = [&pending, title, field] {
        i32& value = pending.settings.*field;
        auto row = [&](const std::string& label, i32 chosen) -> MenuItem {
            return {label + (value == chosen ? " (Current)" : ""), [&, chosen] {
                        pending.changed |= std::exchange(value, chosen) != chosen;
                        pending.switched.push_back(field);
                        return kStay;
                    }};
        };
        return MENU_Display(
            {title, {row("Enable", 1), row("Disable", 0), {"Return to HBA Parameter Menu", gives(kStay)}}});
    };
    return {title, page};
}

// The edits go into the settings as they are now: the page may have been open for long.
void Set_Boot_Device(Pending& pending) {
    constexpr char kFailed[] = "Boot device settings failed. Changes has not been saved to HBA %u.\n";
    const WritingAdapter writing;
    SDMDevice& port = pending.port;
    HBAParameters settings;
    if (GetBootDeviceInfo(port, settings) != SDM_OK) return say(about(port, kFailed));
    for (const auto field : pending.switched) settings.*field = pending.settings.*field;
    const auto unwritten = std::span(pending.requests).subspan(pending.written);
    if (UpdateBootDeviceEntryList(port, settings, BootDeviceList(unwritten.begin(), unwritten.end())) !=
        kSuccess)
        return say("Selected LUN is not found!\n");
    if (SetBootDeviceInfo(port, settings) != kSuccess || PostVerifyHBAParameter(port) != SDM_OK)
        return say(about(port, kFailed));
    pending.settings = settings;
    pending.written = pending.requests.size();
    pending.switched.clear();
    pending.changed = false;
    say(about(
        port,
        IsNoRebootRequired()
            ? "HBA Parameters Save Complete. Changes have been saved to HBA %u and are effective immediately."
            : "HBA Parameters Save Complete. Changes have been saved to HBA %u and are effective after a "
              "reboot"));
}

void Menu_SaveBootDeviceConfiguration(Pending& pending) {
    pending.changed ? Set_Boot_Device(pending) : say(kNoChanges);
}

Menu type_menu(Pending& pending) {
    Menu menu = {g_bIsIA64Host ? "EFI Boot Device Settings Menu" : kTitle, {}};
    for (std::size_t slot = 0; slot < (g_bIsIA64Host ? 1 : std::size(kBootSlots)); ++slot)
        menu.items.push_back({kBootSlotNames[slot] + std::string(" Boot Device"),
                              [&pending, slot] { return configure_slot(pending, slot); }});
    menu.items.push_back(g_bIsIA64Host
                             ? switch_row(pending, "Enable Selective LUN", &HBAParameters::EnableSelectiveLUN)
                             : switch_row(pending, "Selectable Boot", &HBAParameters::EnableSelectableBoot));
    menu.items.push_back(
        {"Commit Changes", shows([&pending] { Menu_SaveBootDeviceConfiguration(pending); })});
    menu.items.push_back(return_row());
    return menu;
}

int configure(SDMDevice& port) {
    if (isVirtualPortHBA(port)) return shows([&] { report_virtual_port(port); })();
    Pending pending{port};
    if (GetBootDeviceInfo(port, pending.settings) != SDM_OK)
        return say_and_wait(parameters_unreadable(port) + "\n", kStay);
    const Menu menu = type_menu(pending);
    return as_subpage([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

int MENU_BuildBootDeviceMenu(SDMDevice* port) {
    if (!port) return ViewAllAdaptersAllBootDevices();
    if (!isAdapterSupported(port)) {
        say_not_supported(*port);
        return kStay;
    }
    const Menu menu = {kTitle,
                       {{"Display Boot Device(s)", shows([=] { ViewSingleAdapterBootDevices(*port); })},
                        {"Configure Boot Device(s)", [=] { return configure(*port); }},
                        return_row()}};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(port, menu); });
}

}  // namespace

int HBA_BOOT_DEVICE_MENU_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional(kTitle, kNoEngines, true, false); },
                           MENU_BuildBootDeviceMenu);
}

}  // namespace menus
