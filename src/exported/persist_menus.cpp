#include "hbacli/persist_menus.h"

#include "core/model/ports.h"
#include "core/runtime/at_work.h"
#include "core/runtime/per_command.h"
#include "fc/persist/features/driver.h"
#include "fc/persist/luns/display.h"
#include "hbacli/menus.h"
#include "menus/pages/pages.h"
#include "menus/pages/persist/bindings.h"
#include "menus/pages/persist/driver_settings.h"

using namespace menus;

// Driver features.

namespace {

// In place of the one that is disabled, another is turned on.
constexpr struct FeaturePage {
    DriverFeature feature;
    const char *title, *name;
    DriverFeature instead;
} kFeaturePages[] = {
    {kFeaturePersistentPlusNew, "Set Features: Enable/Disable Persistently Bind Plus Any New Target",
     "Persistent Plus New", kFeaturePersistentOnly},
    {kFeaturePersistentOnly, "Set Features: Enable/Disable Persistently Bind Only", "Persistent Only",
     kFeaturePersistentPlusNew},
    {kFeatureNewOnly, "Set Features: Enable/Disable New Only", "New Only", kFeaturePersistentPlusNew},
    {kFeatureBindByPortName, "Set Features: Enable/Disable Bind by World Wide Port Name",
     "Bind by World Wide Port Name", kFeatureBindByPortId},
    {kFeatureBindByPortId, "Set Features Configuration: Enable/Disable Bind by Port ID", "Bind by Port ID",
     kFeatureBindByPortName},
};

// A host program calls the older pages one by one: their choices wait here.
PerCommand<UserFeatures> chosen;

int enable_or_disable(DriverFeature feature) {
    const FeaturePage& page = *std::ranges::find(kFeaturePages, feature, &FeaturePage::feature);
    const Menu menu = {
        page.title,
        {{"Enable"}, {"Disable"}, {"Return to Set Features Configuration Menu", gives(kToPreviousMenu)}}};
    int answer = 0;
    while ((answer = MENU_Display(menu)) == kToMainMenu) complain(Complaint::kWithoutLineEnd);
    if (answer == kToPreviousMenu) return answer;
    AddUserFeatureConfig(*chosen, answer == 1 ? feature : page.instead, 1);
    say(page.name + std::string(answer == 1 ? " Enabled.\n\n" : " Disabled.\n\n"));
    return kToPreviousMenu;
}

int display_chosen(SDMDevice& port) {
    FeatureRequest request;
    const int status = UpdateFeatureFromUser(port, *chosen, request);
    PrintFeatureConfigTable(port, request);
    return status;
}

int choose_defaults(SDMDevice& port) {
    *chosen = {};
    PopulateUserFeaturesTable(port, FeatureValues::kDefault, *chosen);
    say("\nRestoring default settings ..., done.\n");
    return kSuccess;
}

int choose_features(SDMDevice&) {
    Menu menu = {"Features Configuration Menu", {}};
    for (const FeatureRow& row : kFeatureRows)
        menu.items.push_back({row.label, [&row] { return enable_or_disable(row.feature); }});
    menu.items.push_back(return_row(kToMainMenu));
    for (;;)
        if (const int code = MENU_Display(menu); code != kToPreviousMenu) return code;
}

int commit_chosen(SDMDevice& port) {
    for (;;) {
        const int answer = MENU_Display({kCommitWarning, {{"Yes"}, {"No"}}, Complaint::kNone});
        if (answer == kYes) SetHBAFeatureList(port, *chosen);
        if (answer != kToMainMenu) return answer == kYes ? kToSecondLevel : kToPreviousMenu;
    }
}

int configure_features(SDMDevice& port) {
    auto row = [&](const char* label, int (*page)(SDMDevice&)) -> MenuItem {
        return {label, [&port, page] {
                    page(port);
                    return kStay;
                }};
    };
    const Menu menu = {"Configure Features",
                       {row("Display Current Configuration", display_chosen),
                        row("Restore Features to Default", choose_defaults),
                        row("Configure Features", choose_features),
                        row("Commit Changes", commit_chosen),
                        {"Return to Previous Menu", FEATURE_MENU_Display}}};
    return until_way_back([&] { return MENU_Display(menu); });
}

int for_host(SDMDevice* port, int (*page)(SDMDevice&)) {
    return exported_page([=] { return port ? page(*port) : report_no_adapters(); });
}

int for_host(DriverFeature feature) {
    return exported_page([=] { return enable_or_disable(feature); });
}

}  // namespace

int SetHBAFeatureListFromMenu(SDMDevice* port) {
    return for_host(port, [](SDMDevice& given) { return say_and_wait("", configure_features(given)); });
}
int SelectAndSetFeatures(SDMDevice* port) { return for_host(port, configure_features); }
int DisplayCurrentConfigVariables(SDMDevice* port) { return for_host(port, display_chosen); }
int RestoreConfigVariablesToDefault(SDMDevice* port) { return for_host(port, choose_defaults); }
int ConfigureFeatureOptions(SDMDevice* port) { return for_host(port, choose_features); }
int StartSetFeaturesFromMenu(SDMDevice* port) { return for_host(port, commit_chosen); }
int ApplyChangesToConfiguration(SDMDevice* port) { return StartSetFeaturesFromMenu(port); }

int EnableDisablePersistentPlusNew() { return for_host(kFeaturePersistentPlusNew); }
int EnableDisablePersistentOnly() { return for_host(kFeaturePersistentOnly); }
int EnableDisableNewOnly() { return for_host(kFeatureNewOnly); }
int EnableDisableBindByWorldWidePortName() { return for_host(kFeatureBindByPortName); }
int EnableDisableBindByPortID() { return for_host(kFeatureBindByPortId); }

// Bindings.

namespace {

int on_picked_port(const std::function<int(SDMDevice& port)>& run) {
    const auto [code, port] = MENU_Display_Select_PhysicalHBA_Or_ALL(kBindingTitle, false);
    return port ? run(*port) : code;
}

int bind_picked_ports() {
    return for_each_picked(
        [] { return MENU_Display_Select_HBA_Or_ALL("Target Persistent Binding Menu (Auto Configure)"); },
        bind_everything);
}

}  // namespace

int UnbindTargetPersistBindingMenu() {
    return exported_page([] {
        const Menu menu = {
            kBindingTitle,
            {{"Unbind a Specific Target", [] { return on_picked_port(UnbindSingleTargetMenu); }},
             {"Unbind All Targets", [] { return UnbindAllTargets(nullptr); }},
             return_row()},
            Complaint::kWithLineEnd};
        return until_way_back([&] { return MENU_Display(menu); });
    });
}

int SetTargetPersistBindMenu() {
    return exported_page([] {
        auto bind_one = [] {
            return on_picked_port([](SDMDevice& port) { return SetTargetPersistentBinding(port); });
        };
        const Menu menu = {kBindingTitle,
                           {{"Bind Individual Target", bind_one},
                            {"Bind All Target(s)", bind_picked_ports},
                            {"Return to Target Persistent Binding Menu", gives(kToSecondLevel)}},
                           Complaint::kWithLineEnd};
        for (;;)
            if (const int code = MENU_Display(menu); code != kToPreviousMenu) return code;
    });
}

int AutoConfigureTargetPersistBindingPerHBA(SDMDevice*) { return exported_page(bind_picked_ports); }

int SetTargetPersistentBindingOld() {
    return exported_page([] {
        return on_picked_port([](SDMDevice& port) { return SetTargetPersistentBinding(port, false); });
    });
}

// Pickers.

namespace {

Picked<SDMTarget*> pick_for_host(SDMDevice& port, TargetBinding& chosen) {
    BindingList list;
    load_bindings(port, list);
    const auto picked = pick_with_bindings(port, list, "Select a Target:", {return_row()});
    if (!picked.item) return picked;
    const TargetItem* binding = SearchTargetInTargetItemList(list, item_of(*picked.item));
    picked.item->node().store(chosen.NodeName);
    picked.item->port().store(chosen.PortName);
    picked.item->port_id().store(chosen.PortId);
    chosen.TargetId = binding ? binding->id : picked.item->DiscTargetProperty.TargetID;
    return picked;
}

std::string state_line(std::optional<bool> selected) {
    if (selected == false) return detail_line("Curren", "Disabled");  // as it always was
    return detail_line("Current", selected ? "Enabled" : "Unknown");
}

}  // namespace

int MENU_Display_Select_Targets_For_Binding_On_HBA(SDMDevice* port, TargetBinding* target) {
    return exported_page([=] {
        if (!port || !target) return -1;
        const auto picked = pick_for_host(*port, *target);
        return picked.item ? static_cast<int>(port->Targets->size()) : picked.code;
    });
}

int MENU_Display_Select_Luns_For_HBA_Via_Targets(SDMDevice* port, TargetBinding* chosen, uint16_t* lun) {
    return exported_page([=] {
        if (!port || !chosen || !lun) return -1;
        if (GetFeatureConfig(*port, kFeatureBindByPortId) != 0)
            return say_and_wait(kBindsByPortId, kToPreviousMenu);
        const auto [code, target] = pick_for_host(*port, *chosen);
        if (!target) return code;
        if (target->LunList.empty()) return kNoLuns;
        LunTable stored;
        stored.read(*port, kStored);
        auto label = [&](const SDMLun& one) {
            return lun_label(*target, one) +
                   state_line(retrieveLunDataSpecificTargetSpecificLunOnMenu(stored, *target, one.LunID));
        };
        const auto picked = pick_lun(*target, "Selective LUN - Select LUN Number", label, {return_row()}, {});
        if (picked.code != 0) return picked.code;
        *lun = picked.item->LunID;
        return static_cast<int>(target->LunList.size());
    });
}

int MENU_Display_Select_HBA_For_SelectiveLUN(SDMDevice** port) {
    const AtWork scope;
    if (!scope) return 0;
    if (!port || GetMyDeviceList().size() != 1 || !GetMyDeviceList().front()->HasAnswered)
        return MENU_Display_Select_HBA_By_NUM_WWPN(port, "Select an HBA port:");
    *port = GetMyDeviceList().front().get();
    return 1;
}

int MENU_HandleBackToPreviousMenuAndSave() { return -14; }
