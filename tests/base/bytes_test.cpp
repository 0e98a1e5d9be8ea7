/*
 * Pins down the edges of the helpers for bytes, names and text: the last offset that fits, sums
 * that wrap, input that is empty, too short or too long.
 */
#include "base/bytes.h"

#include <gtest/gtest.h>

#include <array>

#include "base/checksum.h"
#include "base/names.h"
#include "base/text.h"

using namespace base;

TEST(Bytes, RefusesWhatLiesOutside) {
    std::array<u8, 6> raw = {1, 2, 3, 4, 5, 6};
    EXPECT_EQ(load_le32(raw, 2), 0x06050403u);
    EXPECT_EQ(load_be16(raw, 4), 0x0506u);
    // Offset 3 needs a seventh byte. The two huge ones wrap to 3 and 1 when 4 is added, so a check
    // by plain addition would let them through.
    for (u64 offset : {u64{3}, u64{6}, ~u64{0}, ~u64{0} - 2})
        EXPECT_THROW(load_le32(raw, offset), OutOfView) << offset;
    EXPECT_THROW(store_le32(raw, 3, 0), OutOfView);
    EXPECT_FALSE(part(Bytes(raw), 4, ~u64{0}));
    // An empty part right at the end is allowed.
    EXPECT_EQ(part(Bytes(raw), 6, 0)->size(), 0u);
}

TEST(Bytes, SumsCountAShortLastWord) {
    std::array<u8, 5> raw = {1, 0, 0, 0, 2};
    // The words are 1 and a last one filled up with zeros, 2.
    EXPECT_EQ(sum32(raw), 3u);
    EXPECT_EQ(sum16(raw), 3u);
    EXPECT_EQ(sum8(raw), 3u);
    EXPECT_EQ(crc32(bytes_of("123456789")), 0xCBF43926u);
}

TEST(Names, ReadBothFormsAndNothingElse) {
    auto name = parse_name<Wwn>("21-00-b4-C0-4A-01-00-00");
    ASSERT_TRUE(name);
    EXPECT_EQ(to_text(*name), "21-00-B4-C0-4A-01-00-00");
    EXPECT_EQ(parse_name<Wwn>("2100B4C04A010000"), name);
    for (const char* text : {"", "2100B4C04A01000", "21-00-B4-C0-4A-01-00-0x", "21x00-B4-C0-4A-01-00-00"})
        EXPECT_FALSE(parse_name<Wwn>(text)) << text;
}

TEST(Text, ANumberFillsItsWholeText) {
    EXPECT_EQ(parse_number("0x1F", 16), 31u);
    EXPECT_FALSE(parse_number("12a"));
    EXPECT_FALSE(parse_number(""));
    // Twenty nines do not fit into 64 bits.
    EXPECT_FALSE(parse_number("99999999999999999999"));
    EXPECT_EQ(trim("  a b \r\n"), "a b");
    EXPECT_EQ(trim("   "), "");
}
