#include "base/rom.h"

#include <gtest/gtest.h>

#include "base/checksum.h"

using namespace base;

namespace {
// An image of 1 KB with its settings area, which begins inside the marker.
std::vector<u8> image(u8 code_type, bool last, u8 fill) {
    std::vector<u8> rom(1024);
    store_le16(rom, 0, 0xAA55);
    rom[2] = 2;
    store_le16(rom, 24, 64);
    store_text(rom, 64, "PCIR");
    store_le16(rom, 64 + 16, 2);
    rom[64 + 20] = code_type;
    rom[64 + 21] = last ? 0x80 : 0;
    store_text(rom, 28, "SVID");
    rom[32] = fill;
    store_text(rom, 200, "MEKXP ");
    std::fill(rom.begin() + 206, rom.begin() + 800, fill);
    return rom;
}
std::vector<u8> chain() {
    std::vector<u8> rom = image(0, false, 1);
    for (const auto& next : {image(3, false, 1), image(0, true, 1)})
        rom.insert(rom.end(), next.begin(), next.end());
    return rom;
}

std::string errors;
bool keep(Bytes current, MutableBytes fresh) {
    errors.clear();
    return keep_bios_defaults(current, fresh,
                              [](bool is_error, const char* text) { errors += is_error ? text : ""; });
}
}  // namespace

TEST(Rom, BiosImagesKeepTheAdaptersSettings) {
    std::vector<u8> current = image(0, true, 7), fresh = chain();
    std::fill(fresh.begin() + 206, fresh.begin() + 202 + 512, u8{0xFF});  // it brings none of its own
    ASSERT_TRUE(keep(current, fresh));
    for (std::size_t bios : {0, 2048}) {
        Bytes now = Bytes(fresh).subspan(bios, 1024);
        EXPECT_EQ(now[32], 7);
        EXPECT_EQ(now[202 + 511], 7);
        EXPECT_EQ(now[202 + 512], 1);
        EXPECT_EQ(static_cast<u8>(sum8(now) - now[1022]), 0);
    }
    EXPECT_TRUE(std::equal(fresh.begin() + 1024, fresh.begin() + 2048, image(3, false, 1).begin()));
}

TEST(Rom, SettingsThatAWriteHasCutAreNotKept) {
    std::vector<u8> current = image(0, true, 7), fresh = chain();
    std::fill(current.begin() + 202 + 300, current.end(), u8{0xFF});
    ASSERT_TRUE(keep(current, fresh));
    EXPECT_EQ(fresh[202 + 100], 1);
}

TEST(Rom, ImagesThatAreNoDriversArePassedOver) {
    std::vector<u8> fresh = chain();
    store_le16(fresh, 64 + 6, 2);  // firmware, although its code type is that of a BIOS
    fresh[1024 + 64 + 20] = 0x70;
    const std::vector<u8> before = fresh;
    ASSERT_TRUE(keep(image(0, true, 7), fresh));
    EXPECT_TRUE(std::equal(fresh.begin(), fresh.begin() + 2048, before.begin()));
    EXPECT_EQ(fresh[2048 + 202 + 511], 7);
}

TEST(Rom, ABrokenChainIsRefused) {
    const std::vector<u8> current = image(0, true, 7);
    struct {
        std::size_t at;
        u16 value;
    } faults[] = {
        {24, 0xFFFF},         // headers outside
        {64 + 16, 0},         // no length: the next image would be this one
        {2048 + 64 + 20, 0},  // not marked as the last
        {2048 + 2, 0xFF},     // larger than the rest
        {2, 0},
    };
    for (const auto& fault : faults) {
        std::vector<u8> fresh = chain();
        store_le16(fresh, fault.at, fault.value);
        EXPECT_FALSE(keep(current, fresh)) << fault.at;
        EXPECT_TRUE(errors.starts_with(fault.at < 2048 ? "Skipping initial image" : "Skipping next image"))
            << errors;
    }
    std::vector<u8> fresh = chain();
    EXPECT_TRUE(keep(Bytes(current).first(300), fresh));  // its settings are cut off
    EXPECT_EQ(fresh[202 + 100], 1);
    // The other vendor id alone makes another sum.
    EXPECT_EQ(fresh[32], 7);
    EXPECT_EQ(static_cast<u8>(sum8(Bytes(fresh).first(1024)) - fresh[1022]), 0);
}
