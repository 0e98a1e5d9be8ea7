// The pickers of targets and LUNs, and the pages about the driver's configuration that only host programs
// open.
#include <sched.h>
#include <sys/ioctl.h>

#include <set>

#include "fc/persist/binding/change.h"
#include "fc/persist/boot/change.h"
#include "fc/persist/features/driver.h"
#include "hbacli/persist_menus.h"
#include "menus/pages/pages.h"
#include "menus/pickers/targets.h"
#include "tests/menus/answering.h"
#include "tests/support/child.h"

using namespace menus;

namespace {

class TargetPages : public Answering {
  protected:
    TargetPages() { machine.only({"card4"}); }

    // When the page has taken the first answers, another process makes its change and types the others.
    static void overtaken(int (*page)(), const char* first, const std::function<int()>& change,
                          const char* others) {
        int keys[2];
        ASSERT_EQ(pipe(keys), 0);
        auto type = [&](const std::string& text) { return write(keys[1], text.data(), text.size()) > 0; };
        ASSERT_TRUE(type(lines_of(first)));
        Child other([&](Child&) {
            for (int unread = 0; ioctl(keys[0], FIONREAD, &unread) == 0 && unread > 0;) sched_yield();
            return change() != kSuccess || !type(lines_of(others));
        });
        dup2(keys[0], STDIN_FILENO);
        for (const int end : keys) close(end);
        page();
        EXPECT_EQ(other.result(), 0);
    }
};

}  // namespace

TEST_F(TargetPages, ALunIsPickedBehindItsTarget) {
    SDMDevice& own = port(0);
    auto pick = [&] { return MENU_Display_Luns_Via_Targets_in_HBA(own, nullptr); };
    const auto picked = answering("9 2 4", pick);
    EXPECT_EQ(picked.item.target, (*own.Targets)[1].get());
    EXPECT_EQ(picked.item.lun->LunID, 300);
    EXPECT_TRUE(shown("Error: Invalid selection!\n"));
    EXPECT_TRUE(shown("    3:\tTape  (Online)\n\t   Vendor                       : SIMSTOR"));

    const std::pair<const char*, int> ways[] = {{"0", kToMainMenu},
                                                {"5", kAllChosen},
                                                {"6", kToPreviousMenu},
                                                {"3 2", kAllLuns},
                                                {"3 3", kToSecondLevel}};
    for (const auto& [typed, code] : ways) EXPECT_EQ(answering(typed, pick).code, code) << typed;
}

TEST_F(TargetPages, ListsOfAllPortsCountWithinEach) {
    SDMDevice& own = port(0);
    const LinkSpeeds pending = {{{(*own.Targets)[2]->port(), own.port()}, 0x10}};
    const auto target =
        answering("8", [&] { return MENU_Display_Select_Targets_From_ALL_HBAS("", &pending); });
    EXPECT_EQ(target.item.port->DeviceNumber, 1u);
    EXPECT_TRUE(shown("    8:\tDisk 1 on VKE6642 (HBA Instance 1)"));
    EXPECT_TRUE(shown("01-22-00\n\t   Adaptive Distribution Factor: 10 Gbps\n"));

    EXPECT_EQ(answering("9", MENU_Display_Select_Luns_From_ALL_HBAS).item.target, (*own.Targets)[2].get());
    EXPECT_TRUE(shown("    9:\tTape 8 on VKE6642 (HBA Instance 0)"));
    EXPECT_EQ(answering("4", [&] { return MENU_Display_Select_Luns_For_HBA(own); }).item.lun->LunID, 300);
    EXPECT_EQ(answering("2",
                        [&] {
                            return MENU_Display_Select_Persistent_LUN_Name_For_HBA(own, {"a", "b"}, "");
                        })
                  .item,
              "b");
    EXPECT_EQ(
        answering("5", [&] { return MENU_Display_Select_Targets_to_Diagnostics_For_HBA(own, true); }).code,
        kToPreviousMenu);
    EXPECT_TRUE(shown("Diagnostics Option           : Enabled\n"));
}

TEST_F(TargetPages, TheOlderFeaturePagesCommitWhatWasChosen) {
    SDMDevice& own = port(0);
    EXPECT_EQ(answering("2 3 1 0 2 5 1 6 1 4 1 0 .", [&] { return SetHBAFeatureListFromMenu(&own); }),
              kToMainMenu);
    EXPECT_TRUE(shown("Persistent Plus New Disabled.\n\n"));
    EXPECT_EQ(GetFeatureConfig(own, kFeaturePersistentOnly), 1u);
    EXPECT_EQ(GetFeatureConfig(own, kFeatureBindByPortId), 1u);
}

TEST_F(TargetPages, TheOlderBindingPagesAskForThePort) {
    SDMDevice& own = port(0);
    EXPECT_EQ(answering("1 1 3 44 2 . 3", SetTargetPersistBindMenu), kToSecondLevel);
    TargetBinding target{};
    u16 lun = 9;
    EXPECT_EQ(
        answering("3 1", [&] { return MENU_Display_Select_Luns_For_HBA_Via_Targets(&own, &target, &lun); }),
        1);
    EXPECT_TRUE(shown("Current                      : Enabled"));
    EXPECT_EQ(target.TargetId, 44);
    EXPECT_EQ(lun, 0);
    EXPECT_EQ(answering("2 .", UnbindTargetPersistBindingMenu), kToPreviousMenu);
    EXPECT_TRUE(GetPersistentDeviceList().empty());
}

TEST_F(TargetPages, BindingsOfAnotherProcessOutliveACommit) {
    SDMDevice& own = port(0);
    auto binds = [&](std::size_t target, u16 id) {
        return [&own, target, id] { return bind_targets(own, {item_of(*(*own.Targets)[target], id)}); };
    };
    auto ids = [&] {
        BindingList list;
        load_bindings(own, list);
        std::set<u16> found;
        for (const TargetItem& item : list.items) found.insert(item.id);
        return found;
    };
    overtaken(SET_HBA_TARGET_PERSIST_MENU_Display, "1 2 1 7", binds(1, 8), "2 . 0");
    EXPECT_EQ(ids(), std::set<u16>({7, 8}));
    overtaken(SET_HBA_TARGET_PERSIST_MENU_Display, "1 3 1", binds(1, 9), "2 . 0 0");
    EXPECT_EQ(ids(), std::set<u16>({9}));
    // The id has been taken in the meantime: the page's commit is refused.
    overtaken(SET_HBA_TARGET_PERSIST_MENU_Display, "1 2 1 5", binds(1, 5), "2 . 0");
    EXPECT_EQ(ids(), std::set<u16>({5}));
}

TEST_F(TargetPages, ABootDeviceOfAnotherProcessOutlivesACommit) {
    SDMDevice& own = port(0);
    const SDMTarget& target = *(*own.Targets)[1];
    const BootDeviceEntry alternate = {target.node(), target.port(), 0, 1, 2, true};
    overtaken(
        HBA_BOOT_DEVICE_MENU_Display, "1 2 1 1 4 5 1",
        [&] { return SetAdapterBootDevices(own, {alternate}); }, "6 . 0");
    HBAParameters stored;
    ASSERT_EQ(GetBootDeviceInfo(own, stored), SDM_OK);
    EXPECT_EQ(stored.BootLunNumber, 300);
    EXPECT_EQ(stored.EnableSelectableBoot, 1);
    EXPECT_EQ(stored.Alt2BootPortName.wwn(), target.port());
}

TEST_F(TargetPages, ADriverSettingOfAnotherProcessOutlivesACommit) {
    SDMDevice& own = port(0);
    UserFeatures by_port_id;
    AddUserFeatureConfig(by_port_id, kFeatureBindByPortId, 1);
    overtaken(
        FEATURE_MENU_Display, "1 2", [&] { return SetHBAFeatureList(own, by_port_id); }, "5 1 . 0");
    EXPECT_EQ(GetFeatureConfig(own, kFeaturePersistentOnly), 1u);
    EXPECT_EQ(GetFeatureConfig(own, kFeatureBindByPortId), 1u);
}
