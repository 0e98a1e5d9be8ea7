// The hosts' table, the log, and small functions that hosts call.
#include "flash/lib/host.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>

#include "tests/flash/lib/flash_adapter.h"

TEST(Hosts, EachDeviceHasOneRowWhileThereIsRoom) {
    FlashAdapter adapter(0x9115);
    EXPECT_EQ(gDeviceUpdateFunctionCount, 1);
    DEVICE_UPDATE_FUNCTIONS row = gDeviceUpdateFunctions[0];
    for (u32 device = 0; device < 200; ++device) {
        row.deviceID = device;
        flash::register_host(row);
        flash::register_host(row);
    }
    EXPECT_EQ(gDeviceUpdateFunctionCount, 100);
    EXPECT_EQ(gDeviceUpdateFunctions[99].deviceID, 98u);
    EXPECT_TRUE(adapter.logged("no room"));
}

TEST(Hosts, LogMessagesAreCut) {
    cvfuLogMessage(3, "nobody listens");
    FlashAdapter adapter(0x9115);
    flash::find_host(0x9115);
    cvfuLogMessage(5, "silent");
    EXPECT_TRUE(adapter.log.empty());
    cvfuLogMessage(2, "%s", std::string(300, 'x').c_str());
    EXPECT_EQ(adapter.log.back(), "2 " + std::string(255, 'x'));
}

TEST(Hosts, RegionBuffersHaveTheRegionsSize) {
    FlashAdapter adapter(0x9115);
    u32 size = 0;
    u8* buffer = nullptr;
    auto make = [&](u32 device, u32 region) {
        return cvfuMakeFlashRegionBuffer(&adapter, device, region, &size, &buffer);
    };
    ASSERT_EQ(make(0x9115, 0x70), 0);
    std::unique_ptr<u8, decltype(&std::free)> owner(buffer, &std::free);
    EXPECT_EQ(size, 0x4000u);
    EXPECT_EQ(buffer[size - 1], 0);
    EXPECT_EQ(make(0x9115, 0x99), CVFU_NO_REGION);
    EXPECT_EQ(make(0x9120, 0x70), CVFU_UNKNOWN_DEVICE);
    adapter.fails = HostCall{HostCall::Layout};
    EXPECT_EQ(make(0x9115, 0x70), 1);
    EXPECT_EQ(cvfuMakeFlashRegionBuffer(&adapter, 0x9115, 0x70, nullptr, &buffer), CVFU_INVALID_PARAMETER);
}

TEST(Hosts, TextsAreComparedWithoutCase) {
    EXPECT_EQ(cvfustriscmp("abc", "ABC"), 0);
    EXPECT_EQ(cvfustriscmp("abc", "abd"), -1);
    EXPECT_EQ(cvfustriscmp("ab", "abc"), -4);
    EXPECT_EQ(cvfustriscmp("", "a"), -2);
    EXPECT_EQ(cvfustriscmp("a", ""), -3);
    EXPECT_EQ(cvfustriscmp(nullptr, "a"), -1);
    for (auto [length, expected] : {std::pair{4u, "6540"}, {99u, "KXP6540"}}) {
        std::unique_ptr<char, decltype(&std::free)> text(cvfuRightTrim("KXP6540", length), &std::free);
        EXPECT_STREQ(text.get(), expected);
    }
    EXPECT_EQ(cvfuRightTrim("", 4), nullptr);
}

TEST(Hosts, RegionsOfOneFamilyAreWrittenByTheirOwnCalls) {
    FlashAdapter adapter(0x9115);
    adapter.give(0x74, std::vector<u8>(16));  // firmware of other chips
    u8 content[16] = {};
    auto fc = [&](u16 chip, u32 region) {
        return cvfuFCUpdateR7VOptionRom(&adapter, 0, chip, content, region, sizeof content);
    };
    auto ethernet = [&](u32 region) {
        return cvfuEthernetUpdateR7VOptionRom(&adapter, 0, content, region, sizeof content);
    };
    EXPECT_EQ(fc(0x58, 0x74), 1);
    EXPECT_EQ(fc(0x54, 0x97), 1);
    EXPECT_EQ(fc(0x58, 0x2E), 1);
    EXPECT_EQ(ethernet(0x4F), 0);
    EXPECT_EQ(cvfuEthernetUpdateR7VOptionRom(&adapter, 9, content, 0x2E, sizeof content),
              CVFU_UNKNOWN_DEVICE);
    EXPECT_TRUE(adapter.written().empty());
    EXPECT_EQ(fc(0x58, 0x97), 0);
    EXPECT_EQ(fc(0x54, 0x74), 0);
    EXPECT_EQ(ethernet(0x7A), 0);
    EXPECT_EQ(adapter.written(), std::vector<u32>({0x97, 0x74, 0x7A}));
}
