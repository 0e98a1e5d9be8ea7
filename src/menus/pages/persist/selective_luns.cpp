// Selective LUNs: which LUNs of its bound targets a port may use.
#include "core/driver/binding.h"
#include "core/model/ports.h"
#include "fc/persist/features/driver.h"
#include "fc/persist/luns/change.h"
#include "fc/persist/luns/display.h"
#include "menus/frame/headers.h"
#include "menus/pages/pages.h"
#include "menus/pages/persist/common.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Selective LUNs Menu";
constexpr char kDisplayTitle[] = "Selective LUN Menu (Display)";
constexpr char kConfigurationTitle[] = "Selective LUN Menu (Configuration)";

constexpr char kNotPermitted[] =
    "Configuration not permitted.\nDevice(s) either not present or not persistently bound (HBA %u)!\n";
constexpr char kNotPresent[] =
    "Device or persistent binding entry not present on selected HBA (Instance %u)!";

constexpr int kToTargets = -19;  // from the LUNs of one
constexpr int kEnable = 1, kDisable = 2, kBack = 3;
const Menu kConfiguration = {kConfigurationTitle, {{"Enable"}, {"Disable"}, return_row()}};

// Empty, and the user has been told, when the port has none.
BindingList bindings_or(const char* complaint, const SDMDevice& port) {
    BindingList list;
    load_bindings(port, list);
    if (list.items.empty()) say_and_wait(about(port, complaint), kStay);
    return list;
}

// Asks for the target, unless there is one already, and for one of its LUNs or kAllChosen.
Picked<SDMLun*> MENU_Display_SelectiveLuns_Via_Targets_in_HBA(SDMDevice& port, const BindingList& list,
                                                              SDMTarget*& target, const char* title) {
    if (!list.by_port_name) return {say_and_wait(kBindsByPortId, kToPreviousMenu)};
    if (!target) {
        const auto picked = pick_with_bindings(port, list, title, {return_row()});
        if (!picked.item) return {picked.code};
        if (picked.item->LunList.empty()) return {kNoLuns};
        target = picked.item;
    }
    auto label = [&](const SDMLun& lun) { return lun_label(*target, lun); };
    return pick_lun(*target, title, label, {{"All LUNs", gives(kAllChosen)}, return_row(kToTargets)},
                    port_header(&port));
}

int ViewALun(SDMDevice& port) {
    const BindingList list = bindings_or(kNotPresent, port);
    if (list.items.empty()) return kToPreviousMenu;
    for (SDMTarget* target = nullptr;;) {
        const auto [code, lun] =
            MENU_Display_SelectiveLuns_Via_Targets_in_HBA(port, list, target, kDisplayTitle);
        if (is_way_back(code) || code == kToTargets) return code;
        if (code == kNoTargets) return say_and_wait(about(port, kNotPresent), kToPreviousMenu);
        if (code == kAllChosen) retrieveLunDataSpecificTarget(port, target->node(), target->port());
        if (code == 0)
            retrieveLunDataSpecificTargetSpecificLun(port, target->node(), target->port(), lun->LunID);
        wait_for_enter();
    }
}

int ViewAllLuns(SDMDevice& port) {
    if (!bindings_or(kNotPermitted, port).items.empty()) shows([&] { retrieveLunDataAll(port); })();
    return kToPreviousMenu;
}

bool wants_commit(SDMDevice& port) {
    return any_number_for({"Select more LUN(s)? ", {{"Select More"}, {"Commit Changes"}}},
                          port_header(&port)) == 2;
}

// `requests` outlives a return to the targets, so that one commit can change several.
int EnableDisableThisLun(SDMDevice& port, LunItems& requests) {
    const BindingList list = bindings_or(kNotPermitted, port);
    if (list.items.empty()) return kToPreviousMenu;
    for (SDMTarget* target = nullptr;;) {
        const auto [code, lun] =
            MENU_Display_SelectiveLuns_Via_Targets_in_HBA(port, list, target, kConfigurationTitle);
        if (is_way_back(code) || code == kToTargets) return code;
        if (!target) return say_and_wait("No fabric attached devices on selected HBA!\n", kToPreviousMenu);

        const bool all = code == kAllChosen;
        const int row = read_row(kConfiguration,
                                 lun_header(&port, target, all ? std::nullopt : std::optional(lun->LunID)));
        if (row == 0) return kToMainMenu;
        if (row == kBack) requests.clear();
        if (row < 0 || row > kBack) complain(Complaint::kWithoutLineEnd);
        if (row != kEnable && row != kDisable) continue;

        if (all)
            return shows(
                [&] { saveLunDataSpecificTarget(port, target->node(), target->port(), row == kEnable); })();
        AddLunItemToList(requests, {target->node(), target->port(), lun->LunID, row == kEnable});
        if (!wants_commit(port)) continue;
        saveLunDataSpecificTargetSpecificLun(port, requests);
        wait_for_enter();
        return kToPreviousMenu;
    }
}

int EnableDisableAllLuns(SDMDevice& port) {
    if (bindings_or(kNotPermitted, port).items.empty()) return kToPreviousMenu;
    const int row = MENU_DisplayMenuWithLUN(&port, nullptr, std::nullopt, kConfiguration);
    if (is_way_back(row)) return row;
    return say_and_wait(
        saveLunDataAll(port, row == kEnable) == kSuccess ? "" : "LUN configuration not added!\n", kStay);
}

int display_page(SDMDevice& port) {
    const Menu menu = {kDisplayTitle,
                       {{"Details View", [&] { return as_subpage([&] { return ViewALun(port); }); }},
                        {"General View", [&] { return as_subpage([&] { return ViewAllLuns(port); }); }},
                        return_row()}};
    return as_subpage([&] { return MENU_DisplayMenuWithHBA(&port, menu); });
}

int manual_page(SDMDevice& port) {
    LunItems requests;
    return as_subpage([&] { return EnableDisableThisLun(port, requests); });
}

int Selectiveluns_MainMenu(SDMDevice* port) {
    if (!binds_by_port_name(*port)) return say_and_wait(kBindsByPortId, kStay);
    if (bindings_or(kNotPermitted, *port).items.empty()) return kStay;
    const Menu menu = {
        kTitle,
        {{"Display LUN Configuration", [=] { return display_page(*port); }},
         {"Manual Configure LUNs", [=] { return manual_page(*port); }},
         {"Auto Configure LUNs", [=] { return as_subpage([=] { return EnableDisableAllLuns(*port); }); }},
         return_row()}};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(port, menu); });
}

}  // namespace

int SELECTIVE_LUNS_MENU_Display() {
    if (driver_refuses_changes()) return kToPreviousMenu;
    return for_each_picked([] { return MENU_Display_HBA_Optional(kTitle, kNoEngines, false, true); },
                           Selectiveluns_MainMenu);
}

}  // namespace menus
