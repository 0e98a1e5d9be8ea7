#include "nicmgr/hostinfo/drivers.h"

#include <gtest/gtest.h>

#include "tests/support/machine.h"

TEST(InstalledDrivers, EachIsListedOnceWithItsVersion) {
    Machine machine;
    machine.only({"card12", "card13", "card14"});  // R7 has another maker's PCI id
    machine.set("host", "sysname", "VMkernel");
    DriverList drivers;
    EXPECT_TRUE(getCorvaneNicDrivers(drivers));
    getCorvaneFCDrivers(drivers);
    getCorvaneFCDrivers(drivers);
    EXPECT_EQ(drivers, (DriverList{{"cvcnic", "5.3.41"}, {"cva6xxx", "unknown"}}));
}
