// The features of a port's driver, which all its adapters share: `-fg` and `-fs`.
#pragma once
#include <vector>

#include "fc/persist/binding/change.h"
#include "fc/persist/features/user.h"

using FeatureList = std::vector<FEATURE_GET_ENTRY>;
std::optional<FeatureList> GetFeatures(const SDMDevice& port);
u32 GetFeatureConfig(const SDMDevice& port, DriverFeature feature);  // 0 when the driver does not tell

// The whole report, text or XML; and the section of an open document.
int GetHBAFeatureList(SDMDevice& port);
void XML_EmitHBAFeatureList(const SDMDevice& port, const FeatureList& features);

// Makes the user's table say what the driver has. When that cannot be read he is told, and the table stays.
enum class FeatureValues { kDefault, kCurrent };
int PopulateUserFeaturesTable(const SDMDevice& port, FeatureValues which, UserFeatures& wanted);

// What the driver is to be told: the user's values, and for the others its own.
using FeatureRequest = std::vector<FEATURE_SET_ENTRY>;
int UpdateFeatureFromUser(const SDMDevice& port, const UserFeatures& wanted, FeatureRequest& request);
void PrintFeatureConfigTable(SDMDevice& port, const FeatureRequest& request);
void PrintHBAFeatureSetList(const FeatureRequest& request);

// Bindings by name mean nothing to a driver that binds by port id. Nothing when the driver does not tell.
std::optional<bool> changes_to_port_ids(const SDMDevice& port, const UserFeatures& wanted);

int SetHBAFeatureList(const SDMDevice& port, const UserFeatures& wanted);
// The same; but with a change to port ids all adapters of the driver lose their bindings, and new targets are
// let in.
int commit_features(const SDMDevice& port, UserFeatures wanted, LunsAfterwards luns);
