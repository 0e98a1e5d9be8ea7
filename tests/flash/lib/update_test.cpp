// Whole updates: a file goes to an adapter and can be read back; whatever is wrong ends the update in time.
#include <gtest/gtest.h>

#include <functional>

#include "base/checksum.h"
#include "base/maker.h"
#include "base/text.h"
#include "base/vpd.h"
#include "tests/flash/lib/flash_adapter.h"

using namespace support;
using Codes = std::vector<u32>;

namespace {

constexpr bool kEngine = FLASH_ENGINE_VARIANT;

// A function of each card, and those with rules of their own.
constexpr u16 kFunctions[] = {0x9115, 0x9120, 0x9125, 0x9130, 0x9135, 0x9140, 0x6110, 0x9145, 0x9150, 0x9155};

bool is_vpd(u32 region) { return region == 0x81 || region == 0x14 || region == 0x16; }

}  // namespace

TEST(Update, AFileGoesToItsRegionsInOrderAndIsReadBack) {
    const Codes converged = {0x2E, 0xA2, 0x4F, 0x70, 0x72, 0x73, 0xA4, 0x97, 0x81, 0x14, 0x16};
    const Codes breska = {0x2E, 0xA2, 0x4F, 0x70, 0x72, 0x73, 0x97, 0xA3, 0xB1, 0x81};
    const struct {
        u16 device, chip_revision;
        Codes written;
        std::vector<int> stages;
    } cases[] = {
        {0x9115,
         0x50,
         {0x07, 0x4F, 0x2E, 0x70, 0x72, 0x73, 0x81},
         {1, 2, 3, 4, 5, 6, 7, 9, 10}},  // has no firmware
        {0x9115, 0x54, {0x07, 0x4F, 0x2E, 0x70, 0x72, 0x73, 0x74, 0x81}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}},
        {0x9120, 0x60, {0x07, 0x4F, 0x2E, 0x70, 0x72, 0x73, 0x97, 0x81}, {1, 2, 3, 4, 5, 6, 7, 8, 9, 10}},
        {0x9140, 1, converged, {1, 4, 2, 3, 5, 6, 7, 12, 8, 9, 14, 15, 10}},
        {0x6110,
         2,
         {0x07, 0x70, 0x72, 0x73, 0x01, 0x97, 0x81, 0x14, 0x16},
         {1, 11, 5, 6, 7, 13, 8, 9, 14, 15, 10}},
        {0x9155, 7, breska, {1, 4, 2, 3, 5, 6, 7, 8, 16, 17, 9, 10}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.device);
        FlashAdapter adapter(c.device, c.chip_revision);
        std::vector<u8> file = build(image_for(adapter.family));
        u64 start = seconds_waited();
        EXPECT_EQ(adapter.update(file), 0);
        EXPECT_EQ(adapter.written(), c.written);
        EXPECT_EQ(adapter.stages, c.stages);
        std::size_t vpds = adapter.family == Family::Orvell ? 3 : 1;
        EXPECT_EQ(seconds_waited() - start,
                  2 * (c.written.size() - vpds) + (adapter.family == Family::Breska ? 2 : 1));
        EXPECT_EQ(adapter.read_back(file), 0);
        for (std::size_t i = c.written.size() - vpds; i < c.written.size(); ++i)
            EXPECT_EQ(keyword(adapter.regions[c.written[i]], "RM"), "050207");
    }
}

TEST(Update, BootCodeIsMadeForTheAdapterAndKeepsItsSettings) {
    const struct {
        u16 device;
        u8 region;
        u16 made_for;
        u8 type;  // Orvell images keep theirs
    } cases[] = {{0x9120, 0x07, 0x9120, 51},
                 {0x6110, 0x07, 0x6110, 64},
                 {0x9135, 0xA2, 0x9135, 64},
                 {0x9150, 0xA2, 0x9160, 68}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.device);
        FlashAdapter adapter(c.device);
        ImageSpec spec = image_for(adapter.family);
        std::vector<u8> file = build(spec);
        const std::size_t length = spec.components[index_of(spec, c.region)].size;

        // The user has changed the settings, and the board is another maker's.
        std::vector<u8>& region = adapter.regions[c.region];
        const std::size_t settings = *base::find(region, "MEKXP ") + 2;
        ++region[settings + 300];
        base::store_le16(region, 32, KeshVendorId);
        const std::vector<u8> before = region;

        ASSERT_EQ(adapter.update(file), 0);
        EXPECT_EQ(base::text_at(region, 9, 4), base::format("%04X", c.made_for));
        EXPECT_EQ(region[20], c.type);
        EXPECT_EQ(base::load_le16(region, 32), KeshVendorId);
        EXPECT_EQ(base::load_le16(region, 42), c.made_for);
        EXPECT_EQ(base::text_at(region, 68, 19), "VKE9320    ");
        EXPECT_TRUE(std::equal(&region[settings], &region[settings + 512], &before[settings]));
        const std::size_t bios = region[2] * 512u;
        EXPECT_EQ(static_cast<u8>(base::sum8(base::Bytes(region).first(bios)) - region[bios - 2]), 0);

        // Behind it stands the file's layout table, with the time of the update.
        base::Bytes table = base::Bytes(region).subspan(length, base::load_le16(file, 6));
        EXPECT_EQ(base::text_at(table, 0, 4), "VFIM");
        EXPECT_EQ(base::sum16(table), 0);
        EXPECT_EQ(table[32 * (spec.components.size() + 1) + 13], kEngine ? 20 : 4);
        EXPECT_EQ(region[length + table.size()], 0xFF);
    }
}

TEST(Update, ARefusedFileLeavesTheFlashAlone) {
    using Spec = ImageSpec&;
    using File = std::vector<u8>&;
    auto none = [](auto&) {};
    auto only_for = [](Card card) { return [card](Spec spec) { spec.card_lists = {{0, {card}}}; }; };
    const struct {
        const char* fault;
        std::function<void(Spec)> change;
        std::function<void(File)> damage;
        CVFU_STATUS status;
        u16 chip_revision = 0x58;
    } cases[] = {
        {"empty", none, [](File file) { file.clear(); }, CVFU_WRONG_IMAGE},
        {"no header", none, [](File file) { file.resize(31); }, CVFU_WRONG_IMAGE},
        {"signature", none, [](File file) { file[0] = 'W'; }, CVFU_NO_LAYOUT_SIGNATURE},
        {"cut table", none, [](File file) { file.resize(100); }, CVFU_INVALID_LAYOUT},
        {"too many entries", none, [](File file) { base::store_le16(file, 10, 257); }, CVFU_INVALID_LAYOUT},
        {"table version", none, [](File file) { file[4] = 3; }, CVFU_INVALID_LAYOUT},
        {"no card lists", [](Spec spec) { spec.card_lists.clear(); }, none, CVFU_WRONG_IMAGE},
        {"not in the default list", [](Spec spec) { spec.card_lists.back().cards.clear(); }, none,
         CVFU_WRONG_IMAGE},
        {"without a card type", [](Spec spec) { spec.card_lists.front().cards.clear(); }, none,
         CVFU_WRONG_IMAGE},
        {"other board", only_for({0x9115, 0x0141}), none, CVFU_WRONG_IMAGE},
        {"other maker's board", only_for({0x9115, 0xFFFF, KeshVendorId}), none, CVFU_WRONG_IMAGE},
        {"other family", only_for({0x9130}), none, CVFU_WRONG_IMAGE},
        {"no firmware", [](Spec spec) { spec.components.pop_back(); }, none, CVFU_OTHER_CHIP},
        {"other chip", [](Spec spec) { spec.components[0].chip_revision = 0x54; }, none, CVFU_OTHER_CHIP},
        {"swapped cards",
         [](Spec spec) {
             spec.card_lists.front().card_type = 0x8002;
             spec.components[0].card_types = 2;
         },
         none, CVFU_INVALID_IMAGE},
        {"a component's place in the table", none,
         [](File file) {
             file[32 + offsetof(ILT_Region_t, offsetLo)] = file[64 + offsetof(ILT_Region_t, offsetLo)];
             file[33 + offsetof(ILT_Region_t, offsetLo)] = file[65 + offsetof(ILT_Region_t, offsetLo)];
         },
         CVFU_INVALID_LAYOUT},
        {"cut component", none, [](File file) { file.pop_back(); }, CVFU_INVALID_IMAGE},
        {"component too large", [](Spec spec) { spec.components[3].size += 0x20; }, none, CVFU_WRONG_IMAGE},
        {"no room for the table", [](Spec spec) { spec.components[0].size = 0x40000 - 0x20; }, none,
         CVFU_WRONG_IMAGE},
        // The BIOS gives itself no size: only making it for the adapter shows that.
        {"boot code without checksum", none,
         [](File file) { file[offset_of(image_for(Family::R7V), 0) + 2] = 0; }, CVFU_NOT_COMBINED},
        // Chips of this revision take no firmware, and there is nothing else.
        {"nothing to write",
         [](Spec spec) { spec.components.erase(spec.components.begin(), spec.components.end() - 1); }, none,
         CVFU_NO_REGION, 0x50},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.fault);
        FlashAdapter adapter(0x9115, c.chip_revision);
        ImageSpec spec = image_for(adapter.family);
        c.change(spec);
        std::vector<u8> file = build(spec);
        c.damage(file);
        EXPECT_EQ(adapter.update(file), c.status);
        EXPECT_EQ(adapter.written(), Codes());
    }
}

TEST(Update, EveryComponentForTheAdapterMustBeGood) {
    for (u16 device : {0x9115, 0x9135, 0x6110, 0x9150}) {
        const ImageSpec spec = image_for(converged_function(device).family);
        const std::vector<u8> good = build(spec);
        u16 card_type = device == 0x6110 ? kFcCards : kConvergedCards;
        for (std::size_t i = 0; i < spec.components.size(); ++i) {
            const ComponentSpec& component = spec.components[i];
            SCOPED_TRACE(testing::Message() << std::hex << device << " " << int{component.region});
            std::vector<u8> file = good;
            for (std::size_t byte : {0, 19}) file[offset_of(spec, i) + byte] ^= 1;  // mark, version
            bool is_for_others = component.card_types && !(component.card_types & card_type);
            bool has_no_marks = component.region == 0xA3 || component.region == 0xB1;
            FlashAdapter adapter(device);
            EXPECT_EQ(adapter.update(file), is_for_others || has_no_marks ? 0 : CVFU_INVALID_IMAGE);
            EXPECT_EQ(adapter.written().empty(), !is_for_others && !has_no_marks);
        }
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
    auto check = [](u32 device, u32 board, const std::vector<u8>& image) {
        return cvfuValidateFirmwareImage(device, board, MakerPciVendorId, 0x58,
                                         static_cast<int>(image.size()), image.data());
    };
    EXPECT_EQ(check(0x9125, 0x0140, file), 0);
    EXPECT_EQ(check(0x8000, 0x0180, build(image_for(Family::Kallor))), CVFU_UNKNOWN_DEVICE);
    EXPECT_EQ(cvfuValidateFirmwareImage(0x9115, 0, 0, 0x58, 0, nullptr), CVFU_FAILED);
}

TEST(Update, ACallThatFailsEndsItWithTheRegionsStatus) {
    const std::map<u32, CVFU_STATUS> statuses = {
        {0x01, 30}, {0x07, 23}, {0x2E, 21}, {0x4F, 22}, {0x70, 20}, {0x72, 19}, {0x73, 11}, {0x97, 24},
        {0xA2, 23}, {0xA3, 34}, {0xA4, 31}, {0xB1, 35}, {0x81, 0},  {0x14, 0},  {0x16, 0},
    };
    const std::map<std::pair<u16, u32>, CVFU_STATUS> exceptions = {
        {{0x6110, 0x07}, 29},                        // Fibre Channel, not FCoE
        {{0x9125, 0x70}, 0},                         // iSCSI functions do without their register table
        {{0x9140, 0x70}, 0},  {{0x9145, 0x81}, 39},  // Breska counts its old VPD
        {{0x9150, 0x81}, 39}, {{0x9155, 0x81}, 39},
    };
    for (u16 device : kFunctions) {
        const std::vector<u8> file = build(image_for(converged_function(device).family));
        FlashAdapter good(device);
        ASSERT_EQ(good.update(file), 0);
        for (std::size_t i = 0; i < good.calls.size(); ++i) {
            // What is asked for first, the layout or a version, serves the region behind it.
            std::size_t next = i;
            while (!good.calls[next].region) ++next;
            u32 region = good.calls[next].region;
            SCOPED_TRACE(testing::Message() << std::hex << device << " call " << i << " for " << region);
            auto exception = exceptions.find({device, region});
            CVFU_STATUS expected = exception == exceptions.end() ? statuses.at(region) : exception->second;
            if (i == 0) expected = CVFU_FAILED;
            if (good.calls[i].what == HostCall::Version) expected = CVFU_SUCCESS;

            FlashAdapter adapter(device);
            adapter.fails_at = i;
            EXPECT_EQ(adapter.update(file), expected);
            if (expected && !is_vpd(region)) {
                EXPECT_EQ(adapter.calls.size(), i + 1);
                EXPECT_EQ(keyword(adapter.regions[0x81], "RM"), "021406");  // as before
            }
            EXPECT_EQ(adapter.stages.empty(), i == 0);
        }
    }
}

TEST(Update, NoWriteThatEndsHalfWayIsPassedOver) {
    for (u16 device : kFunctions) {
        const std::vector<u8> file = build(image_for(converged_function(device).family));
        FlashAdapter good(device);
        ASSERT_EQ(good.update(file), 0);
        for (std::size_t i = 0; i < good.calls.size(); ++i) {
            const u32 region = good.calls[i].region;
            if (good.calls[i].what != HostCall::Write) continue;
            SCOPED_TRACE(testing::Message() << std::hex << device << " region " << region);
            FlashAdapter adapter(device);
            adapter.fails_at = i;
            adapter.failure = CVFU_VPD_BLANK;  // the host's values mean nothing here
            adapter.failed_write_erases = true;
            const bool can_be_mended = is_vpd(region) && adapter.family != Family::Breska;
            EXPECT_EQ(adapter.update(file) == 0, can_be_mended);
            if (!is_vpd(region)) continue;
            for (const char* name : {"SN", "PN"})
                EXPECT_EQ(keyword(adapter.regions[region], name), keyword(good.regions[region], name));
            EXPECT_FALSE(keyword(adapter.regions[region], "SN").empty());

            adapter.fails = good.calls[i];  // what puts it back, too
            EXPECT_EQ(adapter.update(file), can_be_mended ? CVFU_VPD_WRITE : CVFU_VPD_NOT_RESTORED);
        }
    }
}

TEST(Update, AnIscsiFunctionMayRefuseToTellAndToTakeItsRegisterTable) {
    const HostCall read = {HostCall::Read, 0x70}, write = {HostCall::Write, 0x70};
    for (u16 device : {0x9125, 0x9140}) {
        const std::vector<u8> file = build(image_for(converged_function(device).family));
        FlashAdapter good(device), adapter(device);
        ASSERT_EQ(good.update(file), 0);
        adapter.fails = write;
        adapter.fails_at = std::ranges::find(good.calls, read) - good.calls.begin();
        EXPECT_EQ(adapter.update(file), 0) << device;
        EXPECT_EQ(adapter.written(), good.written()) << device;
    }
}

TEST(Update, ARegionThatIsListedTwiceGetsASecondTryInTheEngineButOnBreska) {
    const HostCall write = {HostCall::Write, 0x72};
    auto update = [&](FlashAdapter& adapter) {
        adapter.layout.push_back({0x72, 0x20000});
        return adapter.update(build(image_for(adapter.family)));
    };
    for (u16 device : {0x9115, 0x9130, 0x9145}) {
        SCOPED_TRACE(device);
        FlashAdapter good(device);
        ASSERT_EQ(update(good), 0);
        EXPECT_EQ(std::count(good.calls.begin(), good.calls.end(), write), 2);

        FlashAdapter once(device);
        once.fails_at = std::find(good.calls.begin(), good.calls.end(), write) - good.calls.begin();
        EXPECT_EQ(update(once),
                  kEngine && once.family != Family::Breska ? CVFU_SUCCESS : CVFU_BOOT_LOADER_WRITE);

        FlashAdapter always(device);
        always.fails = write;
        EXPECT_EQ(update(always), CVFU_BOOT_LOADER_WRITE);
        EXPECT_EQ(always.calls.back(), write);
    }
}

TEST(Update, ALayoutThatIsCutShortIsAFailure) {
    FlashAdapter adapter(0x9115);
    adapter.layout_size = static_cast<u32>(8 * adapter.layout.size());  // one row is missing
    EXPECT_EQ(adapter.update(build(image_for(adapter.family))), CVFU_FAILED);
    EXPECT_EQ(adapter.written(), Codes());
}

TEST(Update, R7vRenewsItsFirstVpdAlone) {
    FlashAdapter adapter(0x9115);
    adapter.layout.push_back({0x81, 0x400});
    ASSERT_EQ(adapter.update(build(image_for(adapter.family))), 0);
    EXPECT_EQ(std::ranges::count(adapter.written(), 0x81u), 1);
}

TEST(Update, AVpdWhoseOnlyFaultIsItsSumIsRenewed) {
    for (u16 device : {0x9115, 0x9130, 0x9145}) {
        FlashAdapter adapter(device);
        std::vector<u8>& vpd = adapter.regions[0x81];
        ++vpd.at(base::find_vpd_item(vpd, "RV").value().offset);
        ASSERT_EQ(adapter.update(build(image_for(adapter.family))), 0);
        EXPECT_EQ(keyword(vpd, "RM"), "050207");
        EXPECT_EQ(base::vpd_sum(vpd), 0);
    }
}

TEST(Update, TheLogTellsWhatWentWrong) {
    using Adapter = FlashAdapter&;
    auto failing = [](HostCall call) { return [call](Adapter adapter) { adapter.fails = call; }; };
    auto no_table = [](Adapter adapter) { adapter.layout_size = 0; };
    auto no_rows = [](Adapter adapter) { adapter.layout.clear(); };
    auto no_vpd = [](Adapter adapter) {
        std::erase_if(adapter.layout, [](auto row) { return row.Region == 0x81; });
    };
    const struct {
        u16 device;
        std::function<void(Adapter)> fault;
        const char* line;  // with its level
    } cases[] = {
        {0x9115, no_table, "0 cvfuFlashUpdateR7V: cvfuGetFlashLayoutTable() failed"},
        {0x9145, no_table,
         "3 cvfuFlashUpdateBreska: FAIL - cvfuGetFlashLayoutTable() failed with empty response"},
        {0x9145, failing({HostCall::Layout}),
         "3 cvfuFlashUpdateBreska: FAIL - cvfuGetFlashLayoutTable() failed"},
        {0x9145, no_rows, "3 cvfuFlashUpdateBreska: No valid region"},
        {0x9130, no_rows, "0 cvfuFlashUpdateOrvell: exit (FlashUpdStat=37, VpdUpdStat=0)"},
        {0x9115, no_vpd, "0 cvfuFlashUpdateR7V: exit (FlashUpdStat=0, VpdUpdStat=18)"},
        {0x9130, failing({HostCall::Write, 0x16}),
         "3 cvfuFlashUpdateOrvell: Unable to UpdateAndRestoreOrvellVPD(FC_1) (error=41)"},
        {0x9145, [](Adapter adapter) { adapter.give(0x72, {0}); },
         "0 cvfuFlashUpdateBreska: FAIL - cvfuValidateFlash returns 5"},
    };
    for (const auto& c : cases) {
        FlashAdapter adapter(c.device);
        c.fault(adapter);
        adapter.update(build(image_for(adapter.family)));
        EXPECT_EQ(std::ranges::count(adapter.log, c.line), 1) << c.line;
    }
}

TEST(Update, AnAdapterWithoutFlashRegionsIsLeftAlone) {
    for (u16 device : {0x9115, 0x9150}) {
        FlashAdapter adapter(device);
        adapter.layout.clear();
        EXPECT_EQ(adapter.update(build(image_for(adapter.family))),
                  device == 0x9115 ? CVFU_FLASH_READ : CVFU_FAILED);
        EXPECT_TRUE(adapter.written().empty());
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
        Codes written = adapter.written();
        EXPECT_EQ(std::count(written.begin(), written.end(), 0x70u), c.written);
        EXPECT_EQ(adapter.read_back(file), 0);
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
    Codes written = adapter.written();
    EXPECT_EQ(std::count(written.begin(), written.end(), 0x72u), 2);
    base::Bytes trailer = base::Bytes(adapter.regions[0x72]).last(32);
    EXPECT_EQ(trailer[4], 9);
    EXPECT_EQ(trailer[6], 1);
    EXPECT_EQ(adapter.read_back(file), 0);
}

#if !FLASH_ENGINE_VARIANT
TEST(ReadBack, ShowsWhatDiffersAndWhatCannotBeRead) {
    FlashAdapter adapter(0x9130);
    std::vector<u8> file = build(image_for(adapter.family));
    ASSERT_EQ(adapter.update(file), 0);
    Codes written = adapter.written();
    for (auto& [region, content] : adapter.regions) {
        SCOPED_TRACE(region);
        bool is_compared =
            std::count(written.begin(), written.end(), region) != 0 && !is_vpd(region);  // VPD is the board's
        content.back() ^= 1;
        EXPECT_EQ(adapter.read_back(file), is_compared ? CVFU_FLASH_DIFFERS : 0);
        content.back() ^= 1;
        adapter.fails = HostCall{HostCall::Read, region};
        EXPECT_EQ(adapter.read_back(file), is_compared ? CVFU_FLASH_READ : 0);
        adapter.fails.reset();
    }
}

TEST(ReadBack, LeavesTheBiosSettingsToTheUser) {
    for (u8 region : {0xA2, 0x4F}) {
        FlashAdapter adapter(0x9130);
        const ImageSpec spec = image_for(adapter.family);
        std::vector<u8> file = build(spec);
        base::store_text(file, offset_of(spec, index_of(spec, region)) + 0x200, "MEKXP ");
        ASSERT_EQ(adapter.update(file), 0);
        std::vector<u8>& content = adapter.regions[region];
        std::size_t settings = base::find(content, "MEKXP ").value() + 6;
        ++content[settings];
        --content[settings + 1];  // the checksum stays right
        EXPECT_EQ(adapter.read_back(file), 0) << int{region};
        ++content[settings + 600];
        EXPECT_EQ(adapter.read_back(file), CVFU_FLASH_DIFFERS) << int{region};
    }
}
#endif
