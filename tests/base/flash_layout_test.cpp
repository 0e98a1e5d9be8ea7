#include "base/flash_layout.h"

#include <gtest/gtest.h>

#include "base/checksum.h"

namespace {

std::vector<u8> table_of(std::initializer_list<FlashLayoutTableEntry> entries) {
    std::vector<u8> table(8);
    for (const FlashLayoutTableEntry& entry : entries)
        std::ranges::copy(base::bytes_of_record(entry), std::back_inserter(table));
    base::store_le16(table, 2, static_cast<u16>(table.size() - 8));
    table.resize(table.size() + 16, 0xFF);
    base::store_le16(table, 4, static_cast<u16>(-base::sum16(table)));
    return table;
}

TEST(FlashLayout, TheFirstEntryOfARegionCountsAndNothingBehindTheTable) {
    const auto table =
        table_of({{0x81, 0, 0, 0, 0x400, 0x1000, 0x13FF}, {0x81, 0, 0, 0, 0x800, 0x2000, 0x27FF}});
    EXPECT_EQ(base::find_flash_region(table, 0x81).value().begin_address, 0x1000u);
    EXPECT_FALSE(base::find_flash_region(table, 0xFF));
    EXPECT_FALSE(base::find_flash_region(table, 0x181));
}

TEST(FlashLayout, ALengthBeyondTheBytesIsNotFollowed) {
    auto table = table_of({{0x81, 0, 0, 0, 0x400, 0x1000, 0x13FF}});
    EXPECT_TRUE(base::flash_layout_is_valid(table));
    table.back() = 0;
    EXPECT_FALSE(base::flash_layout_is_valid(table));
    base::store_le16(table, 2, 0xFFFF);
    EXPECT_FALSE(base::flash_layout_is_valid(table));
    EXPECT_EQ(base::flash_layout_entries(table).size(), 2u);
    EXPECT_TRUE(base::flash_layout_entries(base::Bytes(table).first(7)).empty());
}

}  // namespace
