// The operations that no command calls.
#include "base/cli_status.h"
#include "fc/persist/binding/change.h"
#include "fc/persist/binding/display.h"
#include "fc/persist/boot/requests.h"
#include "fc/persist/features/driver.h"
#include "hbacli/bindings.h"
#include "tests/support/ports.h"

namespace {

// Gives the tests a store that is already filled: they change it through one of the operations and
// read the ids back with stored_ids, so that a success status alone proves nothing.
class HostBindings : public WithPorts {
  protected:
    // Both ports with all their targets bound, to the ids 0, 1, ...
    void SetUp() override {
        machine.only({"card4"});
        own = &port(0);
        ASSERT_EQ(AutoConfigureTargetPersistentBindingAllHBAs(), 0);
    }

    // Describes a discovered target under an id of the caller's choice. Nothing is stored by this:
    // target(2, 3) names the tape with id 3 while the store still has it at 2.
    TargetBinding target(std::size_t index, u16 id) const {
        const SDMTarget& found = *(*own->Targets)[index];
        TargetBinding binding{.NodeName = {}, .PortName = {}, .PortId = {}, .TargetId = id};
        found.node().store(binding.NodeName);
        found.port().store(binding.PortName);
        found.port_id().store(binding.PortId);
        return binding;
    }
    // Reads the store anew and keeps the order of its entries, so a test sees which target has
    // which id and not just the set of ids in use.
    static std::vector<int> stored_ids(const SDMDevice& port) {
        BindingList list;
        load_bindings(port, list);
        std::vector<int> ids;
        for (const TargetItem& item : list.items) ids.push_back(item.id);
        return ids;
    }

    SDMDevice* own = nullptr;
};

}  // namespace

TEST_F(HostBindings, AnEditedListIsSaved) {
    ASSERT_EQ(GetTargetItemBindingListfromHBA(own, 1), 0);
    // The same tape twice, with the id it has and with one that the changer holds. The search in
    // the item list compares ids as well as names, so it finds the first and not the second.
    const TargetBinding tape = target(2, 2), tape_at_3 = target(2, 3);
    EXPECT_EQ(SearchTargetItemList(&tape, 1), 1);
    EXPECT_EQ(SearchTargetItemList(&tape_at_3, 1), 0);
    EXPECT_EQ(isUniqueID(&tape_at_3), 0);
    EXPECT_EQ(FindAndUpdateTargetInTargetItemList(&tape_at_3), 1);
    EXPECT_EQ(UpdateTargetEntryInTargetItemList(&tape, 3, 1), 2);
    // Duplicates may stand in the edited list for a while; saving is what refuses them. Here the
    // tape has moved from 2 to 3, where the changer is. Once it has moved on to 40 the same save
    // succeeds.
    EXPECT_EQ(saveTargetDataOld(own), kTargetIdDuplicate);
    EXPECT_EQ(UpdateTargetEntryInTargetItemList(&tape_at_3, 40, 1), 2);
    EXPECT_EQ(updateTargetPersistentList(own), 0);
    ASSERT_EQ(saveTargetDataOld(own), 0);
    EXPECT_EQ(stored_ids(*own), std::vector({0, 1, 40, 3}));

    u16 id = 0;
    // The lookup goes by name: the tape is passed with its former id 2, and 40 comes back.
    EXPECT_EQ(GetTargetIdFromFOPortSummaryPerAdapter(own, &tape, &id), 0);
    EXPECT_EQ(id, 40);
    EXPECT_EQ(GetTargetIdFromFOPortSummaryPerAdapter(own, nullptr, &id), kNoDevices);
    EXPECT_EQ(saveTargetDataOld(nullptr), kHbaNotFound);
}

// Both lists have to be loaded before the calls below, which take no port and work on what was
// loaded. With the ids 0 to 3 in use, the next free one is 4.
TEST_F(HostBindings, IdsChangePlacesInTheDeviceList) {
    ASSERT_EQ(GetTargetItemBindingListfromHBA(own, 1), 0);
    ASSERT_EQ(GetPersistentDeviceListSpecificHBA(own, 1), 0);
    EXPECT_EQ(FindNextAvailableIDFromFOPortSumary(), 4);
    const TargetBinding tape_at_3 = target(2, 3), changer = target(3, 3);
    EXPECT_EQ(SearchTargetIDInPersistentDeviceList(&tape_at_3), 0);
    // More than a lookup: it gives the tape the id 3 in the device list. The same search fails
    // before it and succeeds after it, and the changer, which had 3, is found with 2.
    EXPECT_EQ(FindTargetInTargetItemList(&tape_at_3, 1), 1);
    EXPECT_EQ(SearchTargetIDInPersistentDeviceList(&tape_at_3), 1);
    TargetBinding found{};
    ASSERT_EQ(SearchPersistentDeviceInPersistentDeviceList(changer.NodeName, &found), 1);
    EXPECT_EQ(found.TargetId, 2);
    EXPECT_EQ(AddIDFromFOPortSumary(), 2);
}

// With 0 as the second argument the call succeeds and leaves the store alone. With 1 the boot
// target gets the wanted id 0, and the target that had it takes 3 in exchange, so no id is there
// twice.
TEST_F(HostBindings, TheBootTargetTakesItsId) {
    const TargetBinding boot = target(3, 0);
    EXPECT_EQ(UpdateBindingEntryWithBootSettings(own, 0, &boot), 0);
    EXPECT_EQ(stored_ids(*own), std::vector({0, 1, 2, 3}));
    EXPECT_EQ(UpdateBindingEntryWithBootSettings(own, 1, &boot), 0);
    EXPECT_EQ(stored_ids(*own), std::vector({3, 1, 2, 0}));
}

TEST_F(HostBindings, NodesAndPortsLeaveTheStore) {
    SDMDevice* other = FindDeviceInDeviceListByDeviceNumber(1);
    const TargetBinding array = target(0, 0), tape = target(2, 0);
    EXPECT_EQ(DetectFailOverConfigBySBMSpecificHBA(own), 0);
    EXPECT_EQ(removeTargetPersistentDataSpecificTarget3(other, tape.NodeName), kTargetNotBound);
    // Succeeds for the same port and node that the call above reported as not bound, so the two
    // cannot stand in for each other. A repeat finds nothing left.
    EXPECT_EQ(unbindSpecificTargetPerHBA(other, tape.NodeName), 0);
    EXPECT_EQ(unbindSpecificTargetPerHBA(other, tape.NodeName), kTargetNotBound);
    EXPECT_EQ(removeTargetPersistentDataSpecificTarget3(own, array.NodeName), 0);
    EXPECT_EQ(stored_ids(*own), std::vector{3});
    EXPECT_TRUE(stored_ids(*other).empty());

    EXPECT_EQ(UnbindAllTargetsSingleHBA(other), 0);
    EXPECT_EQ(UnbindAllTargetsSingleHBA(other), kTargetNotFound);
    EXPECT_EQ(DeleteAllTargetPersistentBindingAllHBAs(), kTargetNotBound);  // one port had nothing
    EXPECT_TRUE(stored_ids(*own).empty());
}

// The port with the fault is left out with its four bindings while the other is emptied, and the
// status tells that not all went.
TEST_F(HostBindings, APortThatToldNothingAboutItselfKeepsItsBindings) {
    machine.fault("SDGetHbaDeviceChipProperty", "fc4", 0x2000006F, 1, 0);
    const SDMDevice& other = port(1);
    EXPECT_EQ(DeleteAllTargetPersistentBindingAllHBAs(), kTargetNotBound);
    EXPECT_TRUE(stored_ids(other).empty());
    EXPECT_EQ(stored_ids(*find_listed_port(0)).size(), 4u);
}

// When a virtual port goes, those behind it get other numbers in the library. This process goes on with the
// old.
TEST_F(HostBindings, ADeletedVirtualPortCostsTheNextNothing) {
    machine.add("vport", "third", {{"on", "fc4"}, {"id", "3"}, {"wwpn", "21-A3-B4-C0-4A-04-00-00"}});
    machine.set("T2", "on", "fc4,fc5,fc24,fc25,third");
    SDMDevice &physical = port(0), &second = *find_listed_port(3), &third = *find_listed_port(4);
    // Needed again because the added virtual port was not there when SetUp bound the targets.
    ASSERT_EQ(AutoConfigureTargetPersistentBindingAllHBAs(), 0);
    ASSERT_EQ(SDDeleteVport(physical.DeviceHandle, 1), SDM_OK);
    // Lets the library number its ports anew while second and third still come from the list made
    // before the deletion.
    SDFindAllInstances();
    EXPECT_EQ(bind_targets(second, {item_of(*(*second.Targets)[0], 9)}), 0);
    EXPECT_EQ(stored_ids(second), std::vector{9});
    // Had the change gone by the old number, it could have landed on the port that moved up; third
    // must still have its own id 0.
    EXPECT_EQ(stored_ids(third), std::vector{0});
}

TEST_F(HostBindings, FurtherListings) {
    command.bSilent = false;
    FeatureRequest request;
    // No user features are given, so the request holds just what is in force, and the listing
    // shows that.
    ASSERT_EQ(UpdateFeatureFromUser(*own, {}, request), 0);
    testing::internal::CaptureStdout();
    GetTargetPersistentData(own);
    XML_3_EmitJustOneHBATargetPersistBinding(*own);
    PrintHBAFeatureSetList(request);
    const std::string shown = testing::internal::GetCapturedStdout();
    for (const char* line : {"01-23-00 3\n", "TargetPortID=\"01-23-00\" TargetID=\"3\" />",
                             "Feature: 1 (PersistentOnly) Current: 1\n"})
        EXPECT_NE(shown.find(line), shown.npos) << line << shown;
}

TEST_F(HostBindings, ASingleBootDeviceTakesTheBiosAlong) {
    const SDMTarget& disk = *(*own->Targets)[0];
    const BootDeviceEntry device = {disk.node(), disk.port(), 4, 2, 3, true};
    HBAParameters settings;
    // Starts disabled, so that the 0 expected below can come from setting the boot device alone.
    settings.DisableBIOS = 1;
    EXPECT_EQ(UpdateBootDeviceEntries(*own, settings, {{disk.node(), disk.port(), 4, 9}}), kLunNotFound);
    ASSERT_EQ(UpdateBootDeviceEntries(*own, settings, {device}), 0);
    EXPECT_EQ(SearchBootDeviceEntries(settings, device), BootRequest::kAlreadyConfigured);
    EXPECT_EQ(settings.DisableBIOS, 0);
    // An empty entry is a request for the default, and the search then reports it as such.
    ASSERT_EQ(UpdateBootDeviceEntries(*own, settings, {BootDeviceEntry()}), 0);
    EXPECT_EQ(SearchBootDeviceEntries(settings, {}), BootRequest::kSetsDefault);
}
