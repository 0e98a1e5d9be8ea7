#include "core/model/ports.h"

#include <gtest/gtest.h>

#include <fstream>
#include <set>

#include "core/board/board.h"
#include "core/model/board_ports.h"
#include "core/model/model.h"
#include "core/runtime/command.h"
#include "core/runtime/os.h"
#include "fc/fabric/virtual/marks.h"
#include "hbacli/ports.h"
#include "tests/support/installation.h"
#include "tests/support/machine.h"

namespace {

// The listed instances in their order; a bridge engine's entry is marked.
std::string order() {
    std::string text;
    for (const auto& port : GetMyDeviceList())
        text += (text.empty() ? "" : " ") + std::to_string(port->DeviceNumber) +
                (isFCOeHBA(*port) ? "(engine)" : "");
    return text;
}

class PortList : public testing::Test {
  protected:
    void build() {
        release_device_model();
        command = {};
        build_device_model();
    }
    ~PortList() override { release_device_model(); }

    Machine machine;
    Installation installation{machine.directory};
};

TEST_F(PortList, StandsInOrderOfAdaptersPortsAndVirtualPorts) {
    build();
    EXPECT_EQ(order(), "0 1 2 3 4 24 25 5 6 7 7(engine) 8 9 10 11 26 12 13 14 15 16 17 18 19 20 21 22 23");
}

TEST_F(PortList, ComparesSerialNumbersAsTextsAndPortsByName) {
    machine.only({"card1", "card4", "card8"});  // instances 0, 1 and 2, 3 and 4, then their virtual ports
    machine.set("card8", "serial", "AB1000");
    machine.set("card4", "serial", "AB999");
    machine.set("fc11", "wwpn", "21-09-B4-C0-4A-08-00-00");  // above the board's other port
    build();
    EXPECT_EQ(order(), "4 3 7 1 5 6 2 0");
}

TEST_F(PortList, FindsVirtualPortsUnderAVMwareDriverToo) {
    machine.only({"card4"});
    for (const char* port : {"fc4", "fc5"}) machine.set(port, "driver", "934.5.6.0-vmw");
    build();
    EXPECT_EQ(order(), "0 2 3 1");
}

TEST_F(PortList, LeavesOutPortsWithoutNamesAndOnRequestTheOldestChips) {
    machine.only({"card1", "card2"});
    machine.set("fc1", "wwnn", "00-00-00-00-00-00-00-00");
    machine.set("fc1", "wwpn", "00-00-00-00-00-00-00-00");
    machine.set("fc0", "device", "0x6310");
    build();
    EXPECT_EQ(order(), "0 2");
    installation.prefer("node.hba.cva63xx.support.disable", 1);
    build();
    EXPECT_EQ(order(), "2");
}

// Each of these calls reaches an adapter; a host has hundreds of ports.
TEST_F(PortList, AsksEachPortOnceForEachFact) {
    machine.only({"card4", "card8"});
    machine.forget_calls();
    build();
    EXPECT_EQ(machine.calls("SDGetVpd").size(), 4u) << "physical ports";
    EXPECT_EQ(machine.calls("SDGetHbaDevicePortProperty").size(), 7u) << "virtual ports too";
}

// An administrator's slip: two ports were given the same names.
TEST_F(PortList, ListsVirtualPortsOnceWhenTwoPortsShareTheirNames) {
    machine.only({"card4"});
    for (const char* name : {"wwnn", "wwpn"}) machine.set("fc5", name, machine.get("fc4", name));
    build();
    EXPECT_EQ(order(), "0 2 3 1");
}

TEST_F(PortList, APortWithoutASerialNumberStandsAlone) {
    machine.only({"card4", "card5"});
    for (const char* card : {"card4", "card5"}) machine.set(card, "serial", "");
    build();
    for (u32 instance : {0, 1, 2}) {
        const SDMDevice* port = FindDeviceInDeviceListByDeviceNumber(instance);
        EXPECT_EQ(GetNumberOfPortsOnThisHBA(port), 1) << instance;
        EXPECT_EQ(CheckPortUpdateOption(port, false), UpdatePort::Yes) << instance;
    }
}

TEST_F(PortList, NumbersAPortOnItsBoard) {
    machine.only({"card1", "card4"});
    build();
    SDMDevice* port = FindDeviceInDeviceListByDeviceNumber(2);
    EXPECT_EQ(SetHBAHardwarePortNumber(port), 2) << "behind the first port and its virtual ports";
    EXPECT_EQ(SetHBAHardwarePortNumber(nullptr), 0);
}

TEST_F(PortList, FindsPortsByInstanceAndNameAndEnginesForTheirCommands) {
    build();
    SDMDevice* port = FindDeviceInDeviceListByDeviceNumber(7);
    ASSERT_TRUE(port);
    EXPECT_FALSE(isFCOeHBA(*port));
    EXPECT_EQ(FindDeviceInDeviceListByDeviceWWPN(port->port()), port);
    EXPECT_FALSE(FindDeviceInDeviceListByDeviceNumber(99));

    EXPECT_TRUE(isFCOeHBA(*find_engine(port)));
    EXPECT_FALSE(find_engine(FindDeviceInDeviceListByDeviceNumber(8))) << "one engine for two ports";
}

TEST_F(PortList, HasAnEngineForEachBridgeBoardWhicheverPortIsThere) {
    machine.only({"card4", "card6"});
    machine.set("card4", "subdevice", "0x0110");
    for (const char* port : {"fc4", "fc5"}) machine.set(port, "device", "0x9510");
    for (const char* port : {"fc5", "fc7"}) machine.remove(port);
    build();
    EXPECT_EQ(order(), "0 2 3 0(engine) 1 1(engine)");
    for (const char* card : {"card4", "card6"}) machine.set(card, "serial", "");
    build();
    EXPECT_EQ(order(), "0 2 3 0(engine) 1 1(engine)");
}

TEST_F(PortList, ManagesTheBoardsOfTheAdaptersFile) {
    installation.write("adapters_cna_provider.properties",
                       "0x010D,0xC04A,KXP6620,Corvane 8Gb FC dual port PCIe HBA,TRUE\n"
                       "0x0150,0xC04A,KXP6110,retired,FALSE\n"
                       "0x0104,0xC04A,KXP6420,four fields\n");
    machine.only({"card1", "card4", "card8"});
    build();
    EXPECT_FALSE(isAdapterSupported(FindDeviceInDeviceListByDeviceNumber(0)));
    EXPECT_TRUE(isAdapterSupported(FindDeviceInDeviceListByDeviceNumber(1)));
    EXPECT_FALSE(isAdapterSupported(FindDeviceInDeviceListByDeviceNumber(3)));
    EXPECT_EQ(FindDeviceInDeviceListByDeviceNumber(1)->Description, "Corvane 8Gb FC dual port PCIe HBA");
}

TEST_F(PortList, ShowsEachCommandFreshData) {
    machine.only({"card4"});
    build();
    EXPECT_EQ(order(), "0 2 3 1");
    machine.remove("fc24");
    build();
    EXPECT_EQ(order(), "0 2 1");
    release_device_model();
    EXPECT_TRUE(GetMyDeviceList().empty() && GetDeviceList().empty());
    release_device_model();  // nothing stands: nothing to do
}

TEST_F(PortList, CanBeRefreshedInTheMiddleOfACommand) {
    machine.only({"card4"});
    build();
    command.bSilent = true;
    machine.remove("fc24");
    EXPECT_EQ(VTCXReinitializeDevices(), 0);
    EXPECT_EQ(order(), "0 2 1");
    EXPECT_TRUE(CoreLockGuard()) << "whoever changes an adapter takes it";
}

TEST_F(PortList, SendsFlashUpdatesThroughOnePortOfABoard) {
    build();
    struct Case {
        u32 instance;
        int one, all;
    };
    for (const Case& one :
         {Case{0, 1, 1}, {4, 1, 1}, {5, 2, 1}, {13, 1, 1}, {14, 2, 1}, {15, 3, 3}, {16, 4, 3}}) {
        const SDMDevice* port = FindDeviceInDeviceListByDeviceNumber(one.instance);
        EXPECT_EQ(static_cast<int>(CheckAdapterFlashUpdateStatus(port, false)), one.one) << one.instance;
        EXPECT_EQ(static_cast<int>(CheckAdapterFlashUpdateStatus(port, true)), one.all) << one.instance;
    }
    EXPECT_EQ(CheckAdapterFlashUpdateStatus(find_engine(FindDeviceInDeviceListByDeviceNumber(7)), true),
              UpdatePort::BridgeEngine);
    EXPECT_EQ(CheckAdapterFlashUpdateStatus(nullptr, true), UpdatePort::NotSupported);
}

// A board of four 8 Gb ports, of which guests take one after the other.
TEST_F(PortList, WritesEachFlashChipThroughOnePortThatTheHostHas) {
    machine.only({"card2", "card4"});
    for (const auto& [port, place] : {std::pair("fc1", "2"), {"fc2", "3"}})
        for (const auto& [key, value] :
             {std::pair("card", "card4"), {"port", place}, {"function", place}, {"device", "0x6620"}})
            machine.set(port, key, value);
    machine.add("vport", "fc30", {{"on", "fc5"}, {"id", "1"}, {"wwpn", "21-A1-B4-C0-4A-04-00-01"}});
    const auto numbers = [&] {
        build();
        std::multiset<int> holders;
        for (const auto& port : GetMyDeviceList())
            if (holds_board_flash(*port)) holders.insert(GetPortIndex(port.get()));
        return holders;
    };
    EXPECT_EQ(numbers(), (std::multiset{1, 3}));
    machine.set("card4", "serial", "");
    EXPECT_EQ(numbers(), (std::multiset{1, 3})) << "told by its place on the bus";
    machine.set("card4", "serial", "CVN2504B10004");
    for (const auto& [port, left] :
         {std::pair("fc4", std::multiset{2, 3}), {"fc1", std::multiset{2, 4}}, {"fc2", std::multiset{2}}}) {
        machine.remove(port);
        EXPECT_EQ(numbers(), left);
    }
}

TEST_F(PortList, LetsAPortThatAnswersStandForItsBoard) {
    for (const char* silent : {"fc4", "fc7"})
        machine.fault("SDGetHbaDeviceNodeProperty", silent, SDM_MAILBOX_FAILED, 1, 0);
    machine.fault("SDGetVpd", "fc4", SDM_MAILBOX_FAILED, 1, 0);
    machine.fault("SDGetHbaDeviceChipProperty", "fc13", SDM_MAILBOX_FAILED, 1, 0);
    build();
    EXPECT_EQ(order(), "0 1 2 3 4 24 25 5 6 7 8 8(engine) 9 10 11 26 12 13 14 15 16 17 18 19 20 21 22 23");
    EXPECT_EQ(model_text(*find_listed_port(4)), "VKE6642");
    EXPECT_FALSE(holds_board_flash(*find_listed_port(4)));
    EXPECT_TRUE(holds_board_flash(*find_listed_port(5)));
    EXPECT_EQ(find_engine(find_listed_port(7)), find_engine(find_listed_port(8)));
    SDMDevice& without_place = *find_listed_port(13);
    EXPECT_EQ(&FindSDMDeviceToUpdateFlash(without_place), &without_place) << "may be on another board";
}

TEST_F(PortList, WritesTheFlashOfEachOfTwoBoardsWithOneSerialNumber) {
    machine.only({"card2", "card4"});
    machine.set("card2", "serial", "CVN2504B10004");
    for (const char* guests_port : {"fc2", "fc4"}) machine.remove(guests_port);
    build();
    for (const auto& port : GetMyDeviceList()) EXPECT_TRUE(holds_board_flash(*port)) << port->DeviceNumber;
}

// Two ports with one boot code chip, on boards made for others.
TEST_F(PortList, KnowsWhichPortOfAnOlderBoardHoldsTheBootCode) {
    machine.only({"card2"});
    for (const char* port : {"fc1", "fc2"}) machine.set(port, "device", "0x6430");
    machine.set("fc2", "optrom", "1.62");
    auto answers = [&](const char* vendor, const char* board) {
        release_device_model();
        machine.set("card2", "subvendor", vendor);
        machine.set("card2", "subdevice", board);
        OSSInitialize();
        build();
        std::string text;
        for (const auto& port : GetMyDeviceList())
            text += std::to_string(static_cast<int>(CheckPortUpdateOption(port.get(), false)));
        return text;
    };
    EXPECT_EQ(answers("0x0A5D", "0x0A20"), "12");
    EXPECT_EQ(model_text(*GetMyDeviceList()[0]), "OX4420-6430");
    EXPECT_EQ(answers("0xC04A", "0x0200"), "66") << "not updated by this system";
    EXPECT_EQ(answers("0x56E7", "0x0C20"), "21");
    EXPECT_EQ(base::field_text(GetMyDeviceList()[0]->DeviceNodeProperty.OptionRomVersion), "1.62")
        << "the second port knows the version";
    machine.set("host", "machine", "ia64");
    EXPECT_EQ(answers("0x56E7", "0x0C20"), "55");
}

TEST_F(PortList, KeepsTheMarksOfVirtualPorts) {
    machine.only({"card4"});
    build();
    const SDMDevice& port = *FindDeviceInDeviceListByDeviceNumber(0);
    EXPECT_FALSE(CheckAdapterEntryConfigStatusInAdapterList(port));
    UpdateAllAdapterEntryNodesInAdapterList(port, true);
    EXPECT_TRUE(all_are_marked(port));
    FindVirtualPortInAdapterListByVPortID(2)->ConfigStatus = false;
    EXPECT_FALSE(all_are_marked(port));
    EXPECT_TRUE(CheckAdapterEntryConfigStatusInAdapterList(port));
}

}  // namespace
