// The state of the network, bridging, tests of a port, and counters.
#include "tests/iscsimgr/support/targets.h"

TEST_P(BothRoutes, TellsTheAddressesOfPortAndSession) {
    // Only the first byte is 0xEE, which is enough to see that a refused call clears the record.
    IpStateRecord state{{0xEE}};
    DeviceIpRecord session;
    EXPECT_EQ(SDGetIPState(open(k7610), 0, &state), ISCSI_INCOMPATIBLE);
    EXPECT_EQ(state.bytes[0], 0);
    EXPECT_EQ(SDQueryDeviceCurrentIP(open(k7610), 0, &session), ISCSI_INCOMPATIBLE);
    ASSERT_EQ(SDGetIPState(open(k7620), 0, &state), ISCSI_OK);
    EXPECT_EQ(std::tuple(state.bytes[3], state.bytes[16]), std::tuple(11, 5));
    ASSERT_EQ(SDQueryDeviceCurrentIP(open(k9320), 0, &session), ISCSI_OK);
    EXPECT_EQ(session.bytes[3], 200);
}

TEST_P(BothRoutes, Ipv6TablesShowTheRowsInUse) {
    // Three rows are in use, and a row carries its number plus one in byte 15: row 127 shows 128
    // in the third entry, row 5 shows 6 in the second.
    machine.set(k7630.record, "neighbours", "0,5,127");
    const u32 handle = open(k7630);
    u32 count = 0;
    EXPECT_EQ(SDGetNeighborCacheSize(open(k7620), &count), ISCSI_INCOMPATIBLE);
    ASSERT_EQ(SDGetDestinationCacheSize(handle, &count), ISCSI_OK);
    std::vector<DestinationCacheEntry> destinations(count);
    ASSERT_EQ(SDGetDestinationCache(handle, 0, destinations.data(), &count), ISCSI_OK);
    EXPECT_EQ(destinations.at(2).bytes[15], 128);

    // There is room for two of the three rows. Both are filled, yet the status tells of the lack
    // and the count comes back as 0.
    std::vector<NeighborCacheEntry> neighbours(count = 2);
    EXPECT_EQ(SDGetNeighborCache(handle, 0, neighbours.data(), &count), ISCSI_BUFFER_TOO_SMALL);
    EXPECT_EQ(std::tuple(count, neighbours[1].bytes[15]), std::tuple(0, 6));

    // The count is 0 from the call before, so a null list is allowed here: there is nothing to
    // write to.
    EXPECT_EQ(SDGetDefaultRouterList(handle, nullptr, &count), ISCSI_OK);
    EXPECT_EQ(SDSendIPv6RouterSolic(handle, {}), by_route(ISCSI_OK, ISCSI_NOT_SUPPORTED));
    DefaultRouterEntry routers[3];
    LocalPrefixEntry prefixes[5];
    ASSERT_EQ(SDGetDefaultRouterList(handle, routers, &(count = 3)), ISCSI_OK);
    // by_route takes the driver's value first and the library's second. Both routes report
    // success, but only the driver's has a row to show. The count is both room and result, so it
    // is set anew before a call.
    EXPECT_EQ(count, by_route(1, 0));
    ASSERT_EQ(SDGetLocalPrefixList(handle, prefixes, &(count = 5)), ISCSI_OK);
    EXPECT_EQ(count, by_route(1, 0));
}

TEST_P(BothRoutes, LoopbackPingAndBeaconPassAndFail) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        DiagPingRequest ping = {kPortal, 1};
        EXPECT_EQ(SDPerformLoopBackTest(handle, ISCSI_LOOPBACK_EXTERNAL), ISCSI_OK);
        EXPECT_EQ(SDDiagPing(handle, &ping, 0), ISCSI_OK);
        // With the link down the external loopback and the ping fail, while the internal loopback
        // does not need the link. The ping's status differs by route.
        machine.set(port.record, "link", "down");
        EXPECT_EQ(SDPerformLoopBackTest(handle, ISCSI_LOOPBACK_EXTERNAL), ISCSI_PASSTHRU_FAILED);
        EXPECT_EQ(SDPerformLoopBackTest(handle, ISCSI_LOOPBACK_INTERNAL), ISCSI_OK);
        EXPECT_EQ(SDDiagPing(handle, &ping, 0), by_route(ISCSI_FAILED, 0x40000075u));

        EXPECT_EQ(SDSetBeaconing(handle, 1), port.converged() ? ISCSI_OK : ISCSI_WRONG_MODEL);
        // On a model that refuses beaconing, the state of the port must be unchanged as well.
        EXPECT_EQ(machine.get(port.record, "beacon"), port.converged() ? "on" : "off");
    }
    // A failure below is not passed on as it is: the 1 becomes a status about the driver.
    machine.fault(by_route("ioctl:0x1B/0", "TDRDiagTest"), k9320.record, 1);
    EXPECT_EQ(SDSetBeaconing(open(k9320), 0), ISCSI_WRONG_DRIVER);
}

TEST_F(Iscsi, BridgingHasThreeViews) {
    const u32 handle = open(k9410);
    DcbxControl control;
    DcbxData data;
    EXPECT_EQ(SDGetiDCBXData(open(k9320), &control, &data), ISCSI_WRONG_MODEL);
    ASSERT_EQ(SDGetiDCBXData(handle, &control, &data), ISCSI_OK);
    // One request for the flags, three views with three kinds and a whole each, and three repeated
    // for the current view: 1 + 3 * 4 + 3 = 16.
    EXPECT_EQ(machine.calls(request(INT_CC_DCBX_TLV)).size(), 16);
    // The simulated views differ in their bandwidths, so a mix-up of two views would show.
    EXPECT_EQ(std::tuple(data.Local.Groups[1].Bandwidth, data.Current.Groups[1].Bandwidth,
                         data.Remote.Groups[1].Bandwidth),
              std::tuple(40, 50, 60));
    const DcbxView& view = data.Remote;
    EXPECT_EQ(
        std::tuple(view.Priorities[4].GroupID, view.Priorities[4].EnablePFC, view.Priorities[3].EnablePFC),
        std::tuple(1, 1, 0));
    // 0xEF has every bit but bit 4, since priority 4 belongs to group 1, as checked above.
    EXPECT_EQ(std::tuple(view.Groups[0].PriorityBits, view.NumPFC_TCs, view.NumPG_TCs),
              std::tuple(0xEF, 8, 2));
    EXPECT_EQ(std::tuple(view.AppProtoCount, view.app[0].AppProtocolID, view.app[1].OUI_ID),
              std::tuple(2, 3260, 0x1B21));
    // The raw data of the three views lie one behind the other, the remote view's last, hence the
    // offset of two sizes.
    EXPECT_EQ(std::memcmp(data.combined + 2 * view.SizeTLVData, view.TLVParmsAndData, view.SizeTLVData), 0);

    // Behind the flags come each view's three kinds and all of them together; for the current view, its kinds
    // once more.
    using Valid = std::tuple<u32, u32, u32>;
    // Refuses a run of requests, counted from 1, and gives the flags for the current, local and
    // remote view in that order. The fault is removed again, so that the next count starts afresh.
    const auto refuse = [&](u32 first, u32 requests) {
        const std::string name = fault({{"call", request(INT_CC_DCBX_TLV)},
                                        {"nth", std::to_string(first)},
                                        {"times", std::to_string(requests)},
                                        {"status", "1"}});
        const u32 status = SDGetiDCBXData(handle, &control, &data);
        machine.remove(name);
        // The local view alone decides the status: without the current or the remote one the call
        // still succeeds.
        EXPECT_EQ(status, data.Local.AreTLVsValid ? ISCSI_OK : ISCSI_MAILBOX_FAILED);
        return Valid(data.Current.AreTLVsValid, data.Local.AreTLVsValid, data.Remote.AreTLVsValid);
    };
    // Request 1 reads the flags, 2 to 5 and again 6 to 8 the current view, 9 to 12 the local one,
    // 13 to 16 the remote one. Losing all three kinds or the whole makes a view invalid: {9, 3}
    // takes requests 9, 10 and 11 and so the local view.
    const std::pair<std::pair<u32, u32>, Valid> refusals[] = {
        {{2, 3}, {0, 1, 1}},  {{5, 1}, {0, 1, 1}},  {{6, 3}, {0, 1, 1}},  {{9, 3}, {1, 0, 1}},
        {{12, 1}, {1, 0, 1}}, {{13, 3}, {1, 1, 0}}, {{16, 1}, {1, 1, 0}},
    };
    for (const auto& [requests, valid] : refusals)
        EXPECT_EQ(refuse(requests.first, requests.second), valid) << requests.first;
    for (u32 kind = 0; kind < 3; ++kind)
        for (const auto& [first, seen] : {std::pair(6u, &data.Current), std::pair(9u, &data.Local)}) {
            // One lost kind leaves the view valid and only empties that kind. Refusing request 7,
            // which is 6 + 1, gives the current view a PFC size of 0.
            EXPECT_EQ(refuse(first + kind, 1), Valid(1, 1, 1));
            EXPECT_EQ(std::tuple(!seen->SizeAppTlv, !seen->SizePFCTlv, !seen->SizePGTlv),
                      std::tuple(kind == 0, kind == 1, kind == 2));
        }

    std::vector<u8> swapped(60);  // nine applications, each word backwards
    // Turned round, the first word begins with 0x08 0x3A: type 4 in the upper seven bits and
    // length 58. Those 58 bytes are 4 and nine applications of 6, and with the two bytes of type
    // and length they make 60. 0x0C 0xBC is 3260.
    swapped[3] = 4 << 1, swapped[2] = 58, swapped[5] = 0x0C, swapped[4] = 0xBC;
    machine.set(k9410.record, "dcbx", write("tlvs", swapped));
    machine.set(k9410.record, "link", "down");
    fault({{"call", request(INT_CC_DCBX_TLV)}, {"nth", "5"}, {"status", "1"}});
    ASSERT_EQ(SDGetiDCBXData(handle, &control, &data), ISCSI_OK);
    // The current view is lost to the refused request and the remote one while the link is down.
    // The local one is enough for success.
    EXPECT_EQ(std::tuple(data.Current.AreTLVsValid, data.Remote.AreTLVsValid, data.Local.AreTLVsValid),
              std::tuple(0, 0, 1));
    // Nine applications are announced, but no more than eight are taken over.
    EXPECT_EQ(std::tuple(data.Local.AppProtoCount, data.Local.app[0].AppProtocolID), std::tuple(8, 3260));

    machine.set(k9410.record, "dcbx", "none");
    EXPECT_EQ(SDGetiDCBXData(handle, &control, &data), ISCSI_MAILBOX_FAILED);
}

TEST_P(BothRoutes, BridgingSettingsAreWrittenWhenTheyChange) {
    DcbxConfig config, other, again;
    EXPECT_EQ(SDGetiDCBXConfig(open(k7630), &config), ISCSI_WRONG_MODEL);
    for (const IscsiPort& port : kConverged) {
        SCOPED_TRACE(port.record);
        const u32 first = open(port), second = open(port.instance + 1);
        ASSERT_EQ(SDGetiDCBXConfig(first, &other), ISCSI_OK);
        ASSERT_EQ(SDGetiDCBXConfig(second, &config), ISCSI_OK);
        machine.forget_calls();
        ASSERT_EQ(SDSetiDCBXConfig(second, &config), ISCSI_OK);
        // Writing back what was just read must not touch the flash.
        EXPECT_TRUE(flash_writes().empty());

        config.IsWilling ^= 1;
        config.IEEEPriorityTC[0] = port.model == ISCSI_MODEL_9520 ? 3 : 0;
        ASSERT_EQ(SDSetiDCBXConfig(second, &config), ISCSI_OK);
        ASSERT_EQ(SDGetiDCBXConfig(second, &again), ISCSI_OK);
        EXPECT_EQ(std::memcmp(&again, &config, sizeof config), 0);
        ASSERT_EQ(SDGetiDCBXConfig(first, &again), ISCSI_OK);
        // The neighbouring port's settings must come through the write unchanged.
        EXPECT_EQ(std::memcmp(&again, &other, sizeof other), 0);

        // 60 and 30 make only 90 per cent, which one model refuses and the others accept.
        config.LAN_Bandwidth_Percentage = 60, config.SAN_Bandwidth_Percentage = 30;
        EXPECT_EQ(SDSetiDCBXConfig(second, &config),
                  port.model == ISCSI_MODEL_9320 ? ISCSI_INVALID_PARAMETER : ISCSI_OK);
    }
}

namespace {
// The simulated counter at an offset of a port's block.
u64 counter(const IscsiPort& port, u32 offset) { return u64{port.instance + 1} << 32 | (offset / 8 + 1); }
// What a 64-bit field holds if a call leaves the filling of counters() alone.
constexpr u64 kUntouched = 0xAAAAAAAAAAAAAAAA;

// The record is given back after an expected failure too, so a caller can check that nothing was
// written to it.
template <typename Record>
Record counters(u32 (*get)(u32, Record*), u32 handle, u32 status = ISCSI_OK) {
    Record record;
    std::memset(&record, 0xAA, sizeof record);
    EXPECT_EQ(get(handle, &record), status);
    return record;
}
}  // namespace

TEST_P(BothRoutes, EachModelHasItsRecordOfCounters) {
    IscsiStatsBasic basic = counters(SDGetStatisticsiSCSI, open(k7610));
    // The upper half of a simulated counter is the instance plus one, the lower half its position:
    // offset 16 gives 16 / 8 + 1 = 3. A wrong port and a wrong offset both show.
    EXPECT_EQ(std::tuple(basic.MacRxFrames, basic.reserved104, basic.IscsiSequenceErrors),
              std::tuple(counter(k7610, 16), kUntouched, counter(k7610, 272)));

    basic = counters(SDGetStatisticsiSCSI, open(k7620));
    // Row i names the offsets in the port's block that add up to the 64-bit word at byte 8 * i of
    // the record. The empty row 13 is the reserved word at byte 104.
    const std::vector<u32> sources[] = {
        {0},   {8},   {120},      {128},      {200},      {208},      {248},           {256}, {264},
        {272}, {280}, {288},      {296},      {},         {312},      {320, 328, 336}, {344}, {352},
        {360}, {368}, {376, 384}, {392, 400}, {408, 416}, {424, 432}, {440, 448},      {464}, {472},
        {480}, {488}, {496},      {504},      {512},      {520},      {528},           {536}};
    for (u32 i = 0; i < std::size(sources); ++i) {
        // Row 15 adds offsets 320, 328 and 336: the lower halves give 41 + 42 + 43 = 126, the
        // upper ones three times the instance plus one.
        u64 sum = sources[i].empty() ? kUntouched : 0;
        for (u32 offset : sources[i]) sum += counter(k7620, offset);
        EXPECT_EQ(base::load_le64(base::bytes_of_record(basic), 8 * i), sum) << 8 * i;
    }

    const auto extended = counters(SDGetStatisticsiSCSIExtend, open(k7620));
    // Offset 456 is missing from the table above; only the extended record has a field for it.
    EXPECT_EQ(std::tuple(extended.reserved304, extended.EccErrorCorrections),
              std::tuple(kUntouched, counter(k7620, 456)));
    const auto of_7630 = counters(SDGetStatisticsiSCSI7630, open(k7630));
    EXPECT_EQ(std::tuple(of_7630.Ipv6TxPackets, of_7630.IscsiSequenceErrors, of_7630.reserved656[0]),
              std::tuple(counter(k7630, 352), counter(k7630, 648), 0xAA));
    for (const IscsiPort& port : kConverged) {
        const auto all = counters(SDGetStatisticsiSCSI9320, open(port));
        // The 32-bit extras carry no port number, so they are the same constants for all these
        // ports.
        EXPECT_EQ(std::tuple(all.TcpTxSegments, all.ExtraU32A[1], all.ExtraU64[1], all.ExtraU32B[87]),
                  std::tuple(counter(port, 448), 83, counter(port, 680), 130));
    }
    EXPECT_EQ(counters(SDGetStatisticsiSCSI, open(k7630), ISCSI_NOT_SUPPORTED).MacTxFrames, kUntouched);
}

TEST_F(Iscsi, CountersAreFetchedOnceAndClearedApart) {
    const u32 handle = open(k9320);
    machine.fault("ioctl:0x03/14", k9320.record, EXT_STATUS_ERR);
    // A failed fetch must leave the caller's record as it was.
    EXPECT_EQ(counters(SDGetStatisticsiSCSI9320, handle, ISCSI_FAILED).MacTxFrames, kUntouched);
    ASSERT_EQ(SDResetStatisticsiSCSI(handle, 0), ISCSI_OK);
    machine.forget_calls();
    EXPECT_EQ(counters(SDGetStatisticsiSCSI9320, handle).MacTxFrames, 0);
    // The whole record comes with a single request.
    EXPECT_EQ(machine.calls().size(), 1);
    // Clearing the iSCSI counters has left the general ones alone; those have a reset of their
    // own.
    EXPECT_EQ(counters(SDGetStatisticsGen, handle).values[6], 107);
    ASSERT_EQ(SDResetStatisticsGen(handle, 0), ISCSI_OK);
    EXPECT_EQ(counters(SDGetStatisticsGen, handle).values[6], 0);
}

TEST_F(Iscsi, AnEventIsAwaitedByItsPayload) {
    const u32 handle = open(k9320), any = UINT32_MAX;
    // A word with all bits set matches any value, so only the first word of the payload is
    // compared.
    u32 pattern[7] = {0, any, any, any, any, any, any};
    // Events have not been enabled yet, which gives -1 and not the 0 of a wait that found no
    // match.
    EXPECT_EQ(cvutil_WaitForAEN(handle, 0x8011, pattern, 0, 10, 2, nullptr), -1);
    ASSERT_EQ(SDEnableAeniSCSI(handle, 1000), ISCSI_OK);
    for (u32 first_word : {k9320.instance, 9u}) {
        pattern[0] = first_word;
        // The event is raised anew for each pattern: the port's own instance is found, a 9 is not.
        machine.set(k9320.record, "aen", "0x8011");
        EXPECT_EQ(cvutil_WaitForAEN(handle, 0x8011, pattern, 0, 1000, 3, nullptr),
                  first_word == k9320.instance);
    }
}
