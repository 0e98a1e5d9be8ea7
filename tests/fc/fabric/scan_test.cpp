// The scans that no command asks for.
#include <thread>

#include "core/model/database.h"
#include "core/model/polling.h"
#include "core/runtime/settings.h"
#include "fc/fabric/topology/lists.h"
#include "hbacli/commands.h"
#include "tests/support/host_with_ports.h"

namespace {

struct Scan : HostWithPorts {
    Scan() { machine.only({"card5"}); }
};

TEST_F(Scan, IsPartOfARebuildWhileTheOptionIsOn) {
    port();
    CoreReinitializeDevices(1);
    // The option has not been set yet, so a rebuild must not send a single CT command.
    EXPECT_TRUE(machine.calls("HBA_SendCTPassThruV2").empty());

    VTCXSetFabricScanningOption(1);
    CoreReinitializeDevices(1);
    EXPECT_EQ(BuildSwitchOnlyTopology().size(), 1u);
    machine.set("fc6", "state", "2");
    CoreReinitializeDevices(1);
    EXPECT_EQ(CopyHostTopology().at(0).type, kHbaElement) << "nothing stays of the old picture";
}

TEST_F(Scan, ComesBeforeTheFirstPollOfAnAgentsThread) {
    VTCXOSSInitialize(0, nullptr);
    VTCXSetFabricScanningOption(1);
    std::thread agent(CorePollingLoop);
    // The first SDGetAen call shows that polling has begun, by which time the scan must be done.
    // The wait gives up after 20000 sleeps of a millisecond, at least twenty seconds.
    for (int tries = 0; tries < 20000 && machine.calls("SDGetAen").empty(); ++tries)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    // The loop has to be told to stop before the join, which would otherwise wait forever.
    OSSStopCorePollingLoop();
    agent.join();
    EXPECT_EQ(BuildSwitchOnlyTopology().size(), 1u);
}

}  // namespace
