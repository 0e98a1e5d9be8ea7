// The pickers of targets and LUNs, and the pages about the driver's configuration that only host programs
// open.
#include <cstdio>
#include <fstream>

#include "fc/persist/binding/change.h"
#include "fc/persist/features/driver.h"
#include "hbacli/persist_menus.h"
#include "menus/pickers/targets.h"
#include "port/targets/beacon_list.h"
#include "tests/support/ports.h"

using namespace menus;

namespace {

class TargetPages : public WithPorts {
  protected:
    TargetPages() { machine.only({"card4"}); }

    // Runs a page with these answers, a line for each word and Enter alone for a dot.
    auto answering(std::string words, const auto& page) {
        std::ranges::replace(words, ' ', '\n');
        std::erase(words, '.');
        const std::string path = machine.directory + "/typed";
        std::ofstream(path) << words << '\n';
        EXPECT_TRUE(std::freopen(path.c_str(), "r", stdin));
        testing::internal::CaptureStdout();
        const auto result = page();
        screens = testing::internal::GetCapturedStdout();
        return result;
    }
    testing::AssertionResult shown(const char* text) const {
        return screens.find(text) != screens.npos ? testing::AssertionSuccess()
                                                  : testing::AssertionFailure() << screens;
    }

    std::string screens;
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
    AddTargetToBeaconTargetList(&own, (*own.Targets)[2]->port(), "10", 0);
    const auto target =
        answering("8", [] { return MENU_Display_Select_Targets_From_ALL_HBAS(TargetRows::LinkSpeed, ""); });
    FreeBeaconTargetList();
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
