/*
 * Exercises virtual ports, their bandwidth or priority shares and virtual fabrics on one simulated
 * port. Many operations take two steps: a parse or build function files a request, and a later
 * call on the physical port carries it out and returns the status. The tests therefore check what
 * a filed request does, and also that it is neither reused nor mistaken for another kind. Results
 * are read from the port entries, from the library or from printed text.
 */
#include <unistd.h>

#include <utility>

#include "base/cli_status.h"
#include "core/model/port_state.h"
#include "fc/fabric/qos/commands.h"
#include "fc/fabric/virtual/fabrics.h"
#include "fc/fabric/virtual/ports.h"
#include "hbacli/text.h"
#include "tests/support/host_with_ports.h"

namespace {

// An 8 Gb port with two virtual ports.
struct Virtual : HostWithPorts {
    Virtual() {
        machine.only({"card4"});
        physical = &WithPorts::port(0);
    }
    // The place counts from 0 in the current list and is looked up on each call, since ports come
    // and go during a test; at() throws when there is no such port.
    SDMDevice& entry(std::size_t place) const { return *virtual_ports_of(*physical).at(place); }

    // Files a request for the port at this place and carries it out at once, so the result is the
    // status of the update. The lock stays untouched unless it is given.
    int ask(std::size_t place, i16 kind, float value, i16 lock = kNotGiven) const {
        UservPortQoSParameters request = {{}, lock, 1, QOS_BY_BANDWIDTH, kind, value, QOS_BW_SPEED_GBPS};
        entry(place).port().store(request.WWPN);
        BuildUservPortQoSParameters(&request);
        return UpdateVirtualPorts(physical);
    }
    std::pair<int, int> shares() const { return {entry(0).QoSVal, entry(1).QoSVal}; }

    SDMDevice* physical;
};

TEST_F(Virtual, APortThatTheLibraryDoesNotListIsTakenBack) {
    machine.fault("SDVportGetinfo", "fc4", SDM_NOT_FOUND);
    EXPECT_EQ(CreateVirtualPortHBA(*physical), kVportCreateFailed);
    // The port was made before its details could not be read, so it must be gone from the library
    // as well as from the program's own list.
    EXPECT_EQ(read_virtual_ports(*physical).size(), 2u);
    EXPECT_EQ(virtual_ports_of(*physical).size(), 2u);

    EXPECT_EQ(CreateVirtualPortHBA(*physical), 0);
    EXPECT_EQ(base::Wwn(read_virtual_ports(*physical).at(2).wwpn), entry(2).port());
    EXPECT_EQ(GetNumberOfAvailableVports(*physical), 60);
}

TEST_F(Virtual, ANewPortDoesNotInheritTheLockOfItsId) {
    ASSERT_EQ(SetQoSLockState(entry(0), true), 0);
    ASSERT_EQ(FindSolarisVirtualPort(physical, entry(0).SerialNumber->c_str(), 1)->port(), entry(0).port());
    ASSERT_EQ(ParseVportParameters(kDeleteVports, base::to_text(entry(0).port()).c_str()), 0);
    // The filed name serves the listing too: it succeeds while the port exists and gives
    // kVportNone once the port is deleted.
    EXPECT_EQ(ListVirtualPortsHBA_1(physical), 0);
    EXPECT_EQ(DeletevPortInAdapterList(&entry(0)), 0);
    EXPECT_EQ(ListVirtualPortsHBA_1(physical), kVportNone);

    EXPECT_EQ(CreateVirtualPortHBA(*physical), 0);
    // The new port gets the freed id 1 and the first place, so a lock still kept under that id
    // would show up here.
    EXPECT_EQ(GetVirtualPortID(entry(0)), 1);
    EXPECT_FALSE(GetQoSLockState(entry(0)));
}

TEST_F(Virtual, PortsGoTogetherOnlyWhenAHostProgramAsksForAll) {
    EXPECT_EQ(DeletevPortInAdapterList(physical), kHbaNotFound);
    EXPECT_EQ(ParseVportParameters(kDeleteVports, "21-XX"), kVportNameInvalid);
    // A request to list all ports must not be taken for one to delete them, hence the count of two
    // afterwards.
    ASSERT_EQ(ParseVportParameters(kListVports, "all"), 0);
    EXPECT_EQ(DeletevPortInAdapterList(physical), kHbaNotFound);
    EXPECT_EQ(read_virtual_ports(*physical).size(), 2u);
    ASSERT_EQ(ParseVportParameters(kDeleteVports, "all"), 0);
    EXPECT_EQ(DeletevPortInAdapterList(physical), 0);
    EXPECT_EQ(read_virtual_ports(*physical).size(), 0u);
}

TEST_F(Virtual, SharesGiveWayUnlessTheyAreLocked) {
    EXPECT_EQ(ask(0, kAsPercent, 80), 0);
    // On this port 4.25 Gbps is 50 percent. The request is locked, so the unlocked first port has
    // to give way from 80 to 50.
    EXPECT_EQ(ask(1, kAsRate, 4.25f, 1), 0);
    EXPECT_EQ(shares(), std::pair(50, 50));
    // The locked 50 cannot shrink, and 51 more would make 101 percent.
    EXPECT_EQ(ask(0, kAsPercent, 51), kQosLimitExceeded);
    EXPECT_EQ(ask(0, kAsPercent, 5), 0);
    // The 5 percent is turned into a rate and sent as such; it must come back as 5, without a
    // rounding loss.
    EXPECT_EQ(ask(0, kAsRate, PercentageToSpeed(5, 8)), 0);
    EXPECT_EQ(shares(), std::pair(5, 50));

    command.bSilent = false;
    auto shown = [&](i16 view) { return printed_by([&] { show_virtual_port_qos(*physical, {}, view); }); };
    EXPECT_NE(
        shown(kAsPercent).find(" [BW] [Percent] [5%] [QoSSettingEnable] [Unlocked]\n    \xFE\xFE\xFE\n"),
        std::string::npos);
    // The share is held as 50 percent and shown as the 4.25 Gbps that was asked for.
    command.bXmlOutPut = true;
    EXPECT_NE(shown(kAsRate).find("[BW] [Rate] [4.25 Gbps] [QoSSettingEnable] [QoSSettingLock]\""),
              std::string::npos);
}

TEST_F(Virtual, RequestsOfAHostProgramAreCarriedOutOnce) {
    ASSERT_EQ(ParseVSANQoSParameters("--vf", "99", "--pri", "8"), kFabricValueInvalid);
    ASSERT_EQ(ParseVSANQoSParameters("--vf", "99", "--pri", "7"), 0);
    // The first call uses up the request although it fails, so the second has nothing to do and
    // returns 0.
    EXPECT_EQ(UpdateVirtualFabrics(physical), kVfabricNotFound);
    EXPECT_EQ(UpdateVirtualFabrics(physical), 0);
}

TEST_F(Virtual, TheDialogueEnablesAPortThenLocksItsShare) {
    int ends[2];
    ASSERT_EQ(pipe(ends), 0);
    // 101 is just over the limit. 65586 is 65536 + 50, so an entry cut to 16 bits would wrongly
    // pass for 50 percent.
    const std::string_view typed = "1\n101\n65586\n40\n1\n9\n";
    ASSERT_GT(write(ends[1], typed.data(), typed.size()), 0);
    // With the writing end closed, a read beyond the typed lines meets end of file instead of
    // waiting forever.
    close(ends[1]);
    dup2(ends[0], STDIN_FILENO);
    ASSERT_EQ(SetAdapterListQoSType(physical->DevicePortProperty.WWN, QOS_BY_BANDWIDTH), 0);
    for (int result : {1, 0, 0, 1, 0}) EXPECT_EQ(SelectAndSetBandwidth(0, 1), result);
    EXPECT_EQ(shares(), std::pair(0, 40));
    EXPECT_TRUE(GetQoSLockState(entry(1)));
}

TEST_F(Virtual, OneTypeIsForcedOnAll) {
    ASSERT_TRUE(ModifyAdapterEntryQoSAdapterEntryQoS(&entry(1), QOS_BY_BANDWIDTH, 60));
    EXPECT_TRUE(DetectQoSTypeInconsistenciesPerHBA(*physical));
    // The status reports the mixed types, yet the list has been adjusted: a single type is left,
    // and the 60 of the second port has become 1.
    EXPECT_EQ(ValidateAndAdjustQoSList(&entry(0), QOS_BY_PRIORITY, kHighPriority), kQosTypeInvalid);
    EXPECT_FALSE(DetectQoSTypeInconsistenciesPerHBA(*physical));
    EXPECT_EQ(shares(), std::pair(5, 1));
}

TEST_F(Virtual, BindingMakesAUsersFabricAndUnbindingDoesNot) {
    // A key is the physical port together with the id, so id 2 under another port name is a
    // different member and may be bound to the same fabric.
    const VirtualPortKey ids[] = {{physical->port(), 2}}, same_id_elsewhere[] = {{base::Wwn(), 2}};
    EXPECT_EQ(AddUserVSANParameters(40, 1, ids, kUnbindFromFabric), kVfabricNotBound);
    EXPECT_FALSE(DoesVSANExist(40));
    EXPECT_EQ(AddUserVSANParameters(40, 1, ids, kBindToFabric), 0);
    EXPECT_EQ(AddUserVSANParameters(40, 1, ids, kBindToFabric), kVfabricAlreadyBound);
    EXPECT_EQ(AddUserVSANParameters(40, 1, same_id_elsewhere, kBindToFabric), 0);
    EXPECT_EQ(AddUserVSANParameters(40, 8, {}, kSetFabricPriority), -1);
}

// "fabric:port,port fabric:", and the result is released.
std::string library_fabrics(const VirtualPortRequest& request) {
    VirtualSANInfoResult* result = GetVirtualSANInfo(&request);
    std::string text = result->status ? "failed" : "";
    // std::exchange moves on to the next record before the old one is released, so no freed memory
    // is read. The ports of a fabric go before the fabric itself.
    for (auto* fabric = result->first; fabric; CoreFree(std::exchange(fabric, fabric->next))) {
        text += " " + std::to_string(fabric->fabric_id) + ":";
        for (auto* port = fabric->pVirtualPort; port; CoreFree(std::exchange(port, port->pNextEntry)))
            text += std::to_string(port->vport_id) + ",";
    }
    CoreFree(result);
    return text;
}

TEST_F(Virtual, AFabricOfTheLibraryIsCreatedBoundReadAndDeleted) {
    VirtualPortRequest request = {0, 0, 2};
    const VirtualCreateResult* made = CreateVirtualSAN(&request);
    ASSERT_EQ(made->status, 0u);
    request.fabric_id = made->id;
    // The new fabric has no ports yet, so there is nothing to unbind.
    EXPECT_EQ(UnbindHBAVportFromVSAN(&request), SDM_NOT_FOUND);
    EXPECT_EQ(BindHBAVportToVSAN(&request), 0);
    EXPECT_EQ(library_fabrics(request), " 1:2, 999:1,");
    // The fabric is deleted while port 2 is still bound to it, and the port must turn up in fabric
    // 999 again.
    EXPECT_EQ(DeleteVirtualSAN(&request), 0);
    EXPECT_EQ(library_fabrics(request), " 999:1,2,");
    EXPECT_EQ(library_fabrics({99, 0, 0}), "failed");
}

}  // namespace
