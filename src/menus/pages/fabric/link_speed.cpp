// adDMA Settings: one speed for all targets, or one for each that is chosen.
#include "port/targets/link_speed.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "fc/fabric/link_speed/set.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/fabric/pages.h"
#include "menus/pickers/ports.h"
#include "menus/pickers/targets.h"
#include "port/targets/lookup.h"

namespace menus {
namespace {

constexpr char kTitle[] = "adDMA Menu", kAdvancedTitle[] = "adDMA Menu (Advanced)";

constexpr std::pair<OfferedSpeeds, int> kSpeeds[] = {{kSpeed1Gb, 0x1},   {kSpeed2Gb, 0x2},
                                                     {kSpeed4Gb, 0x4},   {kSpeed8Gb, 0x8},
                                                     {kSpeed10Gb, 0x10}, {kSpeed16Gb, 0x16}};

void set_speeds(LinkSpeeds& pending, const std::function<int(const LinkSpeeds&)>& set) {
    const LinkSpeeds speeds = std::exchange(pending, {});
    if (speeds.empty()) return say_and_wait(kNoChanges);
    set(speeds);
    wait_for_enter();
}

// 0 where none can be read.
u32 current_speed(const SDMDevice* port, const SDMTarget* target, const LinkSpeeds& pending) {
    u32 code = 0, last = 0;
    if (target) {
        if (const auto chosen = wanted_speed(pending, *port, *target)) return *chosen;
        GetFCTargetLinkSpeed(*port, *target, code);
        return code;
    }
    for (const auto& listed : GetMyDeviceList()) {
        if (port && listed.get() != port) continue;
        for (const auto& one : *listed->Targets)
            if (GetFCTargetLinkSpeed(*listed, *one, code) == 0) last = code;
    }
    return last;
}

// Without a port for all of them, without a target for all of these. The value is 0 when the present speed is
// not known.
Chosen adDMASelectMenu(SDMDevice* port, const SDMTarget* target, const LinkSpeeds& pending) {
    unsigned offered = port ? chip_of(*port).fabric.offered : 0;
    if (!port)
        for (const auto& listed : GetMyDeviceList()) offered |= chip_of(*listed).fabric.offered_with_all;
    std::vector<Choice> choices;
    for (const auto& [speed, code] : kSpeeds)
        if (offered & speed) choices.push_back({base::format("%-2x Gbps", code), code});

    const int current = static_cast<int>(current_speed(port, target, pending));
    const Chosen chosen = choose_value(target ? kAdvancedTitle : "adDMA Menu (Basic)", choices,
                                       port && !target ? 0 : current, port_header(port));
    return {chosen.code, current ? chosen.value : 0};
}

int basic_configuration(SDMDevice* port) {
    const Chosen chosen = adDMASelectMenu(port, nullptr, {});
    if (chosen.code) return chosen.code == kToPreviousMenu && port ? kStay : chosen.code;
    if (chosen.value == 0) {
        say("Unable to read current addma settings on selected port!");
    } else if (confirmed("The new settings will apply to all attached devices.\n    Do you want to proceed "
                         "with the operation?")) {
        const LinkSpeeds speeds = {{kEveryOtherTarget, chosen.value}};
        port ? SetFCTargetLinkSpeedAllTargets(*port, speeds) : SetFCTargetLinkSpeedAllTargetsAllHBAs(speeds);
        wait_for_enter();
    }
    return kStay;
}

Picked<SDMTarget*> MENU_Display_Select_Targets_to_Set_Link_Speed(SDMDevice& port, const LinkSpeeds& pending) {
    using enum Detail;
    auto label = [&](const SDMTarget& target) {
        return type_word(target) + " " +
               details(target, {Vendor, Product, Revision, Serial, PortName, PortId}) +
               speed_line(port, target, pending) + "\n";
    };
    return pick_target(port, kTitle, label,
                       {{"Apply Changes to selected Target(s)\n", gives(kApplyChanges)}, return_row()});
}

int HBA_Configure_adDMA_SelectedTargets(SDMDevice& port) {
    if (chip_of(port).fabric.fastest == 0) {
        say_not_supported(port);
        return kStay;
    }
    for (LinkSpeeds pending;;) {
        const auto [code, target] = MENU_Display_Select_Targets_to_Set_Link_Speed(port, pending);
        if (code == kApplyChanges)
            set_speeds(pending, [&](const LinkSpeeds& speeds) {
                return SetFCTargetLinkSpeedSelectedTargets(port, speeds);
            });
        if (!target) return main_menu_or_stay(code);
        const Chosen chosen = adDMASelectMenu(&port, target, pending);
        if (chosen.code == kToMainMenu) return kToMainMenu;
        if (chosen.value)
            pending[{target->port(), port.port()}] = chosen.value;
        else if (chosen.code == 0)
            say_and_wait("Unable to set link speed to selected target!");
    }
}

int configure_targets_of_all_ports() {
    for (LinkSpeeds pending;;) {
        const auto [code, place] = MENU_Display_Select_Targets_From_ALL_HBAS(kAdvancedTitle, &pending);
        if (code == kApplyChanges) {
            set_speeds(pending, SetFCTargetLinkSpeedAllTargetsAllHBAs);
        } else if (!place.target) {
            return main_menu_or_stay(code);
        } else if (!chip_of(*place.port).fabric.single_targets_with_all) {
            say_and_wait("Configuration aborted. Selected device(s) not attached to a supported HBA!");
        } else {
            const Chosen chosen = adDMASelectMenu(place.port, place.target, pending);
            if (chosen.code) return chosen.code;
            if (chosen.value) pending[{place.target->port(), place.port->port()}] = chosen.value;
        }
    }
}

int HBA_Display_Select_adDMAOption(SDMDevice* port) {
    if (port ? port->Targets->empty() : GetTotalTargetCount() == 0) {
        say_and_wait(port ? kNoFabricDevices : "No fabric attached devices on all HBAs!\n");
        return kNoTargets;
    }
    const Menu menu = {kTitle,
                       {{"Basic Configuration", [=] { return basic_configuration(port); }},
                        {"Advance Configuration",
                         [=] {
                             return port ? HBA_Configure_adDMA_SelectedTargets(*port)
                                         : configure_targets_of_all_ports();
                         }},
                        return_row()}};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(port, menu); });
}

}  // namespace

int HBA_ADDMA_MENU_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional(kTitle, kWithLinkSpeeds, true, false); },
                           HBA_Display_Select_adDMAOption);
}

}  // namespace menus
