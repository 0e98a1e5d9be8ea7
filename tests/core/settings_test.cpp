#include "core/runtime/settings.h"

#include <gtest/gtest.h>

// The alias files of existing installations hold these keys.
TEST(Settings, TargetsKeepTheirKeys) {
    base::Wwn port = *base::parse_name<base::Wwn>("20-00-00-AA-BB-CC-DD-EE"),
              target = *base::parse_name<base::Wwn>("50-00-00-00-00-00-00-01");
    EXPECT_EQ(CoreBuildTargetBeaconKey(2, port), "node.agent.target.beacon.2.200000aabbccddee");
    EXPECT_EQ(CoreBuildadDMAKey(port, target), "node.agent.addma.200000aabbccddee.5000000000000001");
}

TEST(Settings, SingleUserModeHoldsChangesBack) {
    for (bool changed : {false, true}) {
        CoreBeginSingleUserMode();
        g_configChange = changed;
        CoreEndSingleUserMode();
        EXPECT_EQ(CoreInSingleUserMode(), 0);
        EXPECT_EQ(g_ForceSingleRefresh, changed);
        EXPECT_EQ(g_configChange, 0);
    }
}
