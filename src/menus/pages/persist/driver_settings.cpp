// Driver Settings: which targets the driver presents and how it binds them. Behind it the older pages, with
// one for each feature, which only host programs open.
#include "core/runtime/per_command.h"
#include "fc/persist/features/driver.h"
#include "hbacli/persist_menus.h"
#include "menus/pages/pages.h"
#include "menus/pages/persist/common.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Driver Settings Menu";

constexpr char kCommitWarning[] =
    "Warning:\n\n\tYou have requested to commit driver setting changes\n\tof the adapter. All adapters "
    "dependant on "
    "the same\n\tdriver will be affected by the change.\n\n\tDo you want to proceed with the operation? ";
constexpr char kPortIdWarning[] =
    "Warning:\n\n\tYou have requested to change from bind by world wide port name\n\tto bind by port id. All "
    "existing "
    "persistent binding information\n\twill be deleted from the current host. To avoid the LUN being "
    "disabled\n"
    "\twithout a way to enable them, the 'Present targets that are persistently\n\tbound plus any new "
    "target(s) found' "
    "settings will be enabled.\n\tAlso after this option is set, Selective LUN will be disabled.\n\n"
    "\tDo you want to proceed with the operation?\n";

constexpr struct Row {
    DriverFeature feature;
    const char* group;  // that begins with it
    const char* label;
    // Of the older pages.
    const char *title, *name;
    DriverFeature instead;  // is turned on when it is disabled
} kRows[] = {
    {kFeaturePersistentPlusNew, "Display",
     "Present persistently bound target(s) plus\n       any new target(s) with driver default",
     "Set Features: Enable/Disable Persistently Bind Plus Any New Target", "Persistent Plus New",
     kFeaturePersistentOnly},
    {kFeaturePersistentOnly, nullptr, "Present persistently bound target(s) Only",
     "Set Features: Enable/Disable Persistently Bind Only", "Persistent Only", kFeaturePersistentPlusNew},
    {kFeatureNewOnly, nullptr, "Present targets with driver default", "Set Features: Enable/Disable New Only",
     "New Only", kFeaturePersistentPlusNew},
    {kFeatureBindByPortName, "Binding", "Bind by World Wide Port Name",
     "Set Features: Enable/Disable Bind by World Wide Port Name", "Bind by World Wide Port Name",
     kFeatureBindByPortId},
    {kFeatureBindByPortId, nullptr, "Bind by Port ID",
     "Set Features Configuration: Enable/Disable Bind by Port ID", "Bind by Port ID", kFeatureBindByPortName},
};

// Only what was chosen is committed: the rest may have changed since the page found it.
struct Pending {
    SDMDevice& port;
    UserFeatures found = {}, wanted = {};
    bool changed = false;

    void forget() {
        wanted = {};
        PopulateUserFeaturesTable(port, FeatureValues::kCurrent, found);
    }
    bool is_on(DriverFeature feature) const {
        const auto chosen = RetrieveSpecificUserFeatureConfigData(wanted, feature);
        return (chosen ? chosen : RetrieveSpecificUserFeatureConfigData(found, feature)) == 1u;
    }
    bool differs() const {
        return std::ranges::any_of(kRows, [&](const Row& row) {
            return RetrieveSpecificUserFeatureConfigData(wanted, row.feature) == 1u &&
                   GetFeatureConfig(port, row.feature) != 1;
        });
    }
};

int commit(Pending& pending) {
    if (!pending.changed) return say_and_wait(kNoChanges, kStay);
    if (GetConfirmation(kCommitWarning) != kYes) {
        pending.changed = false;
        pending.forget();
        return kStay;
    }
    if (!pending.differs()) return say_and_wait(kNoChanges, kStay);
    if (changes_to_port_ids(pending.port, pending.wanted) && GetConfirmation(kPortIdWarning) != kYes) {
        pending.forget();
        return kStay;
    }
    if (commit_features(pending.port, pending.wanted, LunsAfterwards::kNone) == kSuccess) pending.forget();
    pending.changed = false;
    wait_for_enter();
    return kStay;
}

int MENU_Display_DriverSettings(Pending& pending) {
    constexpr char kLine[] = "    -----------------------\n";
    constexpr int kCommit = 1;
    Picker<DriverFeature> picker(kTitle);
    auto numbered = [&](const std::string& label) {
        return base::format("    %d: %s\n", picker.next_number(), label.c_str());
    };
    for (const Row& row : kRows) {
        if (row.feature == kFeatureNewOnly && !has_failover_driver(pending.port)) continue;
        if (row.group) picker.show(kLine + base::format("    Target: %s Options\n", row.group) + kLine);
        picker.offer(row.feature,
                     numbered(row.label + std::string(pending.is_on(row.feature) ? " (Current)" : "")));
    }
    picker.offer_code(kCommit, numbered("Commit Changes"));
    picker.offer_code(kToPreviousMenu, numbered("Return to Previous Menu"));

    const auto [code, feature] = picker.ask(Complaint::kWithoutLineEnd);
    if (code != 0) return code == kCommit ? commit(pending) : code;
    AddUserFeatureConfig(pending.wanted, feature, 1);
    pending.changed = true;
    return kStay;
}

int page_of(SDMDevice* port) {
    Pending pending{*port};
    pending.forget();
    PrintUserFeatureConfigData(pending.found);
    return until_way_back([&] { return MENU_Display_DriverSettings(pending); });
}

// A host program calls the older pages one by one: their choices wait here.
PerCommand<UserFeatures> chosen;

int enable_or_disable(const Row& row) {
    const Menu menu = {
        row.title,
        {{"Enable"}, {"Disable"}, {"Return to Set Features Configuration Menu", gives(kToPreviousMenu)}}};
    int answer = 0;
    while ((answer = MENU_Display(menu)) == kToMainMenu) complain(Complaint::kWithoutLineEnd);
    if (answer == kToPreviousMenu) return answer;
    AddUserFeatureConfig(*chosen, answer == 1 ? row.feature : row.instead, 1);
    say(row.name + std::string(answer == 1 ? " Enabled.\n\n" : " Disabled.\n\n"));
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
    for (const Row& row : kRows) menu.items.push_back({row.label, [&row] { return enable_or_disable(row); }});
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
    return exported_page(
        [=] { return enable_or_disable(*std::ranges::find(kRows, feature, &Row::feature)); });
}

}  // namespace

int FEATURE_MENU_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional(kTitle, kNoEngines, false, true); },
                           page_of);
}

}  // namespace menus

using namespace menus;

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
