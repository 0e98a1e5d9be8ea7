// Demo mode: every setting is a key of the file in the working directory.
#include <fstream>

#include "base/file.h"
#include "tests/nicmgr/api/library.h"

namespace {

const std::string kPort = "host.cna.ethernet.hba.0.port.0.";

class DemoPort : public WithLibrary {
  protected:
    // The only port of a file that has these lines besides.
    static CNA_HANDLE with(const std::vector<std::string>& lines) {
        std::ofstream file("agent.properties");
        file << "host.demomode=1\n"
                "host.cna.ethernet.hba.count=1\n"
                "host.cna.ethernet.hba.0.port.count=1\n"
                "host.cna.fc.hba.0.port.0.wwpn=2100000000000001\n"
             << kPort << "serial=DEMO1\n"
             << kPort << "mac.address=020000000001\n";
        for (const std::string& line : lines) file << kPort << line << "\n";
        file.close();
        start();
        CNA_HANDLE handle = 0;
        EXPECT_EQ(cnaOpenPortByPhysMACAddr({{2, 0, 0, 0, 0, 1}, {}}, &handle), CNA_STATUS_OK);
        return handle;
    }
    static bool has(const std::string& line) {
        return base::file::read_text("agent.properties")->find(kPort + line + "\n") != std::string::npos;
    }
};

template <auto getter>
u32 value_of(CNA_HANDLE port) {
    return got(getter, port);
}

TEST_F(DemoPort, EachSingleValueHasItsKey) {
    const struct {
        std::string key;
        std::function<CNA_STATUS(CNA_HANDLE, u32)> set;
        u32 (*get)(CNA_HANDLE);
        u32 value;
    } cases[] = {
        {"Status", cnaSetPortEnabled, value_of<cnaGetPortEnabled>, 1},
        {"rateControlEnabled", cnaSetRateControlEnabled, value_of<cnaGetRateControlEnabled>, 1},
        {"promiscuousModeEnabled", cnaSetPromiscuousModeEnabled, value_of<cnaGetPromiscuousModeEnabled>, 1},
        {"rssEnabled", cnaSetRSSModeEnabled, value_of<cnaGetRSSModeEnabled>, 1},
        {"headerDataSplitEnabled", cnaSetHeaderDataSplitEnabled, value_of<cnaGetHeaderDataSplitEnabled>, 1},
        {"interruptModerationEnabled", cnaSetInterruptModerationEnabled,
         value_of<cnaGetInterruptModerationEnabled>, 1},
        {"giantSendOffload", cnaSetGiantSendOffloadEnabled, value_of<cnaGetGiantSendOffloadEnabled>, 3},
        {"txWorkQueueSize", cnaSetTxWorkQueueSize, value_of<cnaGetTxWorkQueueSize>, 256},
        {"rxCompletionQueueSize", cnaSetRxCompletionQueueSize, value_of<cnaGetRxCompletionQueueSize>, 2048},
        {"phyportvlan.id", cnaSetPortVLANID, value_of<cnaGetPortVLANID>, 4094},
        {"priorityFlowControl", cnaSetPriorityFlowControl,
         [](CNA_HANDLE port) { return got(cnaGetPriorityFlowControl, port, nullptr); }, CNA_FLOWCONTROL_ON},
    };
    std::vector<std::string> lines;
    for (const auto& row : cases) lines.push_back(row.key + "=0");
    const CNA_HANDLE handle = with(lines);
    for (const auto& row : cases) {
        SCOPED_TRACE(row.key);
        EXPECT_TRUE(has(row.key + "=0"));
        EXPECT_EQ(row.set(handle, row.value), CNA_STATUS_OK);
        EXPECT_TRUE(has(row.key + "=" + std::to_string(row.value)));
        EXPECT_EQ(row.get(handle), row.value);
    }
}

TEST_F(DemoPort, OffloadsAreCheckedAndZeroKeepsAValue) {
    const CNA_HANDLE handle = with({"tcp.ipv4.checksumOptions=3", "tcp.ipv6.checksumOptions=1",
                                    "udp.ipv4.checksumOptions=4", "udp.ipv6.checksumOptions=1",
                                    "ipv4.lsoEnabled=true", "ipv4.v2.lsoEnabled=1", "ipv6.v2.lsoEnabled=0"});
    CNA_TOE_CFG config{}, running{};
    config.IPv4TCPOffload = 9;
    EXPECT_EQ(cnaSetChecksumOffloadConfig(handle, config), CNA_STATUS_OUT_OF_RANGE);
    config.IPv4TCPOffload = 0;
    config.IPv6TCPOffload = CNA_TOE_AUTO;
    EXPECT_EQ(cnaSetChecksumOffloadConfig(handle, config), CNA_STATUS_OK);
    config = got(cnaGetChecksumOffloadConfig, handle, &running);
    EXPECT_EQ(std::tuple(config.IPv4TCPOffload, config.IPv4UDPOffload, config.IPv6TCPOffload),
              std::tuple(3u, 4u, 2u));
    EXPECT_EQ(std::tuple(running.IPv4TCPOffload, running.IPv6TCPOffload), std::tuple(3u, 5u));

    EXPECT_EQ(got(cnaGetLargeSendOffloadEnabled, handle), CNA_LSO_IPV4);
    EXPECT_EQ(cnaSetLargeSendOffloadEnabled(handle, CNA_LSO_IPV6_V2), CNA_STATUS_OK);
    EXPECT_TRUE(has("ipv4.lsoEnabled=0") && has("ipv4.v2.lsoEnabled=0") && has("ipv6.v2.lsoEnabled=1"));
}

TEST_F(DemoPort, RecordsComeFromSeveralKeys) {
    const CNA_HANDLE handle =
        with({"jumbo.rxMaxSize=1500", "jumbo.txMaxSize=1500", "jumbo.rxEnabled=0", "jumbo.txEnabled=0",
              "wol.enabled=TRUE", "wol.wakeupEvents=0x100000000", "link.speed=10000", "link.status=1",
              "link.duplex=3", "link.flowControlEnabled=1", "assigned.mac.address=020000000002", "beacon=1",
              "stats.gmac.txPkts=7"});
    auto frames = got(cnaGetJumboFramesConfig, handle);
    frames.rxMaxSize = 9000;
    frames.rxEnabled = CNA_TRUE;
    EXPECT_EQ(cnaSetJumboFramesConfig(handle, frames), CNA_STATUS_OK);
    EXPECT_TRUE(has("jumbo.rxMaxSize=9000") && has("jumbo.txMaxSize=1500") && has("jumbo.rxEnabled=1"));
    EXPECT_EQ(got(cnaGetWOLConfig, handle).WakeUpEvents + 0, u64{1} << 32);
    EXPECT_EQ(got(cnaGetLinkProperties, handle).Speed + 0, 10000u);
    EXPECT_EQ(got(cnaGetPortBeaconStatus, handle), CNA_BEACON_ON);

    EXPECT_EQ(cnaSetConfigLocalAdminAddress(handle, {{1, 0, 0x5E, 0, 0, 1}, {}}), CNA_STATUS_INVALID_MAC);
    EXPECT_EQ(cnaSetConfigLocalAdminAddress(handle, {{2, 0, 0, 0, 0, 0xAB}, {}}), CNA_STATUS_OK);
    EXPECT_STREQ(cnaMACAddrToStr(got(cnaGetCurrentAddress, handle, false)), "02:00:00:00:00:ab");

    CNA_XGMAC_STATISTICS counters;  // those before a missing key are filled
    EXPECT_EQ(cnaGetXGMACStatistics(handle, &counters), CNA_STATUS_NO_PROPERTY);
    EXPECT_EQ(counters.txPkts + 0, 7u);
}

}  // namespace
