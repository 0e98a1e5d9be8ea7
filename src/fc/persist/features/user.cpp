#include "fc/persist/features/user.h"

#include "core/runtime/log.h"
#include "core/runtime/parameters.h"

namespace {

std::size_t row_of(DriverFeature feature) {
    const auto* row = std::ranges::find(User_Feature_Entry, feature, &FeatureName::feature);
    return static_cast<std::size_t>(row - User_Feature_Entry);
}

}  // namespace

std::optional<DriverFeature> ValidateFeatureName(std::string_view name) {
    const auto row = find_parameter(User_Feature_Entry, name);
    return row ? std::optional(User_Feature_Entry[*row].feature) : std::nullopt;
}

bool ValidateFeatureValue(DriverFeature feature, u64 value) {
    return value <= (feature == kFeatureNewOnly ? 2u : 1u);  // 2 is the driver's default, and changes nothing
}

void AddUserFeatureConfig(UserFeatures& wanted, DriverFeature feature, u32 value) {
    VTCXLogMessage(kDebug, "AddUserFeatureConfig: Feature=%s Value=%d",
                   User_Feature_Entry[row_of(feature)].alias, value);
    if (feature == kFeatureBindByPortName || feature == kFeatureBindByPortId) {
        for (DriverFeature other : {kFeatureBindByPortName, kFeatureBindByPortId})
            wanted.values[row_of(other)] = value != 1;
    } else if (value == 1) {
        for (DriverFeature other : {kFeaturePersistentOnly, kFeaturePersistentPlusNew, kFeatureNewOnly})
            wanted.values[row_of(other)] = 0;
    }
    wanted.values.at(row_of(feature)) = value;
}

std::optional<u32> RetrieveSpecificUserFeatureConfigData(const UserFeatures& wanted, DriverFeature feature) {
    return wanted.values.at(row_of(feature));
}

void PrintUserFeatureConfigData(const UserFeatures& wanted) {
    VTCXLogMessage(kDebug, "PrintUserFeatureConfigData: Displaying User Feature Config Parameters ***");
    for (const FeatureName& row : User_Feature_Entry)
        VTCXLogMessage(kDebug, "PrintUserFeatureConfigData: %s (%s): %d", row.name, row.alias,
                       wanted.values[row_of(row.feature)].value_or(-1));
    VTCXLogMessage(kDebug, "PrintUserFeatureConfigData: End Displaying User Feature Config Parameters ***");
}
