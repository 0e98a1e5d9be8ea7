// The layout table of an image file: bounds, cards, card types, chip revisions.
#include "flash/lib/layout_table.h"

#include <gtest/gtest.h>

#include "tests/flash/lib/logged.h"
#include "tests/support/image_builder.h"

using namespace support;

namespace {

// Two labelled lists, then the default one.
std::vector<u8> image_with_cards() {
    ImageSpec spec = image_for(Family::R7V);
    spec.components.clear();
    spec.card_lists = {{1, {{0x9115, 0x0B01, 0xC04A}}},
                       {0x8003, {{0x9120, 0x0B02, 0xC04A}, {0x9130, 0x0B03}}},
                       {0, {{0x9115}, {0x9130, 0x0B04}}}};
    return build(spec);
}

}  // namespace

TEST(LayoutTable, LiesWholeInTheFile) {
    const std::vector<u8> good = image_with_cards();
    // Without components: header, time stamp, then three lists with one, two and two cards.
    const std::size_t end = 32 + 32 + 8 + 3 * 8 + 5 * 8;
    for (std::size_t size = 0; size <= end; ++size)
        EXPECT_EQ(cvfuILT_ValidateILTHeader(good.data(), static_cast<u32>(size)), size == end) << size;
    EXPECT_EQ(cvfuILT_ValidateILTHeader(nullptr, 100), 0);

    const struct {
        std::size_t at;
        u16 value;
    } faults[] = {{6, 0xFFFF}, {10, 257}, {64, 0xFFFF}, {72 + 2, 1025}};
    for (const auto& fault : faults) {
        std::vector<u8> file = good;
        file.resize(20000);
        base::store_le16(file, fault.at, fault.value);
        EXPECT_EQ(cvfuILT_ValidateILTHeader(file.data(), static_cast<u32>(file.size())), 0) << fault.at;
    }
}

TEST(LayoutTable, BothFormsAndAWrongSumAreAccepted) {
    std::vector<u8> file = build(image_for(Family::R7V));
    base::store_text(file, 0, "VILT");
    base::store_le16(file, 4, 2);
    EXPECT_NE(cvfuCalculateChksum(file.data(), cvfuILT_Header_GetTableLength(file.data()) / 2), 0);
    EXPECT_EQ(
        cvfuValidateFirmwareImage(0x9115, 0xFFFF, 0xFFFF, 0x58, static_cast<int>(file.size()), file.data()),
        0);
}

TEST(LayoutTable, GivesEachCardItsType) {
    const std::vector<u8> file = image_with_cards();
    const struct {
        u32 device, subsystem;
        int named, card_type, from_all_lists;
    } cases[] = {
        {0x9115, 0x0B01, 1, 1, 1},           {0x9125, 0x0B01, 1, 1, 1},  // only the family counts
        {0x9115, 0x0B02, 1, -32765, -32765}, {0x9115, 0xFFFF, 1, 1, 1},  {0x9115, 0x0B05, 1, -1, 0},
        {0x9130, 0x0B03, 0, -32765, -32765}, {0x9130, 0x0B04, 1, -1, 0}, {0x9145, 0x0B01, 0, -1, -1},
        {0x1234, 0x0B01, 0, -1, -1},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << std::hex << c.device << " " << c.subsystem);
        auto ask = [&](auto function) { return function(file.data(), c.device, c.subsystem, 0xC04A); };
        EXPECT_EQ(ask(cvfuILT_CardTypeList_SearchSignatureInDefaultCardList), c.named);
        EXPECT_EQ(ask(cvfuILT_CardTypeList_GetMyCardTypeFromCardList), c.card_type);
        EXPECT_EQ(ask(cvfuILT_R7VCardTypeList_GetMyCardTypeFromCardList), c.from_all_lists);
    }
    // Other makers' cards match nothing.
    std::vector<u8> other = file;
    base::store_le16(other, 64 + 8 + 8, 0x1234);
    EXPECT_EQ(cvfuILT_CardTypeList_GetMyCardTypeFromCardList(other.data(), 0x9115, 0x0B01, 0xC04A), -1);
}

TEST(LayoutTable, ComponentsServeTheCardTypesTheyName) {
    const struct {
        u16 component, card;
        int serves;
    } cases[] = {{0, 5, 1}, {0x8000, 5, 1}, {4, 3, 0}, {6, 0x8002, 1}, {1, 0, 0}, {0x4000, 0x4000, 1}};
    for (const auto& c : cases) EXPECT_EQ(cvfuCardTypeCompare(c.component, c.card), c.serves) << c.component;
}

TEST(LayoutTable, FirmwareMustSuitTheChip) {
    const struct {
        std::vector<std::pair<u8, u16>> components;  // region, chip revision
        u32 chip;
        CVFU_STATUS status;
    } cases[] = {
        {{{0x97, 0}}, 0x54, 26},           {{{0x74, 0}}, 0x54, 0},
        {{{0x74, 0}, {0x97, 0}}, 0x58, 0}, {{{0x74, 0x54}, {0x97, 0}}, 0x58, 26},
        {{{0x97, 0x58}}, 0x58, 0},         {{{0x97, 0}}, 0, 26},
    };
    for (const auto& c : cases) {
        ImageSpec spec;
        for (auto [region, chip] : c.components) spec.components.push_back({region, 4096, {}, 0, chip});
        std::vector<u8> file = build(spec);
        EXPECT_EQ(cvfuValidateILTChipVersion(c.chip, file.data(), static_cast<u32>(file.size())), c.status);
    }
}

TEST(LayoutTable, TimeStampIsNotARegion) {
    ImageSpec spec = image_for(Family::R7V);
    spec.components.resize(2);
    std::vector<u8> file = build(spec);
    EXPECT_EQ(cvfuILT_Region_GetRegionByIndex(file.data(), 1)->regionType, 0x4F);
    EXPECT_EQ(cvfuILT_Region_GetRegionByIndex(file.data(), 2), nullptr);
    EXPECT_EQ(reinterpret_cast<u8*>(cvfuILT_Region_GetTimeStampEntry(file.data())), file.data() + 96);

    std::vector<u8> copy(file.size());
    EXPECT_EQ(cvfuUdpateTimeStamp(copy.data(), file.data()), 1);
    EXPECT_EQ(cvfuILT_Region_GetTimeStampEntry(copy.data())->dateYear / 10, 197);  // the clock of the tests
    EXPECT_EQ(cvfuCalculateChksum(copy.data(), cvfuILT_Header_GetTableLength(copy.data()) / 2), 0);
}

TEST(LayoutTable, ItsTimeStampGoesToTheLog) {
    std::vector<u8> file = image_with_cards();
    ILT_Timestamp_t& stamp = *cvfuILT_Region_GetTimeStampEntry(file.data());
    stamp.dateYear = 2021;
    stamp.dateMonth = 3;
    stamp.dateDay = 14;
    stamp.timeHour = 9;
    stamp.timeMin = 26;
    const flash::LayoutTable table = flash::read_layout_table(file).value();
    EXPECT_EQ(logged([&] { flash::GetImageTimeStamp(table); }), "GetImageTimeStamp: 03/14/2021 09:26\n");
}
