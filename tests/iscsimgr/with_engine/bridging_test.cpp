// A converged port's bridging settings are one region of its flash, which libnicmgr reads too.
#include "nicmgr.h"
#include "tests/iscsimgr/support/host.h"

namespace {
CNA_DCBX_PORT_CONFIG shown_by_nic_library(const char* ifname) {
    CNA_INTERFACE_ATTR interface {};
    CNA_HANDLE port = 0;
    CNA_DCBX_PORT_CONFIG config{};
    EXPECT_EQ(cnaGetInterface(ifname, &interface), CNA_STATUS_OK);
    EXPECT_EQ(cnaOpenPortByPhysMACAddr(interface.MacAddr, &port), CNA_STATUS_OK);
    EXPECT_EQ(cnaGetDCBXConfig(port, &config), CNA_STATUS_OK);
    return config;
}
}  // namespace

TEST_F(Iscsi, TheNicLibraryShowsTheBridgingSettingsThatWereSet) {
    const struct {
        IscsiPort card;
        const char *first, *second;
    } cases[] = {{k9320, "eth6", "eth7"}, {k9410, "eth8", "eth9"}, {k9520, "eth10", "eth11"}};
    cnaSetCacheDataMode(1);
    cnaLoadLibrary();
    cnaRefreshCacheData();
    for (const auto& [card, first, second] : cases) {
        SCOPED_TRACE(second);
        const u32 handle = open(card.instance + 1);
        DcbxConfig config;
        ASSERT_EQ(SDGetiDCBXConfig(handle, &config), ISCSI_OK);
        config.IsWilling ^= 1;
        config.SAN_Bandwidth_Percentage = 35, config.LAN_Bandwidth_Percentage = 65;
        std::ranges::fill(config.GroupPercentages, 35);
        ASSERT_EQ(SDSetiDCBXConfig(handle, &config), ISCSI_OK);

        const CNA_DCBX_PORT_CONFIG shown = shown_by_nic_library(second);
        EXPECT_EQ(shown.IsWilling, config.IsWilling);
        EXPECT_EQ(shown.SAN_Bandwidth_Percentage, 35);
        EXPECT_NE(shown_by_nic_library(first).IsWilling, config.IsWilling);
    }
    cnaDeleteCacheData();
    cnaFreeLibrary();
}
