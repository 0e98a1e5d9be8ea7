#include "menus/pickers/targets.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"
#include "fc/diag/exclusions.h"
#include "menus/frame/headers.h"
#include "port/targets/link_speed.h"
#include "port/targets/lookup.h"

namespace menus {
namespace {

using enum Detail;

constexpr char kLunTitle[] = "LUN List Menu";

const char* state_word(const SDMTarget& target) {
    if (is_present(target)) return " (Online)";
    return target.TargetMultipathControl == kNotConfigured ? " (Unconfigured)" : " (Offline)";
}

// A virtual port has always shown its own names here.
std::string name_lines(const SDMDevice& port, const SDMTarget& target) {
    if (!isVirtualPortHBA(port)) return details(target, {NodeName, PortName, PortId});
    return detail_line("Node Name", base::to_text(port.node())) +
           detail_line("Port Name", base::to_text(port.port())) +
           detail_line("Port ID", base::to_text(port.port_id()));
}

std::string place_line(const SDMDevice& port, const SDMTarget& target, std::size_t number) {
    return base::format("%s %zu on %s (HBA Instance %u)", type_word(target).c_str(), number,
                        model_text(port).c_str(), port.DeviceNumber);
}

std::string lun_line(const SDMLun& lun) { return detail_line("LUN ID", std::to_string(lun.LunID)); }

}  // namespace

std::string speed_line(const SDMDevice& port, const SDMTarget& target, const LinkSpeeds& pending) {
    constexpr u32 kCodes[] = {0x1, 0x2, 0x3, 0x4, 0x8, 0x10, 0x16};  // their digits spell Gb/s
    u32 code = 0;
    if (const auto chosen = wanted_speed(pending, port, target))
        code = *chosen;
    else
        GetFCTargetLinkSpeed(port, target, code);
    return "\n\t   Adaptive Distribution Factor: " +
           (std::ranges::count(kCodes, code) ? base::format("%x Gbps", code) : "N/A");
}

Picked<SDMTarget*> MENU_Display_Select_Targets_For_HBA(SDMDevice& port, const std::string& title) {
    if (port.Targets->empty()) return {kNoTargets};
    auto label = [&](const SDMTarget& target) {
        return type_word(target) + " " + state_word(target) +
               details(target, {Vendor, Product, Revision, Serial}) + name_lines(port, target) + "\n";
    };
    return pick_target(port, title, label,
                       {{"All Target(s)\n", gives(kAllChosen)}, return_row(kToSecondLevel)});
}

Picked<SDMTarget*> MENU_Display_Select_Targets_to_Diagnostics_For_HBA(SDMDevice& port, bool buffer_test) {
    if (port.Targets->empty()) return {kNoTargets};
    auto label = [&](const SDMTarget& target) {
        const char* state = FindDeviceInDisableDiagList(target.port()) ? "Disabled\n" : "Enabled\n";
        return type_word(target) + " " + identity_lines(target) +
               (buffer_test ? detail_line("Diagnostics Option", state) : "");
    };
    PrintDisableDiagDeviceList();
    return pick_target(port, "Select a Target:", label, {return_row()});
}

Picked<TargetPlace> MENU_Display_Select_Targets_From_ALL_HBAS(const std::string& title,
                                                              const LinkSpeeds* pending) {
    if (GetMyDeviceList().empty()) return {kNoPorts};
    ItemMenu<TargetPlace> menu(title);
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port) || !port->HasAnswered) continue;
        for (std::size_t i = 0; i < port->Targets->size(); ++i) {
            refresh_target(*port, i);
            SDMTarget& target = *(*port->Targets)[i];
            menu.offer({port.get(), &target},
                       place_line(*port, target, i) +
                           details(target, {Vendor, Product, Revision, Serial, PortName, PortId}) +
                           (pending ? speed_line(*port, target, *pending) : "") + "\n");
        }
    }
    if (menu.empty()) return {kNoTargets};
    if (!pending) return menu.ask({return_row(kToSecondLevel)}, port_header(nullptr));
    return menu.ask({{"Apply Changes to selected Target(s)\n", gives(kApplyChanges)}, return_row()},
                    port_header(nullptr));
}

Picked<TargetPlace> MENU_Display_Luns_Via_Targets_in_HBA(SDMDevice& port, SDMTarget* target) {
    if (!target) {
        const auto picked = MENU_Display_Select_Targets_For_HBA(port, "Target List Menu");
        if (!picked.item) return {picked.code == kToSecondLevel ? kToPreviousMenu : picked.code};
        target = picked.item;
    }
    if (target->LunList.empty()) return {kNoLuns};
    auto label = [&](const SDMLun& lun) {
        return base::format("LUN %3d", lun.LunID) + detail_line("Vendor", base::field_text(lun.LunVendorID)) +
               detail_line("Product ID", base::field_text(lun.LunProductID)) +
               details(*target, {PortName, PortId});
    };
    const auto [code, lun] =
        pick_lun(*target, kLunTitle, label, {{"All LUN(s)", gives(kAllLuns)}, return_row(kToSecondLevel)},
                 target_header(&port, target));
    if (code != 0 && code != kAllLuns) return {code};
    return {code, {&port, target, lun}};
}

Picked<TargetPlace> MENU_Display_Select_Luns_From_ALL_HBAS() {
    if (GetMyDeviceList().empty()) return {kNoPorts};
    ItemMenu<TargetPlace> menu(kLunTitle);
    for (const auto& port : GetMyDeviceList()) {
        if (isFCOeHBA(*port) || !port->HasAnswered) continue;
        std::size_t number = 0;
        for (const auto& target : *port->Targets)
            for (SDMLun& lun : target->LunList)
                menu.offer(
                    {port.get(), target.get(), &lun},
                    place_line(*port, *target, number++) + identity_lines(*target) + lun_line(lun) + "\n");
    }
    if (menu.empty()) return {kNoLuns};
    return menu.ask({return_row(kToSecondLevel)}, {});
}

Picked<TargetPlace> MENU_Display_Select_Luns_For_HBA(SDMDevice& port) {
    ItemMenu<TargetPlace> menu(kLunTitle);
    for (const auto& target : *port.Targets)
        for (SDMLun& lun : target->LunList)
            menu.offer({&port, target.get(), &lun},
                       base::format("Device %d", target->DiscTargetProperty.TargetID) +
                           details(*target, {PortName, NodeName, PortId}) + lun_line(lun));
    if (!menu.empty()) return menu.ask({{"Return to Main Menu", gives(kToMainMenu)}}, {});
    say("No fabric attached devices on selected HBA!\n");
    DKMO_GetEnterKeystroke();
    if (input_ended()) throw EndOfInput{};
    return {kNoLuns};
}

Picked<std::string> MENU_Display_Select_Persistent_LUN_Name_For_HBA(SDMDevice& port,
                                                                    const std::vector<std::string>& names,
                                                                    const std::string& title) {
    if (names.empty()) {
        VTCXMenuLogMessage(
            kError, "MENU_Display_Select_Persistent_LUN_Name_For_HBA: No persistent LUN name detected.\n");
        return {kNoNames};
    }
    ItemMenu<std::string> menu(title);
    for (const std::string& name : names) menu.offer(name, name);
    return menu.ask({return_row(kToSecondLevel)}, port_header(&port));
}

}  // namespace menus
