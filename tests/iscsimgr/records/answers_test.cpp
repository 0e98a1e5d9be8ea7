// What portals and iSNS servers say, in forms that the simulated ones never use.
#include <gtest/gtest.h>

#include "base/text.h"
#include "iscsimgr/network/isns_answer.h"
#include "iscsimgr/targets/luns.h"
#include "iscsimgr/targets/target_text.h"

using namespace iscsi;

TEST(TargetText, GivesARecordForEachAddress) {
    const std::pair<std::string, const char*> cases[] = {
        {"TargetName=a|TargetAddress=10.0.0.5:3261,1|TargetAddress=10.0.0.6,2|", "a 5 3261 1;a 6 99 2;"},
        {"TargetName=a|TargetName=b|TargetAddress=[fe80::2]:3261,3|", "a 9 99 0;b v6 2 3261 3;"},
        {"TargetName=a||TargetName=b|TargetAddress=[::ffff:1.2.3.4],4|", "a 9 99 0;b v6 4 99 4;"},
        {"TargetName=a|TargetAddress=10.0.0.5|TargetAddress=10.0.0.6:0|", "a 5 99 0;a 6 99 0;"},
        {"TargetName=a|TargetAddress=10.0.0.5:32", "a 5 0 0;"},
        {"TargetName=a|TargetName=TargetAddress|", "a 9 99 0;TargetAddress 9 99 0;"},
        {"TargetName=a|TargetAddress=disk.array.example.org:3260,1|TargetAddress=10.0.0.6,2|", "a 6 99 2;"},
        {"TargetName=a|TargetAddress=10.0.0.256|TargetName=b|TargetAddress=10.0.0.6|", "b 6 99 0;"},
        {"TargetName=a|TargetAddress=array.example.org:3260|", nullptr},
        {"TargetName=a|TargetAddress=10.0.0.5:70000|", nullptr},
        {"TargetName=a|TargetAddress=[fe80::]|", nullptr},
        {"TargetName=a|TargetAddress=[fe80::1|", nullptr},
        {"TargetAddress=10.0.0.5|", nullptr},
        {"TargetName|", nullptr},
        {"TargetName=" + std::string(246, 'n') + "|", nullptr},
    };
    for (auto [text, expected] : cases) {
        SCOPED_TRACE(text);
        std::ranges::replace(text, '|', '\0');
        SendTargetsRecord records[2];
        u32 count = 0;
        ASSERT_EQ(cvutil_ParseTextCommandPDU(base::bytes_of(text), {{{10, 0, 0, 9}, ISCSI_IPV4, {}}, 99},
                                             records, count),
                  expected ? ISCSI_OK : ISCSI_FAILED);
        if (!expected) continue;
        std::string found;
        for (const SendTargetsRecord& record : std::span(records).first(count)) {
            const bool ipv6 = record.ipAddress.addressType;
            found += base::format("%s %s%d %d %d;", record.targetName, ipv6 ? "v6 " : "",
                                  record.ipAddress.address[ipv6 ? 15 : 3], record.portNumber,
                                  record.portalGroupTag);
        }
        EXPECT_EQ(found, expected);
    }
}

TEST(IsnsAnswer, CountsAsFarAsItIsValid) {
    using Words = std::vector<u32>;
    const Words key = {0, 0, 0}, name = {32, 4, 0x61000000}, port = {17, 4, 3260};
    auto portal = [](u32 host) { return Words{16, 16, 0, 0, 0xFFFF, 0x0A000000 + host}; };
    const struct {
        std::vector<Words> payload;
        u32 status;
        std::string portals = "";
    } cases[] = {
        {{key, port, name, portal(1), portal(2), portal(1)}, ISCSI_OK, "2:0 1:0 "},
        {{key, name, portal(1), port, portal(1), {2, 4, 3}}, ISCSI_OK, "1:3260 1:0 "},
        {{key, name, portal(1), {33, 4, 5}}, ISCSI_OK},
        {{key, portal(1)}, ISCSI_OK},
        {{{9, 0, 0}, name, portal(1)}, ISCSI_MINUS_ONE},
        {{{0}, name, portal(1)}, ISCSI_MINUS_ONE},
        // Without a value.
        {{key, name, {33, 0}, portal(1), {2, 0}, {17, 0}, {51, 0}, {2065, 0}, {34, 0}}, ISCSI_OK, "1:0 "},
        {{key, name, portal(1), {32, 0}, {17, 4, 99}}, ISCSI_OK, "1:99 "},
        {{key, name, portal(1), port, {16, 0}, {17, 4, 99}}, ISCSI_OK, "1:3260 "},
        {{key, name, {16, 4, 1}}, ISCSI_OK},
        // Cut.
        {{key, name, portal(1), {17, 0xFFFFFFF8}, portal(2)}, ISCSI_OK, "1:0 "},
        {{key, name, portal(1), {17}}, ISCSI_OK, "1:0 "},
    };
    for (const auto& row : cases) {
        SCOPED_TRACE(&row - cases);
        std::vector<u8> pdu = {0, 1, 0x80, 2, 0, 0, 0, 0, 0, 0, 0, 0};
        for (const Words& words : row.payload)
            for (u32 word : words) {
                pdu.resize(pdu.size() + 4);
                base::store_be32(pdu, pdu.size() - 4, word);
            }
        base::store_be16(pdu, 4, static_cast<u16>(pdu.size() - 12));
        IsnsDiscoveredTarget records[2];
        u32 count = 0;
        EXPECT_EQ(cvutil_parseiSNSBuffer(pdu, records, count), row.status);
        std::string found;
        for (u32 i = 0; i < count; ++i) {
            const IsnsPortal& first = records[i].portals[0];
            found += base::format("%d:%d ", first.ipAddress.address[3], first.portNumber);
        }
        EXPECT_EQ(found, row.portals);
        EXPECT_EQ(cvutil_parseiSNSBuffer(std::span(pdu).first(pdu.size() - 1), records, count),
                  ISCSI_MINUS_ONE);
    }
}

// With the lock taken by others, each command waits for half an hour.
TEST(LunList, EndsWithTheLockOrThePort) {
    for (const Status lost : {ISCSI_NO_LOCK, ISCSI_INVALID_HANDLE})
        for (const u32 last : {1, 2, 5}) {
            u32 sent = 0;
            const SendScsi send = [&](const ScsiCommand&) {
                return ++sent < last ? Status{ISCSI_FAILED} : lost;
            };
            u8 list[64];
            EXPECT_EQ(report_luns(send, {.address = {}, .data_in = list}), lost);
            EXPECT_EQ(sent, last);
        }
}
