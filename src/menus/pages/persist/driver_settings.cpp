#include "menus/pages/persist/driver_settings.h"

#include "fc/persist/features/driver.h"
#include "menus/pages/pages.h"
#include "menus/pages/persist/common.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Driver Settings Menu";

constexpr char kPortIdWarning[] =
    "Warning:\n\n\tYou have requested to change from bind by world wide port name\n\tto bind by port id. All "
    "existing "
    "persistent binding information\n\twill be deleted from the current host. To avoid the LUN being "
    "disabled\n"
    "\twithout a way to enable them, the 'Present targets that are persistently\n\tbound plus any new "
    "target(s) found' "
    "settings will be enabled.\n\tAlso after this option is set, Selective LUN will be disabled.\n\n"
    "\tDo you want to proceed with the operation?\n";

// Only what was chosen is committed: the rest may change while the page is open.
struct Pending {
    SDMDevice& port;
    UserFeatures wanted = {};
    bool changed = false;

    bool is_on(DriverFeature feature) const {
        const auto chosen = RetrieveSpecificUserFeatureConfigData(wanted, feature);
        return (chosen ? *chosen : GetFeatureConfig(port, feature)) == 1;
    }
    bool differs() const {
        return std::ranges::any_of(kFeatureRows, [&](const FeatureRow& row) {
            return RetrieveSpecificUserFeatureConfigData(wanted, row.feature) == 1u &&
                   GetFeatureConfig(port, row.feature) != 1;
        });
    }
};

int commit(Pending& pending) {
    if (!pending.changed) return say_and_wait(kNoChanges, kStay);
    if (GetConfirmation(kCommitWarning) != kYes) {
        pending.changed = false;
        pending.wanted = {};
        return kStay;
    }
    if (!pending.differs()) return say_and_wait(kNoChanges, kStay);
    if (changes_to_port_ids(pending.port, pending.wanted) == true &&
        GetConfirmation(kPortIdWarning) != kYes) {
        pending.wanted = {};
        return kStay;
    }
    if (commit_features(pending.port, pending.wanted, LunsAfterwards::kNone) == kSuccess) {
        pending.changed = false;
        pending.wanted = {};
    }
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
    for (const FeatureRow& row : kFeatureRows) {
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
    UserFeatures found;
    PopulateUserFeaturesTable(*port, FeatureValues::kCurrent, found);  // tells when they cannot be read
    PrintUserFeatureConfigData(found);
    return until_way_back([&] { return MENU_Display_DriverSettings(pending); });
}

}  // namespace

int FEATURE_MENU_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional(kTitle, kNoEngines, false, true); },
                           page_of);
}

}  // namespace menus
