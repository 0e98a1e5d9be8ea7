// The HBA API library and the fabric behind it.
#include <gtest/gtest.h>

#include "base/names.h"
#include "base/outside/hbaapi.h"
#include "tests/support/machine.h"

namespace {
u32 open(u32 index) {
    char name[256];
    EXPECT_EQ(HBA_GetAdapterName(index, name), HBA_STATUS_OK);
    return HBA_OpenAdapter(name);
}

struct Question {
    u8 type, subtype;
    u16 command;
    std::vector<u8> payload;
};

std::vector<u8> ask(u32 handle, const Question& question, u32 room = 8192) {
    std::vector<u8> request(16), response(room);
    request[0] = 1;
    request[4] = question.type;
    request[5] = question.subtype;
    request[8] = static_cast<u8>(question.command >> 8);
    request[9] = static_cast<u8>(question.command);
    request.insert(request.end(), question.payload.begin(), question.payload.end());
    u32 size = room;
    EXPECT_EQ(HBA_SendCTPassThruV2(handle, {}, request.data(), static_cast<u32>(request.size()),
                                   response.data(), &size),
              HBA_STATUS_OK);
    response.resize(size);
    return response;
}

std::vector<u8> name(const char* text) {
    auto wwn = base::parse_name<base::Wwn>(text);
    return {wwn->bytes.begin(), wwn->bytes.end()};
}
constexpr const char* kSwitch = "10-00-7C-E5-1A-00-00-01";
}  // namespace

TEST(Fabric, NameServerKnowsPortsByNameAndId) {
    Machine m;
    u32 adapter = open(4);
    std::vector<u8> id = ask(adapter, {0xFC, 2, 0x0121, name("22-00-C4-E5-1A-02-00-00")}, 20);
    ASSERT_EQ(id.size(), 20u);
    EXPECT_EQ(base::load_be16(id, 8), 0x8002);
    EXPECT_EQ(base::load_be32(id, 16), 0x012200u);
    EXPECT_EQ(ask(adapter, {0xFC, 2, 0x011F, {0, 1, 0x22, 0}}).at(16 + 7), 1) << "a target";

    std::vector<u8> unknown = ask(adapter, {0xFC, 2, 0x0121, name("22-00-C4-E5-1A-99-00-00")});
    EXPECT_EQ(base::load_be16(unknown, 8), 0x8001);
    EXPECT_EQ(ask(adapter, {0xFC, 2, 0x0999, {}}).at(13), 0x0B);
    EXPECT_EQ(base::load_be16(ask(adapter, {0xFC, 2, 0x0121, {1, 2}}), 8), 0x8001)
        << "a request that is too short";
}

TEST(Fabric, ListsEndWithAMarkedEntry) {
    Machine m;
    std::vector<u8> names = ask(open(4), {0xFC, 2, 0x0172, {0, 0, 0, 8}});
    std::size_t entries = (names.size() - 16) / 16;
    for (std::size_t i = 0; i < entries; ++i)
        EXPECT_EQ(names[16 + 16 * i] & 0x80, i + 1 == entries ? 0x80 : 0);
    // 24 physical ports without the one that is down and the one on a loop, 3 virtual, 5 targets, another
    // host.
    EXPECT_EQ(entries, 22u + 3 + 5 + 1);
}

TEST(Fabric, AnotherHostsPortMaySpeakOtherProtocols) {
    Machine m;
    m.add("nsentry", "gateway",
          {{"wwpn", "21-00-B4-C0-4D-02-00-00"}, {"portid", "01-29-00"}, {"types", "5,32"}});
    u32 adapter = open(4);
    std::vector<u8> types = ask(adapter, {0xFC, 2, 0x0117, {0, 1, 0x29, 0}});
    ASSERT_EQ(types.size(), 48u);
    EXPECT_EQ(types[16 + 3], 0x20);
    EXPECT_EQ(types[16 + 7], 0x01);
    EXPECT_EQ(ask(adapter, {0xFC, 2, 0x0172, {0, 0, 0, 5}}).size(), 16u + 16) << "the only one of its type";
}

TEST(Fabric, OneKindOfRequestMayFail) {
    Machine m;
    m.fault("ct:FA01/0101", "fc4", HBA_STATUS_ERROR);
    u32 adapter = open(4);
    u8 request[16] = {1, 0, 0, 0, 0xFA, 1, 0, 0, 1, 1}, response[20];
    EXPECT_EQ(HBA_SendCTPassThru(adapter, request, 16, response, 20), HBA_STATUS_ERROR);
    EXPECT_EQ(HBA_SendCTPassThru(adapter, request, 16, response, 20), HBA_STATUS_OK);
}

TEST(Fabric, ConfigurationServerDescribesTheSwitch) {
    Machine m;
    u32 adapter = open(4);
    std::vector<u8> elements = ask(adapter, {0xFA, 1, 0x0101, {}});
    EXPECT_EQ(base::load_be32(elements, 16), 1u);
    EXPECT_EQ(std::vector<u8>(elements.begin() + 20, elements.begin() + 28), name(kSwitch));
    EXPECT_EQ(ask(adapter, {0xFA, 1, 0x0112, name(kSwitch)}).at(17), 1);
    std::vector<u8> address = ask(adapter, {0xFA, 1, 0x0116, name(kSwitch)});
    EXPECT_EQ(base::text_at(address, 21, address[20]), "https://192.0.2.10/");
    EXPECT_EQ(base::load_be32(ask(adapter, {0xFA, 1, 0x0118, name(kSwitch)}), 16), 48u);
    std::vector<u8> attached = ask(adapter, {0xFA, 1, 0x0124, name("20-05-7C-E5-1A-00-00-01")});
    EXPECT_EQ(base::load_be32(attached, 16), 3u) << "a port and its virtual ports";
}

TEST(Fabric, TraceRouteAnswersOnceTheFabricIsNoLongerBusy) {
    Machine m;
    m.set("fabric", "busy", "1");
    u32 adapter = open(4);
    std::vector<u8> payload(52);
    auto put = [&](std::size_t at, const std::vector<u8>& bytes) {
        std::copy(bytes.begin(), bytes.end(), &payload[at]);
    };
    put(24 - 16, name("21-00-B4-C0-4A-04-00-00"));
    put(36 - 16, name("22-00-C4-E5-1A-01-00-00"));
    put(44 - 16, {0, 0, 0, 77});
    std::vector<u8> busy = ask(adapter, {0xFA, 1, 0x0400, payload});
    EXPECT_EQ(busy.at(13), 5);
    std::vector<u8> path = ask(adapter, {0xFA, 1, 0x0400, payload});
    EXPECT_EQ(base::load_be32(path, 20), 77u);
    ASSERT_EQ(base::load_be32(path, 44), 1u);
    EXPECT_EQ(base::load_be32(path, 48 + 20), 5u) << "in";
    EXPECT_EQ(base::load_be32(path, 48 + 32), 32u) << "out";
}

TEST(Fabric, IsOutOfReachForAPortWithoutALink) {
    Machine m;
    u32 adapter = open(2), size = 20;
    u8 request[16] = {1, 0, 0, 0, 0xFA, 1, 0, 0, 1, 1}, response[20];
    EXPECT_EQ(HBA_SendCTPassThru(adapter, request, 16, response, size), HBA_STATUS_ERROR);
}
