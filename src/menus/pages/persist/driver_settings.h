// Driver Settings: which targets the driver presents and how it binds them.
#pragma once
#include "hbacli/driver_features.h"

namespace menus {

struct FeatureRow {
    DriverFeature feature;
    const char* group;  // that begins with it
    const char* label;
};
constexpr FeatureRow kFeatureRows[] = {
    {kFeaturePersistentPlusNew, "Display",
     "Present persistently bound target(s) plus\n       any new target(s) with driver default"},
    {kFeaturePersistentOnly, nullptr, "Present persistently bound target(s) Only"},
    {kFeatureNewOnly, nullptr, "Present targets with driver default"},
    {kFeatureBindByPortName, "Binding", "Bind by World Wide Port Name"},
    {kFeatureBindByPortId, nullptr, "Bind by Port ID"},
};

constexpr char kCommitWarning[] =
    "Warning:\n\n\tYou have requested to commit driver setting changes\n\tof the adapter. All adapters "
    "dependant on "
    "the same\n\tdriver will be affected by the change.\n\n\tDo you want to proceed with the operation? ";

}  // namespace menus
