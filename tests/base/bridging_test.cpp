/*
 * Checks how settings are read from and merged into raw configuration bytes, and how section
 * checksums are renewed. The regions are built by hand at fixed offsets, so a changed layout shows
 * up here as a wrong byte.
 */
#include <gtest/gtest.h>

#include "base/checksum.h"
#include "base/dcbx.h"
#include "base/mpi_config.h"

using namespace base;

// The share is found in three steps: byte 338 names class 3, byte 372 puts it in group 2, and byte
// 345 gives that group 60 percent. The LAN gets the rest, 40.
TEST(Dcbx, TheStorageShareIsThatOfItsClassesGroup) {
    std::vector<u8> region(dcbx::kRegionSize);
    region[338] = 3 << 4 | 1;  // class 3, willing
    region[372] = 0x02;        // which is in group 2
    region[345] = 60;
    dcbx::Settings settings = dcbx::read(region, Family::Orvell);
    EXPECT_EQ(std::tuple(settings.willing, settings.san_percent, settings.lan_percent),
              std::tuple(1, 60, 40));

    // With group 15 both shares are 0, not 0 and 100, although byte 345 still holds 60.
    region[372] = 0x0F;
    settings = dcbx::read(region, Family::Orvell);
    EXPECT_EQ(std::tuple(settings.san_percent, settings.lan_percent), std::tuple(0, 0));
}

TEST(Dcbx, AMergeTouchesOnlyTheBitsOfItsFamily) {
    // Maps offsets to the bytes expected after the merge; all others must stay 0xFF. Pause type 2
    // clears one bit of byte 32. The storage share of 30 is stored only for R7V, the group's 7
    // only for the other two, and the IEEE fields only for Breska.
    const struct {
        Family family;
        std::map<int, int> changed;
    } cases[] = {
        {Family::R7V, {{32, 0xDF}, {86, 30}}},
        {Family::Orvell, {{32, 0xDF}, {350, 7}}},
        {Family::Breska, {{32, 0xDF}, {350, 7}, {390, 0x0F}, {396, 9}, {412, 0xF7}}},
    };
    for (const auto& c : cases) {
        std::vector<u8> region(dcbx::kRegionSize, 0xFF), expected = region;
        dcbx::Settings settings = dcbx::read(region, c.family);
        // Merging back what was just read must report no change.
        EXPECT_FALSE(dcbx::merge(region, c.family, settings));
        settings.pause_type = 2;
        settings.san_percent = 30;
        settings.group_percent[5] = 7;
        settings.ieee_class_of_priority[2] = settings.ieee_enabled = 0;
        settings.ieee_class_percent[7] = 9;
        EXPECT_TRUE(dcbx::merge(region, c.family, settings));
        for (auto [at, value] : c.changed) expected[at] = static_cast<u8>(value);
        EXPECT_EQ(region, expected);
    }
}

TEST(MpiConfig, ChecksumsAreRenewedOnlyWhereTheSizesStayInside) {
    // Each section header holds 16 at offset 8 and its size less 16 at offset 12, so the two add
    // up to the section's size. The first one states the size of the whole region.
    auto region_with = [](u32 whole, u32 section) {
        std::vector<u8> region(4352, 0x5A);
        for (auto [start, size] : {std::pair(0u, whole), {1280, 1536}, {2816, section}}) {
            store_le32(region, start + 8, 16);
            store_le32(region, start + 12, size - 16);
        }
        return region;
    };
    std::vector<u8> region = region_with(4352, 1536);
    ASSERT_TRUE(mpi::updateMPICheckSums(region));
    // A renewed checksum makes the words of its section add up to 0. The first sum covers 1280
    // bytes, not the 4352 that its header states.
    for (auto [start, size] : {std::pair(0, 1280), {1280, 1536}, {2816, 1536}})
        EXPECT_EQ(sum32(Bytes(region).subspan(start, size)), 0u) << start;

    // The sizes 4356 and 2816 + 1540 end 4 bytes behind the region. A size of 0 stores 0 - 16,
    // which wraps to 0xFFFFFFF0, so that a 32-bit sum with the 16 would look harmless. In 2000
    // bytes the third header has no room.
    for (std::vector<u8> bad :
         {region_with(4356, 1536), region_with(4352, 1540), region_with(4352, 0), std::vector<u8>(2000)})
        EXPECT_FALSE(mpi::updateMPICheckSums(bad));
}
