#include "core/model/version_gates.h"
#include "menus/generations.h"
#include "port/targets/beacon_list.h"
#include "port/targets/target_display.h"
#include "tests/support/host_with_ports.h"

namespace {

using Targets = HostWithPorts;

TEST_F(Targets, AreFoundInTheFirstOrTheLastPortThatSeesThem) {
    machine.only({"card4"});
    SDMDevice &first = port(0), &second = *FindDeviceInDeviceListByDeviceNumber(1);
    const base::Wwn node = name_of("T1", "wwnn"), disk = name_of("T1"), tape = name_of("T3");
    EXPECT_EQ(FindTargetInAllDeviceList(disk), first.Targets->find(disk));
    EXPECT_EQ(FindTarget(node, disk), second.Targets->find(disk));
    EXPECT_EQ(FindTargetInTargetListByWWNN(first, node), FindFirstTargetFromDevice(first));
    EXPECT_EQ(FindWhichHBAConnected(first, name_of("T3", "wwnn"), tape), &first);
    EXPECT_EQ(FindWhichHBAConnected(second, name_of("T3", "wwnn"), tape), nullptr);
    EXPECT_EQ(GetTotalTargetCount(), 4 + 2 + 1 + 1);
    (*first.Targets)[0]->LunList.clear();
    EXPECT_EQ(FindFirstTargetFromDevice(first), nullptr);
}

TEST_F(Targets, FollowANewPortIdButTakeNoOtherTargetsNames) {
    machine.only({"card4"});
    SDMDevice& listed = port();
    const base::Wwn second = name_of("T2"), tape = name_of("T3");
    machine.set("T3", "portid", "01-77-00");
    EXPECT_EQ(base::to_text(FindTargetInTargetListByWWPN(listed, tape)->port_id()), "01-77-00");
    machine.remove("T1");
    EXPECT_EQ(FindTargetInTargetListByWWPN(listed, second)->port(), second);
}

TEST_F(Targets, OfTheBeaconListAreChangedForTheirPortAlone) {
    machine.only({"card4"});
    SDMDevice &first = port(0), &second = *FindDeviceInDeviceListByDeviceNumber(1);
    const base::Wwn disk = name_of("T1");
    AddTargetToBeaconTargetList(&first, disk, "muchtoolongword", 0);
    AddTargetToBeaconTargetList(&second, disk, "4", 1);
    UpdateEntryInBeaconTargetList(&second, disk, "16");
    EXPECT_EQ(FindTargetInBeaconList(disk)->option_text, "muchtoo");
    DeleteBeaconEntryInBeaconTargetList(disk);
    EXPECT_EQ(FindTargetInBeaconList(disk)->option_value, 0x16u);
    release_device_model();
    EXPECT_EQ(CountTargetInBeaconList(), 0);
}

TEST_F(Targets, ShowTheirLinkSpeedWhereTheChipHasOne) {
    machine.only({"card1", "card8"});
    machine.set("T1", "speed", "0x16");
    EXPECT_NE(printed_by([&] {
                  EXPECT_EQ(display_targets(port(1), TargetForm::LinkSpeed), 0);
              }).find("Adaptive Data Delivery Factor  : 16 Gbps\nStatus"),
              std::string::npos);
    EXPECT_EQ(display_targets(port(0), TargetForm::LinkSpeed), 121);
    machine.fault("SDGetTargetIDMALinkSpeed", "", SDM_NOT_FOUND);
    EXPECT_EQ(DisplaySpecificTargetInfo(port(1), name_of("T1"), TargetForm::LinkSpeed), 230);
}

TEST_F(Targets, ThatTheDriverHasNotConfiguredSaySo) {
    machine.only({"card1"});
    SDMDevice& listed = port();
    SDMTarget& target = *(*listed.Targets)[0];
    target.TargetAgentFlags = kTargetUnconfigured;
    target.TargetMultipathControl = kNotConfigured;
    EXPECT_NE(printed_by([&] {
                  EXPECT_EQ(display_targets(listed, TargetForm::Full), 119);
              }).find(": Unconfigured\n"),
              std::string::npos);
}

TEST_F(Targets, InAMenuPauseAfterTheSixthAndThenEveryFifth) {
    port();
    command.bMenu = true;
    ASSERT_TRUE(std::freopen("/dev/null", "r", stdin));
    for (auto [all, pauses] : {std::pair{6u, 0}, {7u, 1}, {11u, 1}, {12u, 2}}) {
        std::string shown = printed_by([all = all] {
            for (std::size_t i = 1; i <= all; ++i) pause_listing(i, all);
        });
        EXPECT_EQ(std::ranges::count(shown, '<'), pauses) << all;
    }
}

using Generations = HostWithPorts;

TEST_F(Generations, AreToldByThePortsOfTheHost) {
    machine.only({"card1", "card2", "card7", "card9"});
    for (auto [card, detect] :
         {std::pair{"card1", &Detect2GbHBA}, {"card2", Detect4GbHBA}, {"card7", Detect8GbHBA}}) {
        port();
        EXPECT_TRUE(detect()) << card;
        machine.remove(card);
        port();
        EXPECT_FALSE(detect()) << card;
        EXPECT_TRUE(Detect16GbHBA());
    }
}

TEST(InboxDrivers, AreToldByTheirVersions) {
    EXPECT_TRUE(isVMwareSpecificInboxDriver("7.08.vm33.1-vmw"));
    EXPECT_TRUE(isWindowsServer2k8InboxDriver("9.1.4.6"));
    EXPECT_TRUE(isWindowsServer2k8InboxDriver("9.1.4.51"));
    for (const char* other : {"7.08.0033.1", "7.08.3.1-vmw", "8.08.vm33.1-vmw", "9.1.4.7", "9.2.4.51"})
        EXPECT_FALSE(isVMwareSpecificInboxDriver(other) || isWindowsServer2k8InboxDriver(other)) << other;
}

}  // namespace
