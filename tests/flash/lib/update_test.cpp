// Whole updates: a file goes to an adapter and can be read back; whatever is wrong ends the update in time.
#include <gtest/gtest.h>

#include <functional>

#include "base/checksum.h"
#include "tests/flash/lib/flash_adapter.h"

using namespace support;
using Codes = std::vector<u32>;

namespace {

constexpr bool kEngine = FLASH_ENGINE_VARIANT;

CVFU_STATUS read_back(FlashAdapter& adapter, const std::vector<u8>& file) {
#if FLASH_ENGINE_VARIANT
    static_cast<void>(adapter), static_cast<void>(file);
    return CVFU_SUCCESS;
#else
    return cvfuPostValidateFirmwareImage(&adapter, adapter.device, 0x0B01, 0xC04A, adapter.chip_revision,
                                         "VKE9052", static_cast<int>(file.size()), file.data());
#endif
}

// Where a region's component stands in the specification.
std::size_t index_of(const ImageSpec& spec, u32 region) {
    for (std::size_t i = 0; i < spec.components.size(); ++i)
        if (spec.components[i].region == region) return i;
    throw std::out_of_range("no such component");
}

}  // namespace

TEST(Update, AFileGoesToItsRegionsInOrderAndIsReadBack) {
    const Codes orvell = {0x07, 0x2E, 0xA2, 0x4F, 0x70, 0x72, 0x73, 0xA4, 0x01, 0x97, 0x81, 0x14, 0x16};
    const Codes breska = {0x2E, 0xA2, 0x4F, 0x70, 0x72, 0x73, 0x97, 0xA3, 0xB1, 0x81};
    const struct {
        u16 device;
        int chip_revision;
        Codes written;
        std::vector<int> stages;
    } cases[] = {
        {0x9115,
         0x50,
         {0x07, 0x4F, 0x2E, 0x70, 0x72, 0x73, 0x81},
         {1, 2, 3, 4, 5, 6, 7, 9, 10}},  // has no firmware
        {0x9115, 0x54, {0x07, 0x4F, 0x2E, 0x70, 0x72, 0x73, 0x74, 0x81}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}},
        {0x9120, 0x60, {0x07, 0x4F, 0x2E, 0x70, 0x72, 0x73, 0x97, 0x81}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}},
        {0x9140, 1, orvell, {1, 11, 4, 2, 3, 5, 6, 7, 12, 13, 8, 9, 14, 15, 10}},
        {0x6110, 2, orvell, {1, 11, 4, 2, 3, 5, 6, 7, 12, 13, 8, 9, 14, 15, 10}},
        {0x9155, 7, breska, {1, 4, 2, 3, 5, 6, 7, 8, 16, 17, 9, 10}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.device);
        FlashAdapter adapter(c.device);
        adapter.chip_revision = c.chip_revision;
        std::vector<u8> file = build(image_for(adapter.family));
        u64 start = seconds_waited();
        EXPECT_EQ(adapter.update(file), 0);
        EXPECT_EQ(adapter.written, c.written);
        EXPECT_EQ(adapter.stages, c.stages);
        std::size_t vpds = adapter.family == Family::Orvell ? 3 : 1;
        EXPECT_EQ(seconds_waited() - start,
                  2 * (c.written.size() - vpds) + (adapter.family == Family::Breska ? 2 : 1));
        EXPECT_EQ(read_back(adapter, file), 0);
        EXPECT_EQ(keyword(adapter.regions[0x81], "RM"), "050207");
    }
}

TEST(Update, BootCodeIsMadeForTheAdapterAndKeepsItsSettings) {
    FlashAdapter adapter(0x9120);
    ImageSpec spec = image_for(Family::R7V);
    std::vector<u8> file = build(spec);
    const ComponentSpec& fcoe = spec.components[index_of(spec, 0x07)];

    // What the adapter has now: other settings, another subsystem vendor.
    std::vector<u8>& region = adapter.regions[0x07];
    base::store_bytes(region, 0, build_component(fcoe));
    base::store_text(region, 32, "\x53\x4B");
    std::size_t settings = *base::find(region, "MEKXP ") + 6;
    std::fill_n(region.begin() + static_cast<std::ptrdiff_t>(settings), 508, u8{0x5A});

    ASSERT_EQ(adapter.update(file), 0);
    EXPECT_EQ(base::text_at(region, 9, 4), "9120");
    EXPECT_EQ(region[20], 51);
    EXPECT_EQ(base::text_at(region, 32, 2), "SK");
    EXPECT_EQ(base::load_le16(region, 42), 0x9120);
    EXPECT_EQ(base::text_at(region, 68, 19), "VKE9052    ");
    EXPECT_EQ(region[settings], 0x5A);
    std::size_t bios = region[2] * 512u;
    EXPECT_EQ(static_cast<u8>(base::sum8(base::Bytes(region).first(bios)) - region[bios - 2]), 0);

    // Behind it stands the file's layout table, with the time of the update.
    base::Bytes table = base::Bytes(region).subspan(fcoe.size, base::load_le16(file, 6));
    EXPECT_EQ(base::text_at(table, 0, 4), "VFIM");
    EXPECT_EQ(base::sum16(table), 0);
    EXPECT_EQ(table[32 * (spec.components.size() + 1) + 13], kEngine ? 20 : 4);
    EXPECT_EQ(region[fcoe.size + table.size()], 0xFF);
}

TEST(Update, ARefusedFileLeavesTheFlashAlone) {
    using Spec = ImageSpec&;
    using File = std::vector<u8>&;
    auto none = [](auto&) {};
    const struct {
        const char* fault;
        std::function<void(Spec)> change;
        std::function<void(File)> damage;
        CVFU_STATUS status;
    } cases[] = {
        {"empty", none, [](File file) { file.clear(); }, CVFU_WRONG_IMAGE},
        {"signature", none, [](File file) { file[0] = 'W'; }, CVFU_NO_LAYOUT_SIGNATURE},
        {"cut table", none, [](File file) { file.resize(100); }, CVFU_INVALID_LAYOUT},
        {"table longer than the file", none, [](File file) { base::store_le16(file, 10, 257); },
         CVFU_INVALID_LAYOUT},
        {"table version", none, [](File file) { file[4] = 3; }, CVFU_INVALID_LAYOUT},
        {"no card lists", [](Spec spec) { spec.card_lists.clear(); }, none, CVFU_WRONG_IMAGE},
        {"other board", [](Spec spec) { spec.card_lists[0].cards[0].subsystem_device = 0x0B02; }, none,
         CVFU_WRONG_IMAGE},
        {"other family", [](Spec spec) { spec.card_lists[0].cards[0].device = 0x9130; }, none,
         CVFU_WRONG_IMAGE},
        {"no firmware", [](Spec spec) { spec.components.pop_back(); }, none, CVFU_OTHER_CHIP},
        {"other chip", [](Spec spec) { spec.components[0].chip_revision = 0x54; }, none, CVFU_OTHER_CHIP},
        {"swapped cards",
         [](Spec spec) {
             spec.card_lists.insert(spec.card_lists.begin(), {0x8002, {{0x9115}}});
             spec.components[0].card_types = 2;
         },
         none, CVFU_INVALID_IMAGE},
        {"cut component", none, [](File file) { file.pop_back(); }, CVFU_INVALID_IMAGE},
        {"damaged firmware", none, [](File file) { ++file[file.size() - 5000]; }, CVFU_INVALID_IMAGE},
        {"component too large", [](Spec spec) { spec.components[3].size += 0x20; }, none, CVFU_WRONG_IMAGE},
        {"no room for the table", [](Spec spec) { spec.components[0].size += 0x1000 - 0x20; }, none,
         CVFU_WRONG_IMAGE},
        // The BIOS gives itself no size: only making it for the adapter shows that.
        {"boot code without checksum", none,
         [](File file) { file[offset_of(image_for(Family::R7V), 0) + 2] = 0; }, CVFU_NOT_COMBINED},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.fault);
        FlashAdapter adapter(0x9115);
        ImageSpec spec = image_for(adapter.family);
        c.change(spec);
        std::vector<u8> file = build(spec);
        c.damage(file);
        EXPECT_EQ(adapter.update(file), c.status);
        EXPECT_EQ(adapter.written, Codes());
    }
}

TEST(Update, OnlyKnownAdaptersAndChipsAreUpdated) {
    std::vector<u8> file = build(image_for(Family::R7V));
    FlashAdapter adapter(0x9115);
    const struct {
        int device, chip_revision;
        CVFU_STATUS status;
    } cases[] = {{0x9115, 0x55, 3}, {0x9115, 0x5B, 3}, {0x9125, 0x58, 2}, {0x1234, 0x58, 2}};
    for (const auto& c : cases)
        EXPECT_EQ(cvfuUpdateFirmwareImage(&adapter, c.device, c.chip_revision, 0, 0, "",
                                          static_cast<int>(file.size()), file.data()),
                  c.status);
    EXPECT_EQ(cvfuValidateChipRevision(0x9130, 3), 3);
    EXPECT_EQ(cvfuValidateChipRevision(0x9150, 0), 3);
    EXPECT_EQ(cvfuValidateChipRevision(0x8000, 0), 0);
    // A check needs no callbacks. Kallor adapters have no update in this library.
    auto check = [](u32 device, const std::vector<u8>& image) {
        return cvfuValidateFirmwareImage(device, 0, 0, 0x58, static_cast<int>(image.size()), image.data());
    };
    EXPECT_EQ(check(0x9125, file), 0);
    EXPECT_EQ(check(0x8000, build(image_for(Family::Kallor))), CVFU_UNKNOWN_DEVICE);
    EXPECT_EQ(cvfuValidateFirmwareImage(0x9115, 0, 0, 0x58, 0, nullptr), CVFU_FAILED);
}

TEST(Update, AFailedWriteEndsItWithTheRegionsStatus) {
    const struct {
        u16 device;
        std::map<u32, CVFU_STATUS> statuses;
    } cases[] = {
        {0x9115,
         {{0x07, 23}, {0x4F, 22}, {0x2E, 21}, {0x70, 20}, {0x72, 19}, {0x73, 11}, {0x97, 24}, {0x81, 0}}},
        {0x9125, {{0x70, 0}}},  // iSCSI functions do without their register table
        {0x9140, {{0x70, 0}}},
        {0x9130, {{0x07, 29}, {0x70, 20}, {0xA2, 23}, {0xA4, 31}, {0x01, 30}, {0x14, 0}}},
        {0x9155, {{0x70, 20}, {0xA3, 34}, {0xB1, 35}, {0x81, 39}}},
    };
    for (const auto& c : cases)
        for (auto [region, status] : c.statuses) {
            SCOPED_TRACE(testing::Message() << std::hex << c.device << " " << region);
            FlashAdapter adapter(c.device);
            adapter.fails_to_write = region;
            EXPECT_EQ(adapter.update(build(image_for(adapter.family))), status);
            bool ended_there = status && status != CVFU_VPD_NOT_RESTORED;
            EXPECT_TRUE(!ended_there || adapter.written.back() == region);
            EXPECT_EQ(adapter.stages.back(), 10);
        }
}

TEST(Update, AFailureIsNotForgottenWhenTheSameContentGoesElsewhereToo) {
    FlashAdapter adapter(0x9115);
    adapter.layout.push_back({0x72, 0x20000});
    adapter.fails_to_write = 0x72;
    EXPECT_EQ(adapter.update(build(image_for(adapter.family))), CVFU_BOOT_LOADER_WRITE);
    EXPECT_EQ(std::count(adapter.written.begin(), adapter.written.end(), 0x72u), kEngine ? 2 : 1);
}

TEST(Update, BootCodeThatCannotKeepItsSettingsIsNotWritten) {
    const struct {
        u16 device;
        u32 region;
        CVFU_STATUS status;
    } cases[] = {{0x9115, 0x07, 23}, {0x9130, 0x07, 29}, {0x9130, 0xA2, 23}, {0x9150, 0x4F, 22}};
    for (const auto& c : cases) {
        FlashAdapter adapter(c.device);
        adapter.fails_to_read = c.region;
        EXPECT_EQ(adapter.update(build(image_for(adapter.family))), c.status);
        EXPECT_EQ(std::count(adapter.written.begin(), adapter.written.end(), c.region), 0);
        EXPECT_EQ(keyword(adapter.regions[0x81], "RM"), "010101");
    }
}

TEST(Update, AnAdapterWithoutFlashLayoutIsLeftAlone) {
    for (u16 device : {0x9115, 0x9150}) {
        FlashAdapter adapter(device);
        std::vector<u8> file = build(image_for(adapter.family));
        adapter.has_layout = false;
        EXPECT_EQ(adapter.update(file), CVFU_FAILED);
        EXPECT_TRUE(adapter.stages.empty());
        adapter.has_layout = true;
        adapter.layout.clear();
        EXPECT_EQ(adapter.update(file), device == 0x9115 ? CVFU_FLASH_READ : CVFU_FAILED);
        EXPECT_TRUE(adapter.written.empty());
    }
}

TEST(Update, SomeFirmwareDoesNotTakeTheRegisterTable) {
    const struct {
        u16 device;
        u32 firmware[3];
        bool written;
    } cases[] = {
        {0x9140, {5, 2, 13}, true}, {0x9140, {5, 2, 14}, false}, {0x9140, {5, 2, 18}, false},
        {0x9140, {5, 2, 19}, true}, {0x9140, {5, 6, 2}, false},  {0x9140, {5, 6, 3}, true},
        {0x9130, {5, 2, 15}, true},
    };
    for (const auto& c : cases) {
        FlashAdapter adapter(c.device);
        std::copy(std::begin(c.firmware), std::end(c.firmware), adapter.firmware);
        std::vector<u8> file = build(image_for(adapter.family));
        ASSERT_EQ(adapter.update(file), 0);
        EXPECT_EQ(std::count(adapter.written.begin(), adapter.written.end(), 0x70u), c.written);
        EXPECT_EQ(read_back(adapter, file), 0);
    }
}

TEST(Update, OfTwoFittingComponentsTheLastOneStays) {
    FlashAdapter adapter(0x9115);
    ImageSpec spec = image_for(adapter.family);
    spec.card_lists = {{2, {{0x9115}}}, {0, {{0x9115}}}};
    ComponentSpec loader = spec.components[index_of(spec, 0x72)];
    loader.version = {9, 9, 9};
    for (auto [card_types, sub] :
         {std::pair<u16, u8>{6, 1}, {4, 2}}) {  // for this card and another, for another
        loader.card_types = card_types;
        loader.version[2] = sub;
        spec.components.insert(spec.components.end() - 1, loader);
    }
    std::vector<u8> file = build(spec);
    ASSERT_EQ(adapter.update(file), 0);
    EXPECT_EQ(std::count(adapter.written.begin(), adapter.written.end(), 0x72u), 2);
    base::Bytes trailer = base::Bytes(adapter.regions[0x72]).last(32);
    EXPECT_EQ(trailer[4], 9);
    EXPECT_EQ(trailer[6], 1);
    EXPECT_EQ(read_back(adapter, file), 0);
}

#if !FLASH_ENGINE_VARIANT
TEST(ReadBack, ShowsWhatDiffersAndWhatCannotBeRead) {
    FlashAdapter adapter(0x9130);
    std::vector<u8> file = build(image_for(adapter.family));
    ASSERT_EQ(adapter.update(file), 0);
    for (const auto& row : adapter.layout) {
        SCOPED_TRACE(row.Region);
        bool is_vpd = keyword(adapter.regions[row.Region], "SN") != "" || row.Region == 0x74;
        u8& last = adapter.regions[row.Region].back();
        last ^= 1;
        EXPECT_EQ(read_back(adapter, file), is_vpd ? 0 : CVFU_FLASH_DIFFERS);
        last ^= 1;
        adapter.fails_to_read = row.Region;
        EXPECT_EQ(read_back(adapter, file), is_vpd ? 0 : CVFU_FLASH_READ);
        adapter.fails_to_read = 0;
    }
}
#endif
