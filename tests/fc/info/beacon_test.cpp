/*
 * Switches the beacon of simulated ports and checks the state that a freshly built device model
 * reports. The fixture's port() discards the old model and builds another, so a state seen after
 * it was kept by the machine and not by the process. The last test stays with one model instead,
 * and counts library calls to see that an unneeded change is not sent.
 */
#include "fc/info/beacon.h"

#include <gtest/gtest.h>

#include "core/model/model.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "port/info/beacon.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

class Beacon : public testing::Test {
  protected:
    // Instances: two ports of an ordinary adapter, two of a family without beacons, and a virtual port.
    static constexpr u32 kPort = 0, kOther = 1, kConverged = 2, kVirtual = 4;

    Beacon() { machine.only({"card4", "card7"}); }
    ~Beacon() override { release_device_model(); }

    // As the next command sees it, in a process of its own.
    SDMDevice* port(u32 instance) {
        // The old model is released here, so pointers from an earlier call must not be used after
        // this one.
        release_device_model();
        machine.restart();
        command = {};
        command.bSilent = true;
        build_device_model();
        return FindDeviceInDeviceListByDeviceNumber(instance);
    }

    // It has to come before installation, which is initialized from its directory.
    Machine machine;
    Installation installation{machine.directory};
};

TEST_F(Beacon, IsSwitchedOverByEachCommand) {
    EXPECT_EQ(SetAdapterBeacon(*port(kPort)), 0);
    EXPECT_EQ(port(kPort)->BeaconControlFlags, SDM_BEACON_ON);
    EXPECT_EQ(port(kOther)->BeaconControlFlags, SDM_BEACON_OFF);
    EXPECT_EQ(SetAdapterBeacon(*port(kPort)), 0);
    EXPECT_EQ(port(kPort)->BeaconControlFlags, SDM_BEACON_OFF);
}

TEST_F(Beacon, SaysWhatKeptItFromChanging) {
    // 243 means that the port has no beacon to switch, whereas 242 reports a library call that
    // failed.
    EXPECT_EQ(SetAdapterBeacon(*port(kVirtual)), 243);
    EXPECT_EQ(SetAdapterBeacon(*port(kConverged)), 243);
    machine.fault("SDUpdateBeaconControl", "fc4", SDM_MAILBOX_FAILED);
    EXPECT_EQ(SetAdapterBeacon(*port(kPort)), 242);
}

TEST_F(Beacon, IsLeftAloneWhenItIsAsWanted) {
    SDMDevice* listed = port(kPort);
    // Only calls made by the update itself may count in the check for an empty record.
    machine.forget_calls();
    EXPECT_EQ(UpdateAdapterBeacon(*listed, SDM_BEACON_OFF), 0u);
    EXPECT_TRUE(machine.calls("SDUpdateBeaconControl").empty());
    EXPECT_EQ(UpdateAdapterBeacon(*listed, SDM_BEACON_ON), 0u);
    u32 state = 0;
    EXPECT_EQ(GetAdapterBeaconStatus(*listed, state), 0u);
    EXPECT_EQ(state, SDM_BEACON_ON);
}

}  // namespace
