// Readings of an adapter, present and missing.
#include <gtest/gtest.h>

#include <filesystem>
#include <functional>

#include "base/bytes.h"
#include "base/file.h"
#include "base/outside/sdm.h"
#include "tests/support/machine.h"

namespace {
u32 open(u32 instance) {
    u32 handle = 0;
    EXPECT_EQ(SDOpenDevice(instance, &handle), SDM_OK);
    return handle;
}
}  // namespace

TEST(Readings, AnAdapterWithoutThemSaysSo) {
    Machine m;
    u32 handle = open(11), word = 0;
    std::vector<u8> buffer(1024);
    // Every reading goes through the one handle opened above.
    const std::pair<const char*, std::function<u32()>> readings[] = {
        {"beacon", [&] { return SDGetBeaconControl(handle, &word); }},
        {"temp", [&] { return SDGetBoardTemp(handle, 0, buffer.data(), 64); }},
        {"sfp", [&] { return SDGetSFPData(handle, 0, buffer.data(), 512); }},
        {"bbcr", [&] { return SDGetBBCRData(handle, 0, buffer.data()); }},
        {"lost", [&] { return SDGetPrivStats(handle, 0, buffer.data(), 512); }},
        {"aen_supported", [&] { return SDGetAen(handle, buffer.data(), &word); }},
    };
    for (const auto& [key, read] : readings) {
        EXPECT_EQ(read(), SDM_OK) << key;
        // The port is not opened again, so a missing reading must show on a handle that is already
        // in use.
        m.set("fc11", key, "none");
        EXPECT_EQ(read(), SDM_NOT_SUPPORTED) << key;
    }
}

TEST(Readings, TemperatureHasTwoParts) {
    Machine m;
    u32 handle = open(11);
    // The fraction is the digits as they stand after the point, not a scaled value: "61.5" gives 5
    // and "-7.25" gives 25. The sign belongs to the whole part alone.
    for (auto [text, degrees, fraction] : {std::tuple{"61.5", 61, 5}, {"-7.25", -7, 25}, {"40", 40, 0}}) {
        m.set("fc11", "temp", text);
        i16 reading[32];
        ASSERT_EQ(SDGetBoardTemp(handle, 0, reading, sizeof(reading)), SDM_OK);
        EXPECT_EQ(reading[0], degrees) << text;
        EXPECT_EQ(reading[1], fraction) << text;
    }
}

TEST(Readings, AFirmwareDumpComesInMemoryOrAsAFile) {
    Machine m;
    // size goes in as the room there is and comes back as the room needed, which is what the
    // second buffer is made from.
    u32 handle = open(11), size = 260;
    std::vector<u8> buffer(260);
    ASSERT_EQ(SDGetFwDump(handle, 0, buffer.data(), &size), SDM_BUFFER_TOO_SMALL);
    ASSERT_GT(size, 260u);
    std::vector<u8> dump(size);
    ASSERT_EQ(SDGetFwDump(handle, 0, dump.data(), &size), SDM_OK);

    m.set("fc11", "dump", "file");
    size = 260;
    // In this mode the buffer receives the name of a file instead of the dump, so 260 bytes are
    // enough where they were too few before.
    ASSERT_EQ(SDGetFwDump(handle, 0, buffer.data(), &size), SDM_DUMP_IN_FILE);
    EXPECT_EQ(base::file::read(base::text_at(buffer, 0, 260)), dump);
    EXPECT_EQ(SDGetFwDump(open(12), 0, buffer.data(), &size), SDM_NO_DUMP);
}

TEST(Readings, CountersGrowByTheirStepUntilTheyAreReset) {
    Machine m;
    // The third number is the one read back as IOCount, and its step is the third below.
    m.set("fc4", "counters", "5,0,100");
    m.set("fc4", "step", "0,0,10");
    u32 handle = open(4);
    auto io_count = [&] {
        STATISTICS statistics;
        EXPECT_EQ(SDGetStatistics(handle, 0, &statistics), SDM_OK);
        return statistics.IOCount;
    };
    // The step is added after a reading, so the first one shows the starting value. The reset
    // clears the count but keeps the step: 0, then 10.
    EXPECT_EQ(io_count(), 100u);
    EXPECT_EQ(io_count(), 110u);
    SDResetStatistics(handle, 0);
    EXPECT_EQ(io_count(), 0u);
    EXPECT_EQ(io_count(), 10u);
}

TEST(Readings, EventsAreHandedOverOnce) {
    Machine m;
    m.set("fc4", "aen", "3,2");
    u32 handle = open(4), count = 0;
    SDM_AEN events[64];
    ASSERT_EQ(SDGetAen(handle, events, &count), SDM_OK);
    ASSERT_EQ(count, 2u);
    EXPECT_EQ(events[1].Code, 2u);
    // The first call emptied the list, so the same question now succeeds with a count of 0.
    ASSERT_EQ(SDGetAen(handle, events, &count), SDM_OK);
    EXPECT_EQ(count, 0u);
}

TEST(Readings, ATargetsEchoBufferHasATemper) {
    Machine m;
    u32 handle = open(4);
    DISCTARGETPROPERTY target;
    ASSERT_EQ(SDGetDiscTargetProperty(handle, 0, 0, 0, &target), SDM_OK);
    DESTINATIONADDRESS address = {2, {}, 0};
    std::copy(target.PortWWN, target.PortWWN + 8, address.AddressUsing.PortWWN);
    // WRITE BUFFER (0x3B) and READ BUFFER (0x3C) in data mode, 2. Byte 8 is the length, which must
    // match the eight bytes of out and in.
    const u8 write[10] = {0x3B, 2, 0, 0, 0, 0, 0, 0, 8}, read[10] = {0x3C, 2, 0, 0, 0, 0, 0, 0, 8};
    const struct {
        const char* temper;
        u32 status;
        bool same;
    } cases[] = {{"ok", SDM_OK, true},
                 {"corrupt", SDM_OK, false},
                 {"check", SDM_CHECK_CONDITION, false},
                 {"removed", SDM_MAILBOX_FAILED, false}};
    for (const auto& c : cases) {
        m.set("T1", "echo", c.temper);
        // in starts as zeros in each round and out holds none, so a read that delivers nothing
        // cannot pass for an echo.
        u8 out[8] = {1, 2, 3, 4, 5, 6, 7, 8}, in[8] = {}, sense[80];
        // The result of the write is not looked at. Each case is judged by the read.
        SDSendScsiPassThruFC(handle, &address, write, 10, out, 8, nullptr, 0, sense, 80);
        EXPECT_EQ(SDSendScsiPassThruFC(handle, &address, read, 10, nullptr, 0, in, 8, sense, 80), c.status);
        EXPECT_EQ(std::equal(in, in + 8, out), c.same) << c.temper;
    }
}

TEST(Readings, ThePhyTakesItsStepsInOrderOnly) {
    Machine m;
    const u32 handle = open(6);
    // Takes the data by value, so each attempt sends its own copy.
    auto write = [&](u16 address, u16 option, std::vector<u8> data) {
        return SDWriteSFPData(handle, 0, 0xA0, data.data(), static_cast<u32>(data.size()), address, option,
                              nullptr);
    };
    std::vector<u8> record(68);
    record[0] = 0x06;
    // Several steps differ only in the byte they send, such as 0xAA, 0x55 and 0x12 at 0x7F, so the
    // order is judged by the data and not by the address alone.
    const std::function<u32()> steps[] = {
        [&] { return write(0x7F, 49153, {0xAA}); }, [&] { return write(0x7F, 49153, {0x55}); },
        [&] { return write(0x7F, 49153, {0x12}); }, [&] { return write(0, 32769, {0x03}); },
        [&] { return write(0, 32768, record); },    [&] { return write(0, 32769, {0x04}); },
        [&] { return write(0, 32769, {0x05}); },
    };
    // Before each step all later ones are tried, 6 + 5 + 4 + 3 + 2 + 1 = 21 refusals in all. The
    // due step must then still succeed, so a refused write neither advances the sequence nor sets
    // it back.
    for (std::size_t due = 0; due < std::size(steps); ++due) {
        for (std::size_t later = due + 1; later < std::size(steps); ++later)
            EXPECT_EQ(steps[later](), SDM_INVALID_REQUEST) << due << " " << later;
        EXPECT_EQ(steps[due](), SDM_OK) << due;
    }
}
