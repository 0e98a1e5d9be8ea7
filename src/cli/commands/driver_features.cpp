// -fg and -fs: which targets the driver presents, and how it tells them apart.
#include "cli/commands.h"
#include "core/runtime/log.h"
#include "fc/persist/features/driver.h"

namespace {

constexpr unsigned kRefuses = kForeignDrivers | kVirtualPorts;

Parsed parse_display() {
    if (word_count() < 3) return refuse(kOptionValueUnrecognized, kUnrecognized);
    if (auto bad = parse_one_hba(word(2))) return *bad;
    if (!is_one_of(word(3), {"info", "view"})) return refuse_word(kOptionValueUnrecognized, word(3));
    return inspect({.port = GetHBAFeatureList, .refuses = kRefuses, .only_shows = true});
}

Refusal ParseFeatureParameter(const std::string& name, const std::string& text, UserFeatures& wanted) {
    const auto row = find_parameter(User_Feature_Entry, name);
    VTCXLogMessage(kDebug, "ParseFeatureParameter: paramIndex=%d value=%s", row ? static_cast<int>(*row) : -1,
                   text.c_str());
    const auto feature = ValidateFeatureName(name);
    const auto value = is_one_of(text, {"Enable", "Disable"})
                           ? std::optional<u64>(base::same_word(text, "Enable"))
                           : base::parse_number(text);
    if (!feature || !value || !ValidateFeatureValue(*feature, *value))
        return refuse(kDriverSettingInvalid, "Invalid driver parameter settings!");
    AddUserFeatureConfig(wanted, *feature, static_cast<u32>(*value));
    wanted.new_only_named |= feature == kFeatureNewOnly;
    return {};
}

Parsed parse_change() {
    if (word_count() < 4 || word_count() % 2 != 0) return refuse_missing_input();
    if (auto bad = parse_one_hba(word(2))) return *bad;
    UserFeatures wanted;
    if (auto bad = read_pairs(
            3, [&](auto& name, auto& value) { return ParseFeatureParameter(name, value, wanted); }))
        return *bad;
    auto commit = [=](SDMDevice& port) { return commit_features(port, wanted, LunsAfterwards::kAsTheyAre); };
    return choose({.port = commit, .refuses = kRefuses});
}

constexpr char DrvFeatureUsage[] = R"(   -fg <hba instance>|<hba wwpn> view|info
                     - Displays the driver settings.
   -fs <hba instance>|<hba wwpn> {<param name>|<param alias> <param value>}
                     - Changes the driver settings (see Table 3).
)";

constexpr char DrvFeatureUsage2[] = R"(Driver settings apply to all HBAs of the driver, from its next start.
Only BP 1 and BW 0 remove persistent bindings: all of the driver's, when it
has bound by port name. As none is left then, PN is set to 1.
)";

constexpr char DriverFeatureTable[] = R"(Table 3: Driver Settings
   Parameter Name     Alias  Value
   PersistentOnly     PO     0,1
   PersistentPlusNew  PN     0,1
   BindWWPN           BW     0,1
   BindPortID         BP     0,1
)";

void DisplayFeaturesSettingsUsage() {
    print_page(std::string(R"(Driver Settings.
USAGE:
      tsxadm -fg <hba instance>|<hba wwpn> view|info
      tsxadm -fs <hba instance>|<hba wwpn> {<param name>|<param alias>
             <param value>}

   Parameter Name     Alias  Value  The driver
   PersistentOnly     PO     0,1    presents bound targets only
   PersistentPlusNew  PN     0,1    presents bound targets and new ones
   NewOnly            NO     0,1    presents by its defaults (failover driver)
   BindWWPN           BW     0,1    binds by port name
   BindPortID         BP     0,1    binds by port ID

)") + DrvFeatureUsage2);
}

constexpr Page kPage = {Topic::DriverSettings, DisplayFeaturesSettingsUsage};
constexpr Command kCommands[] = {
    {.words = {"-fg"}, .parse = parse_display, .page = kPage},
    {.words = {"-fs"}, .parse = parse_change, .page = kPage},
};

constexpr char kGate[] = "ENABLE_DRIVER_SETTINGS";  // of the listing alone
constexpr UsageLines kUsage[] = {
    {Listed::DriverSettings, DrvFeatureUsage, kGate},
    {Listed::DriverSettingsTable, DrvFeatureUsage2, kGate},
    {Listed::DriverSettingsTable, DriverFeatureTable, kGate},
};

}  // namespace

const Subject kDriverFeatureCommands = {kCommands, kUsage};
