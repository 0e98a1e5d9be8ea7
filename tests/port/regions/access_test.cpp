#include "port/regions/access.h"

#include "base/cli_status.h"
#include "base/host.h"
#include "port/regions/board_addresses.h"
#include "tests/support/ports.h"

using RegionAccess = WithPorts;

TEST_F(RegionAccess, ReadersTellAMissingRegionFromAFailedRead) {
    machine.only({"card4"});
    const SDMDevice& fc = port(0);
    std::vector<u8> data;
    ASSERT_EQ(GetOptionROMRegionData(fc, data, kRegionGlobalNvram), kSuccess);
    EXPECT_EQ(data.size(), 0x1000u);

    u32 size = 1;
    EXPECT_EQ(GetOptionROMRegionSize(fc, kRegionBoardConfig, size), kFlashRegionReadFailed);
    EXPECT_EQ(size, 0u);
    EXPECT_EQ(getHBAOptionROMInfos(fc, data, kRegionBoardConfig), kSuccess);
    EXPECT_EQ(data.size(), 0x1000u);

    machine.fault("SDGetOptionRomEx", "fc4", SDM_MAILBOX_FAILED, 1, 0);
    EXPECT_EQ(GetOptionROMRegionSize(fc, kRegionGlobalNvram, size), kFlashRegionReadFailed);
    EXPECT_EQ(size, 0x1000u);
    EXPECT_EQ(getHBAOptionROMInfos(fc, data, kRegionGlobalNvram), kFlashRegionInvalid);

    machine.fault("SDGetOptionRomLayout", "fc4", SDM_MAILBOX_FAILED, 1, 0);
    EXPECT_EQ(GetOptionROMRegionData(fc, data, kRegionGlobalNvram), kFlashLayoutReadFailed);
}

TEST_F(RegionAccess, WritersWaitForAResetAndGiveUpAfterThirtyCalls) {
    machine.only({"card4"});
    const std::vector<u8> data(16, 0x5A);
    const SDMDevice& fc = port(0);
    machine.fault("SDUpdateOptionRomEx2", "fc4", SDM_UNKNOWN, 1, 33);
    EXPECT_EQ(AppUpdateOptionRomEx2(fc, data, kRegionPreloadTable, false), SDM_UNKNOWN);
    EXPECT_EQ(machine.calls("SDUpdateOptionRomEx2").size(), 30u);
    EXPECT_EQ(AppUpdateOptionRomEx2(fc, data, kRegionPreloadTable, false), SDM_OK);

    machine.fault("SDUpdateOptionRomEx", "fc4", SDM_UNKNOWN);
    EXPECT_EQ(AppUpdateOptionRomEx(fc, data, kRegionPreloadTable, false), SDM_UNKNOWN);
}

TEST_F(RegionAccess, AWriteWithoutResetIsToldAsEachWriterPromises) {
    machine.only({"card4"});
    const std::vector<u8> data(16, 0x5A);
    const SDMDevice& fc = port(0);
    machine.fault("SDUpdateOptionRomEx2", "fc4", SDM_WRITTEN_NOT_RESET, 1, 0);
    bool no_reset = false;
    EXPECT_EQ(AppUpdateOptionRomEx2(fc, data, kRegionPreloadTable, no_reset), SDM_OK);
    EXPECT_EQ(AppUpdateOptionRomEx3(fc, data, kRegionPreloadTable, no_reset), SDM_WRITTEN_NOT_RESET);
    EXPECT_TRUE(no_reset);
}

TEST_F(RegionAccess, TheBoardConfigurationGivesEachPortItsEnodeAddress) {
    machine.only({"card11", "card13"});
    base::Mac mac{};
    EXPECT_EQ(GetR7VENodeMacAddrFromBrdCfg(port(1), mac), kSuccess);
    EXPECT_EQ(base::to_text(mac), "B4-C0-4A-0B-00-07");
    EXPECT_EQ(GetOrvellENodeMacAddrFromBrdCfg(port(2), mac), kSuccess);
    EXPECT_EQ(GetR7VENodeMacAddrFromBrdCfg(port(2), mac), kHbaFeatureUnsupported);
    EXPECT_EQ(base::to_text(mac), "B4-C0-4A-0D-00-06");
}
