// Single components of an image file, by the rules of their families.
#include <gtest/gtest.h>

#include "flash_update.h"
#include "tests/support/image_builder.h"

using namespace support;

namespace {

using FamilyCheck = decltype(&cvfuValidateImages);
// The four checks share one signature and answer 0 for a good component. Kallor has no case of its
// own and gets cvfuValidateImages by the default.
FamilyCheck check_of(Family family) {
    switch (family) {
        case Family::R7V:
            return cvfuValidateR7VImages;
        case Family::Orvell:
            return cvfuValidateOrvellImages;
        case Family::Breska:
            return cvfuValidateBreskaImages;
        default:
            return cvfuValidateImages;
    }
}

}  // namespace

TEST(Components, OneWrongByteIsFoundAndNamed) {
    const struct {
        Family family;
        u8 region;
        int at;  // from the end when negative
        int result;
    } cases[] = {
        {Family::Kallor, 0x01, 19, -9},  // version
        {Family::Kallor, 0x01, 16, -9},  // a version above 255
        {Family::Kallor, 0x01, 35, -9},  // for another engine
        {Family::Kallor, 0x40, 35, -6},    {Family::Kallor, 0x40, 18, -6},
        {Family::Kallor, 0x41, 1279, -6},  {Family::Kallor, 0x41, 1280, 0},  // not summed
        {Family::Kallor, 0x41, 0, -6},     {Family::Kallor, 0x45, 3, -7},
        {Family::Kallor, 0x2E, 0, -5},     {Family::Kallor, 0x07, 0, -8},
        {Family::R7V, 0x2E, 0x1800, -5},    // the locator
        {Family::Orvell, 0x2E, 0x1800, 0},  // has none
        {Family::R7V, 0x4F, 0x58, -8},     {Family::R7V, 0x70, 100, -12},
        {Family::R7V, 0x72, -32, -10},     {Family::R7V, 0x73, -1, -11},
        {Family::R7V, 0x74, 0, -13},       {Family::R7V, 0x97, -1, -13},
        {Family::Orvell, 0x01, 35, -13},   {Family::Orvell, 0xA4, 35, -13},
        {Family::Breska, 0x97, 13, -13},  // longer than the file
        {Family::Breska, 0xA3, 0, 0},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message()
                     << static_cast<int>(c.family) << std::hex << " " << int{c.region} << " " << c.at);
        ImageSpec spec = image_for(c.family);
        // Leaves the one component under test, so that it has index 0 for both the region lookup
        // and offset_of.
        std::erase_if(spec.components,
                      [&](const ComponentSpec& component) { return component.region != c.region; });
        std::vector<u8> file = build(spec);
        const ILT_Region_t* region = cvfuILT_Region_GetRegionByIndex(file.data(), 0);
        MultibootVersions versions = {};
        // The untouched component has to pass first, or the result below could not be put down to
        // the changed byte.
        EXPECT_EQ(check_of(c.family)(region, file.data(), &versions), 0);
        // Negative positions count from the end of the file: as a size_t, -32 wraps around, and
        // added to file.size() it gives size - 32.
        std::size_t start = c.at < 0 ? file.size() : offset_of(spec, 0);
        ++file[start + static_cast<std::size_t>(c.at)];
        EXPECT_EQ(check_of(c.family)(region, file.data(), &versions), c.result);
    }
}

TEST(Components, UnknownRegionsPassButForKallor) {
    ImageSpec spec;
    // No family has a rule for region 0x99. Three of the checks let it through, and the one for
    // Kallor answers -2.
    spec.components = {{0x99, 512}};
    std::vector<u8> file = build(spec);
    const ILT_Region_t* region = cvfuILT_Region_GetRegionByIndex(file.data(), 0);
    MultibootVersions versions = {};
    for (Family family : {Family::R7V, Family::Orvell, Family::Breska})
        EXPECT_EQ(check_of(family)(region, file.data(), &versions), 0);
    EXPECT_EQ(cvfuValidateImages(region, file.data(), &versions), -2);
}

TEST(Components, FirmwareVouchesForItsWholeLength) {
    std::vector<u8> firmware = build_component({}, {0x97, 0x1000});
    // Here 1 means good, where the family checks answer 0. The call is given no length, so it has
    // to find it in the firmware, in the word at 12.
    EXPECT_EQ(cvfuValidateR7VFirmwareBuffer(firmware.data()), 1);
    base::store_le32(firmware, 12, 0);  // nothing summed is no good sum
    EXPECT_EQ(cvfuValidateR7VFirmwareBuffer(firmware.data()), 0);
}

TEST(Components, AreCombinedForTheAdapterAlone) {
    ImageSpec spec = image_for(Family::R7V);
    spec.components[3].card_types = 2;        // other cards
    spec.components[4].chip_revision = 0x54;  // other chips
    std::vector<u8> file = build(spec), combined(file.size());
    cvfuHbaIdentifiers adapter = {};
    adapter.chipRev = 0x58;
    // Card type 1 with chip revision 0x58 passes over components 3 and 4, and the answer is the
    // number of those that were combined.
    EXPECT_EQ(cvfuCombineR7VImageComponentsInBuffer(combined.data(), file.data(), 0, 1, adapter), 6);
    EXPECT_EQ(cvfuHowManyImagesForCardType(file.data(), 1, 0x58), 6);
    // combined begins as zeros and takes a component at the offset it has in the file, so byte 600
    // shows whether it was copied. This needs a byte there that is not 0 in the file.
    for (std::size_t i = 0; i < spec.components.size(); ++i)
        EXPECT_EQ(combined[offset_of(spec, i) + 600] == file[offset_of(spec, i) + 600], i != 3 && i != 4)
            << i;

    file[offset_of(spec, 0) + 2] = 0;  // a BIOS without a size
    // Errors come in the same return value as the count, so 238 is not a number of components.
    EXPECT_EQ(cvfuCombineR7VImageComponentsInBuffer(combined.data(), file.data(), 0, 1, adapter), 238);
}

TEST(Components, TheEngineCodeOfFirmwareIsComparedWhole) {
    const ImageSpec spec = image_for(Family::Kallor);
    const std::vector<u8> file = build(spec);
    const ILT_Region_t* entry =
        cvfuILT_Region_GetRegionByIndex(file.data(), static_cast<u16>(index_of(spec, 0x01)));
    MultibootVersions versions = {};
    EXPECT_TRUE(cvfuValidateRiscFirmwareImage(file.data(), entry, &versions, 8));
    // 8 and 0x10008 agree in their lower 16 bits, so a comparison of only those would accept this
    // one too.
    EXPECT_FALSE(cvfuValidateRiscFirmwareImage(file.data(), entry, &versions, 0x10008));
}
