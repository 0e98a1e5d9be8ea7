// The driver's features as a user wants them: which targets it presents, and how it tells them apart. The
// command line and the menus fill the same table.
#pragma once
#include <array>
#include <optional>
#include <string_view>

#include "base/types.h"
#include "hbacli/driver_features.h"

struct FeatureName {
    const char *name, *alias;
    DriverFeature feature;
};
inline constexpr FeatureName User_Feature_Entry[] = {
    {"PersistentOnly", "PO", kFeaturePersistentOnly},
    {"PersistentPlusNew", "PN", kFeaturePersistentPlusNew},
    {"BindWWPN", "BW", kFeatureBindByPortName},
    {"BindPortID", "BP", kFeatureBindByPortId},
    {"NewOnly", "NO", kFeatureNewOnly},
};

struct UserFeatures {
    std::array<std::optional<u32>, std::size(User_Feature_Entry)> values;  // by row; nothing: not given
    bool new_only_named = false;  // on the command line, and not only turned off by its neighbours
};

std::optional<DriverFeature> ValidateFeatureName(std::string_view name);  // or alias
bool ValidateFeatureValue(DriverFeature feature, u64 value);

// Sets a value, and turns off what it excludes.
void AddUserFeatureConfig(UserFeatures& wanted, DriverFeature feature, u32 value);
std::optional<u32> RetrieveSpecificUserFeatureConfigData(const UserFeatures& wanted, DriverFeature feature);

void PrintUserFeatureConfigData(const UserFeatures& wanted);  // to the log
