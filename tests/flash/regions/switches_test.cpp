#include "flash/regions/switches/credit_status.h"
#include "flash/regions/switches/fec.h"
#include "flash/regions/switches/personality.h"
#include "hbacli/regions.h"
#include "sim/machine/card/cards.h"
#include "tests/flash/regions/fixture.h"

namespace {

TEST_F(Regions, ASwitchChangesTheBitsOfItsOwnPortsAndTheSums) {
    const struct {
        u32 instance;
        bool all_ports;
        Places fec, credits;
    } kCases[] = {
        {kOrvellFc + 1, false, {1154, 2042}, {}},
        {kOrvellFc, true, {130, 1018, 1154, 2042}, {}},
        {kTamber + 2, false, {2738, 2742}, {2738}},
        {kTamber + 1, true, {818, 822, 1778, 1782, 2738, 2742, 3698, 3702}, {818, 1778, 2738, 3698}},
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(row.instance);
        const SDMDevice& adapter = port(row.instance);
        const Image before = content(adapter, kRegionFcBoardConfig);
        const auto changed = [&] { return changes(before, content(adapter, kRegionFcBoardConfig), {8}); };
        EXPECT_EQ(ConfigureAdapterHostFECSupport(adapter, true, row.all_ports), 0);
        EXPECT_EQ(writes(), one_good_write);
        EXPECT_EQ(changed(), row.fec);
        if (!row.credits.empty()) {  // it shares a byte with error correction
            EXPECT_EQ(ConfigureAdapterBBCRSCN(adapter, true, 10, row.all_ports), 0);
            EXPECT_EQ(writes(), one_good_write);
            EXPECT_EQ(content(adapter, kRegionFcBoardConfig)[row.credits[0]], 0xA9);
            Image image = content(adapter, kRegionFcBoardConfig);
            BBCRSupportInfo by_template(adapter, true, PortSelection::kRead);
            EXPECT_EQ(AccessAdapterBBCRSettings(adapter, by_template, image), 0);
            EXPECT_EQ(by_template.PortStatus[2].ConfiguredCount, 10);
        }
        EXPECT_EQ(ConfigureAdapterHostFECSupport(adapter, false, row.all_ports), 0);
        EXPECT_EQ(changed(), row.credits);
        ConfigureAdapterBBCRSCN(adapter, false, 16, row.all_ports);
        EXPECT_EQ(changed(), Places{});
    }
}

TEST_F(Regions, ASwitchOfAllPortsLeavesThoseOfAGuestAlone) {
    machine.only({"card9"});
    for (const char* guests_port : {"fc13", "fc15"}) machine.remove(guests_port);  // 1 and 3
    const SDMDevice& adapter = port(0);
    const Image before = content(adapter, kRegionFcBoardConfig);
    EXPECT_EQ(ConfigureAdapterBBCRSCN(adapter, true, 7, true), 0);
    EXPECT_EQ(changes(before, content(adapter, kRegionFcBoardConfig), {8}), (Places{1778, 3698}));
    EXPECT_EQ(ConfigureAdapterHostFECSupport(adapter, true, true), 0);
    EXPECT_EQ(changes(before, content(adapter, kRegionFcBoardConfig), {8}), (Places{1778, 1782, 3698, 3702}));
    BBCRSupportInfo info(adapter, true, PortSelection::kRead);
    ASSERT_EQ(GetAdapterBBCRInfo(adapter, info), 0);
    EXPECT_EQ(info.PortStatus[3].ConfiguredCount, 7);
}

TEST_F(Regions, AHostReadsCreditRecoveryFromAnImageAndHasItsSumsRenewed) {
    SDMDevice& adapter = port(kTamber);
    ASSERT_EQ(ConfigureAdapterBBCRSCN(adapter, true, 10, true), 0);
    const Image sound = content(adapter, kRegionFcBoardConfig);
    const auto size = static_cast<u32>(sound.size());
    Image image = sound;
    image[8] ^= 1;  // in the first sum

    BBCRSettingsRequest request = {.PortNumber = 3, .Operation = 0, .Port = {}};
    request.Port[0].Count = 7;
    ASSERT_EQ(AccessAdapterBBCRSettings(&adapter, &request, image.data(), size), 0);
    EXPECT_EQ(request.Port[2].Enabled, 1);
    EXPECT_EQ(request.Port[2].Count, 10);
    EXPECT_EQ(request.Port[0].Count, 7);
    EXPECT_NE(image, sound);

    request.Operation = 1;
    EXPECT_EQ(AccessAdapterBBCRSettings(&adapter, &request, image.data(), 100), kFlashRegionReadFailed);
    ASSERT_EQ(AccessAdapterBBCRSettings(&adapter, &request, image.data(), size), 0);
    EXPECT_EQ(image, sound);
}

TEST_F(Regions, CreditRecoveryRunsAfterTheNextReboot) {
    BBCRData live;
    ASSERT_EQ(ConfigureAdapterBBCRSCN(port(kTamber), true, 6, false), 0);
    ASSERT_EQ(GetAdapterBBCreditInfo(port(kTamber), live), 0);
    EXPECT_EQ(live.RecoveryEnabled, 0);
    sim_reboot("card9");
    ASSERT_EQ(GetAdapterBBCreditInfo(port(kTamber), live), 0);
    EXPECT_EQ(std::tuple(live.RecoveryEnabled, live.RecoveryOnline, live.NegotiatedCount),
              std::tuple(1, 1, 6));
}

TEST_F(Regions, ABlankBoardConfigurationTakesNoCreditRecovery) {
    const SDMDevice& adapter = port(kTamber);
    ASSERT_EQ(AppUpdateOptionRomEx2(adapter, Image(4, 0xFF), kRegionFcBoardConfig, true), 0u);
    writes();
    EXPECT_EQ(ConfigureAdapterBBCRSCN(adapter, true, 6, false), kBbcrSignatureInvalid);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Regions, ThePersonalityChangesOnlyWhereBoardAndChipPermitIt) {
    const SDMDevice& adapter = port(kOrvellFc);
    const Image before = content(adapter, kRegionFeatureConfig);
    EXPECT_EQ(ChangeAdapterActiveFeatureConfig(adapter, kCnaPersonality), 0);
    EXPECT_EQ(writes(), one_good_write);
    EXPECT_EQ(changes(before, content(adapter, kRegionFeatureConfig), {252}), Places{4});

    for (const auto& [region, status] : {std::pair(kRegionFeatureMask, kPersonalityUnsupported),
                                         std::pair(kRegionBoardConfig, kPersonalityLocked)}) {
        ASSERT_EQ(AppUpdateOptionRomEx2(adapter, Image(68), region, true), 0u);
        writes();
        EXPECT_EQ(DisplayAdapterActiveFeatureConfig(adapter), status);
        EXPECT_EQ(ChangeAdapterActiveFeatureConfig(adapter, kFcPersonality), status);
        EXPECT_TRUE(writes().empty());
    }
}

}  // namespace
