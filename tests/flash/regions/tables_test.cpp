#include "base/text.h"
#include "cna/mpi_table.h"
#include "flash/regions/areas/board_config.h"
#include "flash/regions/tables/builders.h"
#include "flash/regions/tables/load.h"
#include "flash/regions/tables/save.h"
#include "flash/regions/tables/versions.h"
#include "hbacli/regions.h"
#include "port/regions/layouts.h"
#include "tests/flash/regions/fixture.h"
#include "tests/support/command_line.h"

namespace {

// The text of a preload table with the checksum line that its values need.
std::string with_right_sum(const std::string& text) {
    const DataFile file("", with_value(text, "Checksum", "0"));
    const Overlay overlay(file, kFlashAreaDialect);
    std::vector<u8> image(overlay.size());
    EXPECT_EQ(overlay.fill(image), 0);
    store_sum32(image, overlay.checksums().at(0), 0, image.size());
    return with_value(text, "Checksum", base::format("%X", base::load_le32(image, overlay.checksums()[0])));
}

TEST_F(Regions, SavingAndLoadingATableChangesNoByte) {
    for (u32 instance : {k8Gb, kKallor, kOrvellFc, kTamber, kOrvellCna}) {
        SCOPED_TRACE(instance);
        const SDMDevice& adapter = port(instance);
        const u32 serdes = choose_serdes_region(adapter);
        const Image preload_before = content(adapter, kRegionPreloadTable),
                    serdes_before = content(adapter, serdes);
        ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
        EXPECT_EQ(UpdateAdapterFirmwareTableFromFile(adapter, file), 0);
        EXPECT_EQ(writes(), one_good_write);
        ASSERT_EQ(SaveAdapterSerdesRegionToFile(adapter, file), 0);
        EXPECT_EQ(UpdateAdapterSerdesRegionFromFile(adapter, file), 0);
        EXPECT_EQ(writes().size(), 1u);
        EXPECT_EQ(changes(preload_before, content(adapter, kRegionPreloadTable)), Places{});
        EXPECT_EQ(changes(serdes_before, content(adapter, serdes)), Places{});
    }
}

TEST_F(Regions, AChangedSerdesValueChangesItsOwnByteAndTheSums) {
    const SDMDevice& adapter = port(kTamber);
    const Image before = content(adapter, kRegionFcBoardConfig);
    ASSERT_EQ(SaveAdapterSerdesRegionToFile(adapter, file), 0);
    const std::string edited = with_value(saved(), "Serdes entry 1 word 1", "0x10077");
    EXPECT_EQ(
        UpdateAdapterSerdesRegionFromFile(adapter, holding(with_value(edited, "File version minor", "5"))),
        0);
    EXPECT_EQ(writes(), one_good_write);
    EXPECT_EQ(changes(before, content(adapter, kRegionFcBoardConfig), {8, 4616}), (Places{6, 4636}));
}

TEST_F(Regions, ASerdesTableOf32EntriesIsSavedWhole) {
    const SDMDevice& adapter = port(k8Gb);
    ASSERT_EQ(
        UpdateAdapterSerdesRegionFromFile(adapter, holding(data_file(kRegionSerdesTable, "fc8", 0x10D))), 0);
    ASSERT_EQ(SaveAdapterSerdesRegionToFile(adapter, file), 0);
    EXPECT_NE(saved().find("Serdes entry 32 word 4 [0-FFFFFFFFh] = 200003"), std::string::npos);

    // No file has room for more.
    Image image = content(adapter, kRegionSerdesTable);
    image[8] = 33;
    ASSERT_EQ(AppUpdateOptionRomEx2(adapter, image, kRegionSerdesTable, true), 0u);
    EXPECT_EQ(SaveAdapterSerdesRegionToFile(adapter, file + ".33"), kFileOpenFailed);
    EXPECT_FALSE(base::file::read(file + ".33"));
}

TEST_F(Regions, AFileThatLostOrDoubledLinesOrWasCutWithinOneIsRefused) {
    const struct {
        const char *save, *load;
        std::string line = "Reserved [0-FFFFFFFFh] = 0\r\n";
    } kCases[] = {
        {"-u 4 save ", "-u 4 "},
        {"-u 9 save ", "-u 9 "},
        {"-u 11 save ", "-u 11 "},
        {"-u 13 save ", "-u 13 "},
        {"-sp 4 save ", "-sp 4 ", "Reserved [0-FFFFh] = 0\r\n"},
        {"-sp 11 save ", "-sp 11 "},
        {"-sp 13 save ", "-sp 13 "},
        {"-cna 9 --savecfg ", "-cna 9 --updatecfg "},
        {"-cna 18 --savebrdcfg ", "-cna 18 --updatebrdcfg "},
        {"-xmfgoem -orv 20 --cfs ", "-xmfgoem -orv 20 --cfl "},
    };
    installation.prefer("node.hba.utility.fwtable.enable", 1);
    const auto run = [&](const std::string& command) {
        release_device_model();
        const int status = run_command_line(command + file + " -s");
        cleanup();
        return status;
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(row.load);
        ASSERT_EQ(run(row.save), 0);
        const std::string text = saved();
        const std::size_t place = text.find(row.line);
        ASSERT_NE(place, text.npos);
        std::string two_lost = text, lost = text, doubled = text;
        for (int line = 0; line < 2; ++line) two_lost.erase(two_lost.rfind(row.line), row.line.size());
        lost.erase(place, row.line.size()) += row.line;  // as long as before
        doubled.insert(place, row.line);
        const std::string cut = text.substr(0, text.rfind('\n', text.size() / 3) + 5);
        for (const std::string& bad : {two_lost, lost, doubled, cut}) {
            holding(bad);
            EXPECT_NE(run(row.load), 0);
        }
        EXPECT_TRUE(writes().empty());
        holding(text);
        EXPECT_EQ(run(row.load), 0);
        writes();
    }
}

TEST_F(Regions, AFileIsRefusedForOneBitTooMany) {
    const SDMDevice& adapter = port(kKallor);
    ASSERT_EQ(SaveAdapterMpiCfgToDatFile(adapter, file), 0);
    std::string text = saved();
    text.insert(text.find("Port 1 DCBX"), "Port 1 DCBX [0-1h] = 1\r\n");
    EXPECT_EQ(UpdateAdapterMpiCfgFromDatFile(adapter, holding(text)), kFileSizeIncorrect);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Regions, ATableOfFewSerdesEntriesHasAllItsPlaces) {
    const SDMDevice& adapter = port(k8Gb);
    for (const auto& [entries, words] : {std::pair("C", 64), {"14", 128}}) {
        const std::string text =
            with_value(data_file(kRegionSerdesTable, "fc8", 0x10D), "No of Serdes", entries);
        const std::size_t end = text.find(base::format("Serdes entry %d word 1", words / 4 + 1));
        EXPECT_EQ(UpdateAdapterSerdesRegionFromFile(adapter, holding(text.substr(0, end))), 0);
        ASSERT_EQ(SaveAdapterSerdesRegionToFile(adapter, file), 0);
        EXPECT_EQ(UpdateAdapterSerdesRegionFromFile(adapter, file), 0);
        EXPECT_EQ(
            UpdateAdapterSerdesRegionFromFile(
                adapter, holding(text.substr(0, text.find(base::format("Serdes entry %d ", words / 4))))),
            kFileSizeIncorrect);
    }
}

TEST_F(Regions, AnOrvellBoardMayHaveASignatureOfItsOwnAndATamberBoardMayNot) {
    const SDMDevice& adapter = port(kOrvellFc);
    const Image usual = content(adapter, kRegionFcBoardConfig);
    ASSERT_EQ(SaveAdapterSerdesRegionToFile(adapter, file), 0);
    const std::string text = saved(), own = with_value(text, "Signature", "42434648");
    for (const std::string& sound : {own, text, own, text})
        EXPECT_EQ(UpdateAdapterSerdesRegionFromFile(adapter, holding(sound)), 0);
    EXPECT_EQ(content(adapter, kRegionFcBoardConfig), usual);
    EXPECT_EQ(UpdateAdapterSerdesRegionFromFile(adapter, holding(with_value(text, "Signature", "0"))),
              kFileSignatureInvalid);

    const SDMDevice& tamber = port(kTamber);
    ASSERT_EQ(SaveAdapterSerdesRegionToFile(tamber, file), 0);
    const std::string whole = saved();
    const Image blank(content(tamber, kRegionFcBoardConfig).size(), 0xFF);
    ASSERT_EQ(AppUpdateOptionRomEx2(tamber, blank, kRegionFcBoardConfig, true), 0u);
    EXPECT_EQ(UpdateAdapterSerdesRegionFromFile(tamber, holding(with_value(whole, "Signature", "27464200"))),
              kFileSignatureInvalid);
    EXPECT_EQ(UpdateAdapterSerdesRegionFromFile(tamber, holding(whole)), 0);
}

TEST_F(Regions, AKallorPreloadTableKeepsTheBoardsOwnBytesAndGetsItsIds) {
    const SDMDevice& adapter = port(kKallor);
    const Image before = content(adapter, kRegionPreloadTable);
    std::string text =
        "Signature [0-FFFFFFFFh] = CABA4821\nChecksum [0-FFFFFFFFh] = 0\n"
        "Subsystem vendor ID [0-FFFFh] = FFFF\nSubsystem device ID [0-FFFFh] = 0\n";
    for (u32 at = 12; at < 1024; at += 4) text += "Reserved [0-FFFFFFFFh] = 77777777\n";
    ASSERT_EQ(UpdateAdapterFirmwareTableFromFile(adapter, holding(with_right_sum(text))), 0);
    EXPECT_EQ(writes(), one_good_write);
    const Places changed = changes(before, content(adapter, kRegionPreloadTable), {4});
    EXPECT_EQ(changed.size(), 1024u - 12 - 16);
    EXPECT_EQ(*std::ranges::upper_bound(changed, 147u), 164u);
}

// A board's own bytes come in after the sum, and one may have lost them.
TEST_F(Regions, AKallorTableWithAWrongSumIsSavedAndLoadedWithTheBoardsOwnBytes) {
    const SDMDevice& adapter = port(kKallor);
    const Image sound = content(adapter, kRegionPreloadTable);
    ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
    const std::string text = saved();
    Image changed = sound, erased = sound;
    for (u32 at = 148; at < 164; ++at) changed[at] = static_cast<u8>(at), erased[at] = 0xFF;
    for (const Image& present : {changed, erased}) {
        ASSERT_EQ(AppUpdateOptionRomEx2(adapter, present, kRegionPreloadTable, true), 0u);
        ASSERT_EQ(UpdateAdapterFirmwareTableFromFile(adapter, holding(text)), 0);
        EXPECT_EQ(changes(present == changed ? changed : sound, content(adapter, kRegionPreloadTable), {4}),
                  Places{});
        ASSERT_EQ(AppUpdateOptionRomEx2(adapter, present, kRegionPreloadTable, true), 0u);
        ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
        EXPECT_EQ(UpdateAdapterFirmwareTableFromFile(adapter, file), 0);
        EXPECT_EQ(changes(present, content(adapter, kRegionPreloadTable), {4}), Places{});
    }
}

// Its sum then covers the rest, too, so that a save loads again. But it hides no damage there.
TEST_F(Regions, AShortPreloadFileChangesTheBytesThatItDescribes) {
    for (const auto& [instance, place] :
         {std::pair(k8Gb, 4u), {kKallor, 4u}, {kOrvellFc, 8u}, {kTamber, 8u}}) {
        SCOPED_TRACE(instance);
        const SDMDevice& adapter = port(instance);
        Image before = content(adapter, kRegionPreloadTable);
        before[700] = 7;  // that no file here has
        store_sum32(before, place, 0, instance == kOrvellFc ? 10752 : 1024);
        ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
        const std::string start = first_bytes(saved(), 596);
        const u32 end = static_cast<u32>(DataFile("", start).lines(kFlashAreaDialect).image_size());
        const std::string text = with_right_sum(start + "Last [0-FFFFFFFFh] = 1234");

        for (const u8 damage : {0, 1}) {
            before[800] ^= damage;
            ASSERT_EQ(AppUpdateOptionRomEx2(adapter, before, kRegionPreloadTable, true), 0u);
            ASSERT_EQ(UpdateAdapterFirmwareTableFromFile(adapter, holding(text)), 0);
            const Image after = content(adapter, kRegionPreloadTable);
            EXPECT_EQ(changes(before, after, {place}), (Places{end, end + 1}));
            ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
            const bool is_refused = damage && instance != kKallor;
            EXPECT_EQ(UpdateAdapterFirmwareTableFromFile(adapter, file), is_refused ? kChecksumMismatch : 0);
            EXPECT_EQ(changes(after, content(adapter, kRegionPreloadTable), {place}), Places{});
        }
    }
}

TEST_F(Regions, APreloadTableMayBeLongerThanItsTemplate) {
    const auto load = [&](const SDMDevice& adapter, const std::string& text) {
        EXPECT_EQ(UpdateAdapterFirmwareTableFromFile(adapter, holding(text)), 0);
        return content(adapter, kRegionPreloadTable);
    };
    for (u32 instance : {kKallor, kOrvellFc}) {
        const SDMDevice& adapter = port(instance);
        const Image before = content(adapter, kRegionPreloadTable);
        ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
        const std::string usual = saved();
        for (const char* more : {"", "More [0-FFh] = 5\n", "More [0-FFFFFFFFh] = FFFFFFFF\n"}) {
            SCOPED_TRACE(testing::Message() << instance << more);
            ASSERT_EQ(AppUpdateOptionRomEx2(adapter, before, kRegionPreloadTable, true), 0u);
            const std::string text = with_right_sum(usual + settings(0, 400) + more);
            const Image after = load(adapter, text);
            EXPECT_EQ(changes(after, load(adapter, text)), Places{});
            ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
            EXPECT_EQ(changes(after, load(adapter, saved())), Places{});
        }
    }
}

TEST_F(Regions, EachKallorRevisionTakesItsOwnVersions) {
    for (const auto& [revision, taken, refused] : {std::tuple("1", "3", "4"), std::tuple("2", "4", "3")}) {
        machine.set("card7", "revision", revision);
        const SDMDevice& adapter = port(kKallor);
        ASSERT_EQ(SaveAdapterFirmwareTableToFile(adapter, file), 0);
        const std::string text = saved();
        for (const auto& [major, status] :
             {std::pair(taken, kSuccess), std::pair(refused, kPreloadFileMismatch)})
            EXPECT_EQ(UpdateAdapterFirmwareTableFromFile(
                          adapter, holding(with_right_sum(with_value(text, "File version major", major)))),
                      status);
    }
}

TEST_F(Regions, VersionsAreComparedByTheirNumbers) {
    const SDMDevice& adapter = port(kOrvellFc);
    EXPECT_EQ(CompareFwPreloadVersion(), 0);
    ASSERT_EQ(GetFwPreloadVersionFromAdapter(adapter), 0);  // both are 1.4.2
    ASSERT_EQ(GetSerdesVersionFromAdapter(adapter), 0);
    EXPECT_EQ(GetFwPreloadVersion()->ssdid, 0x150);
    const struct {
        const char *field, *value;
        int preload, serdes;
    } kCases[] = {{"File version minor", "4", 0, 0},
                  {"File version minor", "A", 1, 1},
                  {"File version major", "0", -1, -1},
                  {"File version subminor", "3", 1, 0}};
    for (const auto& row : kCases) {
        const auto text = [&](u32 region) {
            return with_value(data_file(region, "orvell", 0x150), row.field, row.value);
        };
        ASSERT_EQ(GetFwPreloadVersionFromFile(adapter, holding(with_right_sum(text(kRegionPreloadTable)))),
                  0);
        ASSERT_EQ(GetSerdesVersionFromFile(adapter, holding(text(kRegionFcBoardConfig))), 0);
        EXPECT_EQ(CompareFwPreloadVersion(), row.preload) << row.field << row.value;
        EXPECT_EQ(CompareSerdesTableVersion(), row.serdes) << row.field << row.value;
    }
    command.bSilent = false;
    testing::internal::CaptureStdout();
    PrintFwPreloadVersionFromFile(&adapter);
    PrintSerdesPreloadVersionFromAdapter(*FindDeviceInDeviceListByDeviceNumber(kR7V));
    const std::string shown = testing::internal::GetCapturedStdout();
    EXPECT_NE(shown.find("\tCurrent Version: v1.4.3\n"), std::string::npos);
    EXPECT_NE(shown.find("\tCurrent Version: N/A\n"), std::string::npos);
}

TEST_F(Regions, AHostSeesTheVersionOfAFile) {
    SDMDevice& adapter = port(kOrvellFc);
    const auto save = [&](const std::string& text) {
        return base::file::replace(file, base::bytes_of(text));
    };
    const auto text = [](u32 region, const char* minor) {
        return with_value(data_file(region, "orvell", 0x150), "File version minor", minor);
    };
    EXPECT_EQ(GetSerdesVersionFromFile(&adapter, nullptr), kFileOpenFailed);
    ASSERT_TRUE(save(with_right_sum(text(kRegionPreloadTable, "7"))));
    ASSERT_EQ(GetFwPreloadVersionFromFile(&adapter, file.c_str()), 0);
    ASSERT_TRUE(save(text(kRegionFcBoardConfig, "9")));
    ASSERT_EQ(GetSerdesVersionFromFile(&adapter, file.c_str()), 0);

    command.bSilent = false;
    testing::internal::CaptureStdout();
    PrintFwPreloadVersionFromFile(&adapter);
    PrintSerdesPreloadVersionFromFile(&adapter);
    const std::string shown = testing::internal::GetCapturedStdout();
    EXPECT_NE(shown.find("Preload Table (File): \n\tCurrent Version: v1.7.2\n"), std::string::npos) << shown;
    EXPECT_NE(shown.find("Serdes Table (File): \n\tCurrent Version: v1.9.2\n"), std::string::npos) << shown;
}

TEST(RegionSums, TheLastWholeWordTakesTheSum) {
    std::vector<u8> data = {1, 0, 2, 1, 0xAA, 0xAA, 0x55};
    EXPECT_EQ(Compute16BitsChecksum(data.data(), 1), 0);
    EXPECT_EQ(Compute16BitsChecksum(data.data(), 7), 0xFEFD);
    EXPECT_EQ(data, (std::vector<u8>{1, 0, 2, 1, 0xFD, 0xFE, 0x55}));
}

TEST_F(Regions, ASerdesTableThatTheLayoutLacksIsSavedFromItsOldPlace) {
    for (u32 instance : {k8Gb, kKallor, kOrvellFc}) {
        const SDMDevice& adapter = port(instance);
        ASSERT_EQ(SaveAdapterSerdesRegionToFile(adapter, file), 0);
        const std::string usual = saved();
        machine.fault("SDGetOptionRomEx", "fc" + std::to_string(instance), SDM_INVALID_PARAMETER);
        EXPECT_EQ(SaveAdapterSerdesRegionToFile(adapter, file), 0);
        EXPECT_EQ(machine.calls("SDGetOptionRomOffset").size(), 1u);
        EXPECT_EQ(saved(), usual);
    }
}

TEST_F(Regions, AHostTurnsADumpIntoTextAndLoadsARegionByItsCode) {
    SDMDevice& adapter = port(k8Gb);
    const std::string dump = file + ".bin";
    const Image image = content(adapter, kRegionPreloadTable);
    ASSERT_TRUE(base::file::replace(dump, base::Bytes(image).first(image.size() - 1)));
    EXPECT_EQ(SaveDbgFwAreaDataToFile(&adapter, kRegionPreloadTable, dump.c_str(), file.c_str()),
              kFileSizeIncorrect);
    ASSERT_TRUE(base::file::replace(dump, image));
    ASSERT_EQ(SaveDbgFwAreaDataToFile(&adapter, kRegionPreloadTable, dump.c_str(), file.c_str()), 0);
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(&adapter, kRegionPreloadTable, file.c_str()), 0);
    EXPECT_EQ(writes(), one_good_write);
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(&adapter, kRegionFcBoot, file.c_str()),
              kFileSignatureInvalid);
    EXPECT_EQ(UpdateAllHBAsWithSpecificFlashRegionFromFile(kRegionFcBoardConfig, file), 0);
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(&port(kKallor), kRegionPreloadTable, file.c_str()),
              kHbaFeatureUnsupported);
    EXPECT_TRUE(writes().empty());

    for (const auto& [instance, region] : {std::pair(k8Gb, kRegionSerdesTable),
                                           {kKallor, kRegionPreloadTable},
                                           {kOrvellFc, kRegionFcBoardConfig},
                                           {kTamber, kRegionPreloadTable},
                                           {kTamber, kRegionFcBoardConfig}}) {
        SCOPED_TRACE(testing::Message() << instance << " " << region);
        const Image before = content(port(instance), region);
        ASSERT_TRUE(base::file::replace(dump, before));
        ASSERT_EQ(SaveDbgFwAreaDataToFile(&port(instance), region, dump.c_str(), file.c_str()), 0);
        const bool is_preload = region == kRegionPreloadTable;
        EXPECT_EQ(is_preload ? UpdateAdapterFirmwareTableFromFile(port(instance), file)
                             : UpdateAdapterSerdesRegionFromFile(port(instance), file),
                  0);
        EXPECT_EQ(changes(before, content(port(instance), region)), Places{});
    }
    writes();

    SDMDevice& orvell = port(kOrvellFc);
    ASSERT_EQ(XMFGSaveFCBoardConfigToFile(&orvell, file.c_str(), kFactoryOrvell), 0);
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(&orvell, kRegionFcFirmware, file.c_str()),
              kFileSignatureInvalid);
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(&orvell, kRegionPreloadTable, file.c_str()),
              kFileSignatureInvalid);
    EXPECT_TRUE(writes().empty());
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(&orvell, kRegionFcBoardConfig, file.c_str()), 0);
    ASSERT_EQ(SaveAdapterFirmwareTableToFile(orvell, file), 0);
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(&orvell, kRegionPreloadTable, file.c_str()), 0);
    EXPECT_EQ(writes(), std::vector<std::string>(2, "sum=ok"));
}

TEST_F(Regions, ABoardConfigurationKeepsTheBoardsAddresses) {
    const SDMDevice& adapter = port(kR7V);
    const Image before = content(adapter, kRegionBoardConfig);
    ASSERT_EQ(SaveAdapterBrdCfgToDatFile(adapter, file), 0);
    std::string text = saved();
    for (const char* field : {"MAC address 0 low", "MAC address 7 high", "MAC address 8 low", "Board type"})
        text = with_value(text, field, "55");
    EXPECT_EQ(UpdateAdapterBrdCfgFromDatFile(adapter, holding(text)), 0);
    EXPECT_EQ(writes(), one_good_write);
    EXPECT_EQ(changes(before, content(adapter, kRegionBoardConfig), {4092}), (Places{8, 2048 + 8 * 8}));

    for (const char* field : {"Memory type", "Subsystem device ID"})
        EXPECT_EQ(UpdateAdapterBrdCfgFromDatFile(adapter, holding(with_value(text, field, "7"))),
                  kFileForOtherAdapter);
    EXPECT_EQ(UpdateR7VAdapterBrdCfgFromDatFile(adapter, holding(with_value(text, "Magic", "1"))).status(),
              kFileCorrupted);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Regions, AnR7VBoardTakesAFileWithFewerItemsOrOtherLabels) {
    const SDMDevice& adapter = port(kR7V);
    const Image before = content(adapter, kRegionBoardConfig);
    ASSERT_EQ(SaveAdapterBrdCfgToDatFile(adapter, file), 0);
    std::string text = with_value(saved(), "Memory speed", "55");  // at 260
    for (const auto& [label, other] : {std::pair("Memory type", "Memory checksum"),
                                       {"Subsystem ids at 404", "Subsystem vendor ID"},
                                       {"Subsystem ids at 408", "Subsystem device ID"}})
        text.replace(text.find(label), std::string_view(label).size(), other);
    const std::string start = first_bytes(text, 1000);
    for (const std::string& good : {text, start}) {
        ASSERT_EQ(AppUpdateOptionRomEx2(adapter, before, kRegionBoardConfig, true), 0u);
        EXPECT_EQ(UpdateAdapterBrdCfgFromDatFile(adapter, holding(good)), 0);
        EXPECT_EQ(changes(before, content(adapter, kRegionBoardConfig), {4092}), (Places{260, 261}));
    }
    // Half a file is no way out of damage.
    Image damaged = before;
    damaged[3000] ^= 1;
    ASSERT_EQ(AppUpdateOptionRomEx2(adapter, damaged, kRegionBoardConfig, true), 0u);
    EXPECT_EQ(UpdateAdapterBrdCfgFromDatFile(adapter, holding(start)), kFileSizeIncorrect);
}

TEST_F(Regions, ACallerCanKeepTheBoardsBytesOfAnOrvellOrTamberPreloadTable) {
    const struct {
        u32 instance;
        std::size_t first, count;
    } rows[] = {
        {kOrvellCna, 128, 32}, {kOrvellFc, 5440, 32}, {kTamber, 5440, 32}, {kKallor, 0, 0}, {kR7V, 0, 0}};
    const Image current(0x2000, 0xFF);
    for (const auto& row : rows) {
        Image image(current.size()), expected = image;
        std::fill_n(&expected[row.first], row.count, 0xFF);
        PreserveOrvellFirmwarePreloadData(port(row.instance), image, current);
        EXPECT_EQ(changes(expected, image), Places{}) << row.instance;
    }
}

}  // namespace
