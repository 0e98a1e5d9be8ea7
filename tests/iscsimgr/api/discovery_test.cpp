// SendTargets and iSNS.
#include "base/outside/iscsi_network.h"
#include "base/text.h"

#include "tests/iscsimgr/support/targets.h"

namespace {
// `count` is what the call reports. It can be larger than the number of records when there was too
// little room.
struct Found {
    u32 status, count;
    std::vector<SendTargetsRecord> records;
};
// The count goes in as the room and comes back as the number of targets found.
Found discover(u32 handle, u32 room = 4, u16 chap_index = 0, const IscsiIpAddress& portal = kPortal) {
    Found found = {0, room, std::vector<SendTargetsRecord>(room)};
    found.status = SDSetSendTarget(handle, portal, chap_index, 1, found.records.data(), &found.count);
    return found;
}

// Builds 198.51.network.host without a port number. A later reading returns port 3205 all the
// same.
IsnsServerConfig server_at(u8 network, u8 host) {
    IsnsServerConfig config{};
    config.options[0] = 1;
    config.address = {{198, 51, network, host}, ISCSI_IPV4, {}};
    return config;
}

struct Known {
    u32 status, count;
    std::vector<IsnsDiscoveredTarget> records;
};
Known known(decltype(SDGetAlliSNSDiscoveredTargets)* list, u32 handle, u32 room) {
    // Starts the count at 99, so a call that forgets to set it cannot pass for one that found
    // nothing. The room is handed over in bytes, not in records.
    Known result = {0, 99, std::vector<IsnsDiscoveredTarget>(room)};
    result.status = list(handle, &result.count, result.records.data(), room * sizeof(IsnsDiscoveredTarget));
    return result;
}
}  // namespace

TEST_P(BothRoutes, APortalNamesItsTargetsWithAllTheirAddresses) {
    add_ipv6_portal(machine);
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        // The first port of a card sends its list in one piece and a port with a higher instance
        // in more, so the loop covers both cases.
        machine.set("portal1", "pieces", std::to_string(port.instance + 1));
        machine.set("portal1", "temper", port.converged() ? "text" : "");
        const u32 handle = open(port);
        const auto [status, count, records] = discover(handle);
        // Two targets but three records, because the first has an IPv4 and an IPv6 address and
        // each address gets its own record.
        ASSERT_EQ(std::pair(status, count), std::pair(ISCSI_OK, 3u));
        EXPECT_STREQ(records[1].targetName, kArray1);
        EXPECT_EQ(std::memcmp(&records[1].ipAddress, &kPortal6, sizeof kPortal6), 0);
        EXPECT_EQ(std::pair(records[1].portNumber, records[1].portalGroupTag),
                  (std::pair<u16, u16>(3260, 6)));
        EXPECT_STREQ(records[2].targetName, kArray2);

        // With room for one record the first is still filled in, and the count tells how many
        // would have been needed.
        const Found cut = discover(handle, 1);
        EXPECT_EQ(std::pair(cut.status, cut.count), std::pair(ISCSI_BUFFER_TOO_SMALL, 3u));
        EXPECT_STREQ(cut.records[0].targetName, kArray1);
        EXPECT_EQ(discover(handle, 4, 0, kPortal6).count, port.model >= ISCSI_MODEL_7630 ? 2 : 0);
        // Starts at 7 to show that the call sets it. Asking with no room and no buffer is allowed
        // and gives 0 with ISCSI_OK.
        u32 none = 7;
        EXPECT_EQ(SDSetSendTarget(handle, kPortal, 0, 0, nullptr, &none), ISCSI_OK);
        EXPECT_EQ(none, 0);
    }
    EXPECT_TRUE(flash_writes().empty());
}

// 80 targets do not fit into one PDU. Real portals send the pieces in either way.
TEST_P(BothRoutes, ALongListArrivesWhole) {
    std::string targets;
    std::vector<std::string> names;
    for (u32 i = 0; i < 80; ++i) {
        const std::string number = std::to_string(i);
        names.push_back("iqn.2009-05.example.simstor:pool.volume" + number);
        machine.add("itarget", "volume" + number, {{"name", names.back()}});
        targets += (i ? ",volume" : "volume") + number;
    }
    machine.set("portal1", "targets", targets);
    const u32 handle = open(k9410);
    // Nine rounds, three ways of cutting times three ways of sending. The names are compared by
    // position, so a piece that is lost, repeated or out of order shows up.
    for (const char* pieces : {"1", "3", "7"})
        for (const char* temper : {"waiting", "", "padded"}) {
            SCOPED_TRACE(temper + std::string(pieces));
            machine.set("portal1", "pieces", pieces);
            machine.set("portal1", "temper", temper);
            const auto [status, count, records] = discover(handle, 100);
            ASSERT_EQ(std::pair(status, count), std::pair(ISCSI_OK, 80u));
            for (u32 i = 0; i < count; ++i) EXPECT_EQ(records[i].targetName, names[i]);
        }
}

TEST_P(BothRoutes, APortalMayWantALogin) {
    machine.set("portal1", "user", kUser);
    machine.set("portal1", "secret", kSecret);
    const u32 handle = open(k7630);
    ASSERT_EQ(store(handle, chap(kUser, kSecret), 5), ISCSI_OK);
    // Without a CHAP index the login is refused, and each route reports that with a status of its
    // own. Index 5 points at the entry stored just before.
    EXPECT_EQ(discover(handle).status, by_route(ISCSI_DEVICE_NOT_READY, 0x4000006Du));
    const Found found = discover(handle, 2, 5);
    ASSERT_EQ(found.status, ISCSI_OK);
    EXPECT_EQ(found.records[1].chapIndex, by_route(5, 0));
}

TEST_F(Iscsi, ABadPortalLeavesNoSessionBehind) {
    const u32 handle = open(k9410);
    // A failure has to report no targets and leave entry 511 in state 0. Otherwise the next
    // attempt would run into the remains of this one.
    auto expect_failure = [&](u32 status) {
        const Found found = discover(handle);
        EXPECT_EQ(std::pair(found.status, found.count), std::pair(status, 0u));
        EXPECT_EQ(state_of(handle, 511), 0);
    };
    for (const char* temper : {"silent", "short", "endless", "garbage"}) {
        SCOPED_TRACE(temper);
        machine.set("portal1", "temper", temper);
        expect_failure(ISCSI_FAILED);
    }
    machine.set("portal1", "temper", "");
    // The call to break, which of its occurrences, and the status expected from the discovery.
    // Each call takes effect and then reports an error, so there is something to clean up.
    const std::tuple<const char*, const char*, u32> faults[] = {{"mbox:0x6B", "1", ISCSI_DEVICE_NOT_READY},
                                                                {"mbox:0x63", "1", ISCSI_DEVICE_NOT_READY},
                                                                {"mbox:0x64", "3", ISCSI_DEVICE_NOT_READY},
                                                                {"item:0x8D", "1", ISCSI_DEVICE_NOT_FOUND},
                                                                {"item:0x8D", "2", ISCSI_FAILED}};
    for (auto [call, nth, status] : faults) {
        SCOPED_TRACE(call);
        fault({{"call", call}, {"nth", nth}, {"status", "9"}, {"after", "1"}});
        expect_failure(status);
    }
    machine.set(k9410.record, "link", "down");
    expect_failure(ISCSI_DEVICE_NOT_READY);
    machine.set(k9410.record, "link", "up");
    // After all these failures the same handle finds both targets again.
    EXPECT_EQ(discover(handle).count, 2);
}

TEST_P(BothRoutes, AnIsnsServerTellsItsTargetsInBothForms) {
    add_ipv6_portal(machine);
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        // Before a server is set the list is empty, and that counts as success and not as an
        // error.
        Known list = known(SDGetAlliSNSDiscoveredTargets_V2, handle, 3);
        EXPECT_EQ(std::pair(list.status, list.count), std::pair(ISCSI_OK, 0u));
        ASSERT_EQ(SDSet_iSNSDiscoveryConfig(handle, server_at(100, 201)), ISCSI_OK);
        IsnsServerConfig config{};
        ASSERT_EQ(SDGet_iSNSDiscoveryConfig(handle, &config), ISCSI_OK);
        EXPECT_EQ(std::tuple(config.options[0], config.address.address[3], config.portNumber),
                  std::tuple(1, 201, 3205));

        // This form has one record for each target with its portals inside, so there are two
        // records and the first has two portals. The V2 form gives one record for each address,
        // which makes three.
        list = known(SDGetAlliSNSDiscoveredTargets, handle, 2);
        EXPECT_EQ(std::tuple(list.status, list.count, list.records[0].portalCount), std::tuple(0, 2, 2));
        for (u32 tag : {0x10001, 0}) {  // the server's own answers, then the driver's blocks
            list = known(SDGetAlliSNSDiscoveredTargets_V2, handle, 3);
            ASSERT_EQ(std::pair(list.status, list.count), std::pair(ISCSI_OK, 3u));
            EXPECT_EQ(list.records[1].portals[0].ipAddress.addressType, ISCSI_IPV6);
            EXPECT_STREQ(list.records[2].iscsiName, kArray2);
            const IsnsPortal& portal = list.records[2].portals[0];
            EXPECT_EQ(std::tuple(portal.ipAddress.address[3], portal.portNumber, portal.portalGroupTag),
                      std::tuple(200, 3260, tag));
            list = known(SDGetAlliSNSDiscoveredTargets_V2, handle, 1);
            EXPECT_EQ(std::pair(list.status, list.count), std::pair(ISCSI_BUFFER_TOO_SMALL, 3u));
            // Set at the end of the first round, this fault closes the first source. The second
            // round must then find the same targets another way, where the portal group tag is 0.
            machine.fault(by_route("ioctl:0x03/15", "TDRGetISNSTargetBuffer"), port.record, 1);
        }
    }
}

TEST_P(BothRoutes, AnOddAnswerAboutOneTargetHidesNoOther) {
    machine.set(k9320.record, "isns", "on");
    const u32 handle = open(k9320);
    // What the server says about the first target, the names that must remain, and the tag of the
    // first record. Only "nameless" drops a target, and in that row the tag checked is that of the
    // second one.
    const struct {
        const char* answer;
        std::vector<std::string> names;
        u32 tag;
    } cases[] = {
        {"", {kArray1, kArray2}, 0x10001},    {"unset", {kArray1, kArray2}, 0x10000},
        {"cut", {kArray1, kArray2}, 0x10001}, {"padded", {kArray1, kArray2}, 0x10001},
        {"nameless", {kArray2}, 0x10001},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(row.answer);
        machine.set("array1", "isns", row.answer);
        const auto [status, count, records] = known(SDGetAlliSNSDiscoveredTargets_V2, handle, 4);
        ASSERT_EQ(status, ISCSI_OK);
        ASSERT_EQ(count, row.names.size());
        for (u32 i = 0; i < count; ++i) {
            EXPECT_EQ(records[i].iscsiName, row.names[i]);
            EXPECT_EQ(records[i].portals[0].portNumber, 3260);
        }
        EXPECT_EQ(records[0].portals[0].portalGroupTag, row.tag);
    }
}

TEST_F(Iscsi, IsnsTargetsComeInWholeBlocks) {
    // Forty more beside the two that are already there make 42. With room for 40 the list stops at
    // 32 and reports that, so unlike in the V2 form the count does not tell the room needed. Room
    // for 42 brings them all.
    for (u32 i = 0; i < 40; ++i) machine.add("itarget", base::format("more%u", i), {{"name", "iqn.more"}});
    machine.set(k9320.record, "isns", "on");
    const u32 handle = open(k9320);
    const Known cut = known(SDGetAlliSNSDiscoveredTargets, handle, 40);
    EXPECT_EQ(std::pair(cut.status, cut.count), std::pair(ISCSI_BUFFER_TOO_SMALL, 32u));
    EXPECT_EQ(known(SDGetAlliSNSDiscoveredTargets, handle, 42).count, 42);
}

TEST_F(Iscsi, AnIsnsServerMustBeWithinReach) {
    const u32 handle = open(k7630);
    IsnsServerConfig by_ipv6 = server_at(0, 0);
    // Replaces the IPv4 address, so only the options of server_at() are left in use.
    by_ipv6.address = kPortal6;
    EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, by_ipv6), ISCSI_ISNS_IPV6_NOT_ACTIVE);
    EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, server_at(7, 1)), ISCSI_ISNS_INVALID_ADDRESS);
    // Both refusals must come before anything is sent to the card, so iSNS is still off. The same
    // address is then accepted once the subnet check is switched off.
    EXPECT_EQ(machine.get(k7630.record, "isns"), "off");
    set_features(0, ISCSI_FEATURE2_NO_SUBNET_CHECK);
    EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, server_at(7, 1)), ISCSI_OK);
    ASSERT_EQ(SDDisableACB(handle), ISCSI_OK);
    EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, server_at(100, 201)), ISCSI_ISNS_IPV4_NOT_ACTIVE);
    set_features(0, ISCSI_FEATURE2_NO_ADDRESS_CHECK);
    EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, server_at(100, 201)), ISCSI_OK);
}

TEST_P(BothRoutes, AnIsnsServerThatArrivedInSpiteOfAnErrorIsASuccess) {
    const u32 handle = open(k9320);
    const std::string set =
        by_route(request(EXT_CC_SET_DATA, EXT_SC_SET_ISNS_SERVER), std::string("TDRSetISNSServer"));
    // Nothing arrives, everything arrives, or the first 4 bytes do. The last row uses host 202,
    // because 201 is already set by the row before and would look like a success.
    const struct {
        const char *arrives, *most_bytes;
        u8 host;
        bool succeeds;
    } kCases[] = {{"0", "", 201, false}, {"1", "", 201, true}, {"1", "4", 202, false}};
    for (const auto& row : kCases) {
        SCOPED_TRACE(&row - kCases);
        const std::string failing =
            fault({{"call", set}, {"status", "1"}, {"after", row.arrives}, {"short", row.most_bytes}});
        machine.forget_calls();
        EXPECT_EQ(SDSet_iSNSDiscoveryConfig(handle, server_at(100, row.host)) == ISCSI_OK, row.succeeds);
        // The outcome is judged without sending the setting a second time.
        EXPECT_EQ(machine.calls(set).size(), 1);
        machine.remove(failing);
    }
}

TEST_P(BothRoutes, ATextLongerThanTheRoomIsStillCounted) {
    // array1 and nine more give ten targets. There is room for one, yet the rest of the text must
    // be read to the end for the count to be 10.
    std::string targets = "array1";
    for (u32 i = 0; i < 9; ++i) {
        machine.add("itarget", base::format("more%u", i), {{"name", base::format("iqn.more%u", i)}});
        targets += base::format(",more%u", i);
    }
    machine.set("portal1", "targets", targets);
    machine.set("portal1", "temper", "text");
    const Found cut = discover(open(k9320), 1);
    EXPECT_EQ(std::pair(cut.status, cut.count), std::pair(ISCSI_BUFFER_TOO_SMALL, 10u));
    EXPECT_STREQ(cut.records[0].targetName, kArray1);
}

TEST_P(BothRoutes, ABrokenIsnsReadingDoesNotShortenTheNext) {
    machine.set(k9320.record, "isns", "on");
    const u32 handle = open(k9320);
    // Breaks the second reading, so the list fails after it has begun. The next call on the same
    // handle must start afresh and find both targets.
    machine.fault(by_route("ioctl:0x03/15", "TDRGetISNSTargetBuffer"), k9320.record, 1, 2);
    EXPECT_NE(known(SDGetAlliSNSDiscoveredTargets_V2, handle, 3).status, ISCSI_OK);
    const Known again = known(SDGetAlliSNSDiscoveredTargets_V2, handle, 3);
    EXPECT_EQ(std::pair(again.status, again.count), std::pair(ISCSI_OK, 2u));
}
