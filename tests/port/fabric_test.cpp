#include "hbacli/fabric.h"
#include "base/host.h"
#include "fc/diag/ping.h"
#include "fc/fabric/topology/config_server.h"
#include "fc/fabric/topology/name_server.h"
#include "port/fabric/adapter.h"
#include "tests/support/host_with_ports.h"

namespace {

constexpr char kPing[] = "ct:FA01/0401", kTrace[] = "ct:FA01/0400";

class Fabric : public HostWithPorts {
  protected:
    Fabric() {
        machine.only({"card4"});
        adapter.emplace(port(1).port());
    }
    u32 handle() const { return adapter->handle(); }

    std::optional<HbaApiAdapter> adapter;
    const base::Wwn disk = name_of("T1"), element = name_of("simswitch", "wwn");
};

TEST_F(Fabric, IsReachedThroughTheAdapterWithThePortsName) {
    EXPECT_EQ(SDGetHBAAPIIndexUsingSDMIndex(name_of("fc5")), 1u);
    EXPECT_FALSE(HbaApiAdapter(disk));
}

TEST_F(Fabric, TellsThePortIdOfAKnownNameOnly) {
    auto answer = GetPortIDFromPortName(handle(), disk);
    ASSERT_TRUE(answer);
    EXPECT_EQ(base::load_be32(answer->bytes, 16), 0x012000u);
    EXPECT_FALSE(GetPortIDFromPortName(handle(), base::Wwn()));
    EXPECT_TRUE(GetPortFC_4_Feautures(handle(), *base::parse_name<base::PortId>("01-20-00")));
}

TEST_F(Fabric, IsAskedByTheChosenVersionOfThePassThrough) {
    gHbaApiVersion = 1;
    machine.forget_calls();
    EXPECT_TRUE(GetInterconnectElementList(handle()));
    EXPECT_EQ(machine.calls("HBA_SendCTPassThru").size(), 1u);
    EXPECT_TRUE(machine.calls("HBA_GetAdapterPortAttributes").empty());
    gHbaApiVersion = 3;
    EXPECT_EQ(GetPortNames(handle(), nullptr), HBA_STATUS_ERROR);
    EXPECT_EQ(GetFC_4_Types(handle()), HBA_STATUS_OK);  // always by version 2
}

TEST_F(Fabric, ListsNamesOfWhichTheUserPicksOne) {
    int typed[2];
    ASSERT_EQ(pipe(typed), 0);
    dup2(typed[0], STDIN_FILENO);
    ASSERT_EQ(write(typed[1], "60\n2\n", 5), 5);
    base::Wwn chosen;
    EXPECT_EQ(GetPortNames(handle(), &chosen), 0u);
    EXPECT_TRUE(chosen.empty());
    EXPECT_EQ(GetPortNames(handle(), &chosen), 0u);
    EXPECT_TRUE(GetPortIDFromPortName(handle(), chosen));
}

TEST_F(Fabric, DescribesItsElementsAndTheirPorts) {
    auto elements = GetInterconnectElementList(handle());
    ASSERT_TRUE(elements);
    EXPECT_EQ(base::load_record<base::Wwn>(elements->entries(ct::kPayload, kNameEntrySize).at(0)), element);
    EXPECT_EQ(GetInterconnectElementDomainID(handle(), element).value().bytes[17], 1);
    auto addresses = GetInterconnectElementManagementAddressList(handle(), element);
    EXPECT_EQ(base::text_at(addresses.value().entries(ct::kPayload, kAddressEntrySize).at(0), 1, 255),
              "https://192.0.2.10/");
    EXPECT_TRUE(GetInterconnectElementPortState(handle(), name_of("sw1", "wwn")));
    EXPECT_FALSE(GetInterconnectElementPortType(handle(), disk));
}

TEST(FabricAnswer, HasNoMoreEntriesThanItsBufferHolds) {
    ct::Answer answer = {std::vector<u8>(416)};
    base::store_be32(answer.bytes, ct::kPayload, 0xFFFFFFFF);
    EXPECT_EQ(answer.entries(ct::kPayload, kNameEntrySize).size(), 33u);
}

TEST_F(Fabric, IsAskedSixTimesAtMostWhileItIsBusy) {
    for (auto [busy, requests, reached] : {std::tuple{"2", 3u, true}, {"5", 6u, true}, {"6", 6u, false}}) {
        machine.set("fabric", "busy", busy);
        machine.forget_calls();
        u64 start = base::host::now_us();
        EXPECT_EQ(CTDoFCPing(handle(), disk).has_value(), reached) << busy;
        EXPECT_EQ(machine.calls(kPing).size(), requests) << busy;
        EXPECT_GE(base::host::now_us() - start, (requests - 1) * 1'000'000u);
    }
}

TEST_F(Fabric, IsNotAskedAgainAfterARefusal) {
    machine.forget_calls();
    EXPECT_FALSE(CTDoFCPing(handle(), base::Wwn()));
    EXPECT_EQ(machine.calls(kPing).size(), 1u);
}

TEST_F(Fabric, TellsTheWayToATarget) {
    auto path = CTGetTraceRoutePath(handle(), disk);
    ASSERT_TRUE(path);
    EXPECT_EQ(path->at(0).switch_name, element);
    EXPECT_NE(path->at(0).ingress_number, path->at(0).egress_number);
}

// Some libraries count their answers without the preamble.
TEST_F(Fabric, HasAnsweredWhateverLengthTheLibraryReports) {
    machine.add("fault", "less1", {{"call", kTrace}, {"short", "60"}});
    machine.add("fault", "less2", {{"call", kPing}, {"short", "4"}});
    EXPECT_TRUE(CTGetTraceRoutePath(handle(), disk));
    EXPECT_TRUE(CTDoFCPing(handle(), disk));
}

}  // namespace
