#include "base/rom.h"
#include "flash/update/methods.h"
#include "flash/update/version_control.h"
#include "hbacli/flash.h"
#include "tests/flash/update/flashing.h"

using support::file_for;

namespace {

std::vector<u8> flipped(std::vector<u8> content, std::size_t at) {
    content.at(at) ^= 0x10;
    return content;
}

TEST_F(Flashing, BadOptionRomsAreRefusedBeforeTheFirstWrite) {
    use("card4");
    const std::vector<u8> image = file_for(chip), boot = file_for(chip, "boot"),
                          firmware = file_for(chip, "fw");
    const struct {
        const char *fault, *region;
        std::vector<u8> file;
        int status;
    } rows[] = {
        {"short", "all", {image.begin(), image.end() - 1}, kFlashFileRefused},
        {"header", "all", flipped(image, 0), kImageHeaderInvalid},
        {"PCI data", "all", flipped(image, base::find(image, "PCIR").value()), kImageDataInvalid},
        {"second image", "boot", flipped(boot, base::rom_image(boot, 0)->bytes.size()), kImageHeaderInvalid},
        {"tag", "fw", flipped(firmware, base::find(firmware, "KXP").value()), kFirmwareFileMismatch},
        {"second segment", "fw", flipped(firmware, 1500), kFirmwareChecksumInvalid},
        {"length of a segment", "fw", flipped(firmware, 12), kMultibootChecksumInvalid},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(flash(row.file, row.region), row.status) << row.fault;
        EXPECT_TRUE(writes().empty()) << row.fault;
    }
}

TEST_F(Flashing, EachTwoGigabitChipHasItsMethod) {
    machine.only({"card1"});
    constexpr std::pair<const char*, FlashUpdateMethod> kRows[] = {{"0x6410", FlashUpdateMethod::Bios},
                                                                   {"0x7810", FlashUpdateMethod::DaskenBios},
                                                                   {"0x6310", FlashUpdateMethod::OldestBios}};
    for (auto [device, method] : kRows) {
        machine.set("fc0", "device", device);
        use("card1");
        EXPECT_EQ(doKXPCheckForOptionROM(*adapter), method) << device;
        EXPECT_EQ(flash(file_for(chip)), kSuccess) << device;
        EXPECT_EQ(writes().size(), 1u) << device;
    }
    machine.set("card1", "family", "fc2");
    machine.set("fc0", "device", "0x6440");
    use("card1");
    EXPECT_EQ(doKXPCheckForOptionROM(*adapter), FlashUpdateMethod::ExpressRegions);
    EXPECT_EQ(flash(file_for(chip)), kSuccess);
    EXPECT_FALSE(writes().empty());
}

TEST_F(Flashing, TheWizardsModesCompareVersions) {
    use("card4");  // BIOS 3.31, firmware 8.04.00
    const struct {
        const char* line;
        bool standard, rewrite, downgrade;
    } rows[] = {{"0x010d,0xc04a,M,3.31,6.30,3.29,8.4.0,f,2.14.6", false, true, false},
                {"; other\n\n0x010D,0xC04A,M,3.31,6.30,3.29,8.4.1,f,2.14.6", true, true, true},
                {"0x010D,0xC04A,M,3.31,6.30,3.29,8.4.0,f,2.14.7", true, true, false},
                {"0x0101,0xC04A,M,9.9\n0x010D,0xC04A,M,3.4,6.4,3.4,7.9.9,f,1.20.0\r\n", false, false, true}};
    const VersionCtrEntry has = BuildFlashCtrListFromHBA(*adapter);
    for (const auto& row : rows) {
        const std::vector<VersionCtrEntry> list = BuildFlashCtrListFromFile(row.line);
        const VersionCtrEntry* wanted = GetVersionFromFlashCtrFile(list, *adapter);
        ASSERT_TRUE(wanted) << row.line;
        EXPECT_EQ(GetFlashUpdatePolicy(*adapter, FlashMode::Standard, has, *wanted), row.standard)
            << row.line;
        EXPECT_EQ(GetFlashUpdatePolicy(*adapter, FlashMode::ForceRewrite, has, *wanted), row.rewrite)
            << row.line;
        EXPECT_EQ(GetFlashUpdatePolicy(*adapter, FlashMode::ForceDowngrade, has, *wanted), row.downgrade)
            << row.line;
    }
}

TEST_F(Flashing, TheUnattendedWizardAndTheMenusUpdateAllAdapters) {
    use("card8");
    base::file::replace(file, file_for(chip));
    installation.write("flashcfg.properties", "0x0150,0xC04A,VKE6762,0,0,0,0," + file + ",1.0.0\n");
    EXPECT_EQ(ZUPupdateFlashWizard(1), kSuccess);
    ASSERT_EQ(writes().size(), 9u);
    EXPECT_EQ(writes().front().option, "1") << "no reset";
    EXPECT_EQ(GetVpdUpdateRetCode(), 0);

    command.bMenu = true;
    EXPECT_EQ(updateOptionROMAllHBAs(file), kSuccess);
    EXPECT_EQ(writes().size(), 18u);
    base::file::replace(file, base::bytes_of("no image"));
    EXPECT_EQ(updateOptionROMAllHBAs(file), kFlashUpdateFailed);
}

TEST_F(Flashing, OneWriteKeepsTheAdaptersOwnData) {
    use("card2");
    const std::vector<u8> before = region(kRegionWholeFlash);
    base::file::replace(file, file_for(chip));
    EXPECT_EQ(doOptionROMUpdate(adapter, file.c_str()), kSuccess);
    EXPECT_EQ(writes().size(), 1u);
    const std::vector<u8> after = region(kRegionWholeFlash);
    EXPECT_NE(after, before);
    EXPECT_TRUE(std::equal(&before[0x40000], &before[0x80000], &after[0x40000]));

    MultibootVersions versions = {};
    EXPECT_EQ(getMBImageVersionInFirmwareFromFile(file.c_str(), &versions), kSuccess);
    EXPECT_EQ(versions.NewMultibootVersionSubMinor, 7);
    EXPECT_EQ(ReadImagePciHeader(adapter, after.data()), kSuccess);
    EXPECT_EQ(GetAdapterMgmtPort(FindDeviceInDeviceListByDeviceNumber(1)), adapter);
}

TEST_F(Flashing, TheLayoutTableIsFoundBehindTheBootCode) {
    machine.only({"card7", "card11"});
    for (auto [instance, create] : {std::pair{0u, &CreateFlashLayout}, {2u, &CreateR7VFlashLayout}}) {
        const u32 handle = port(instance).DeviceHandle;
        u8* table = nullptr;
        EXPECT_EQ(create(handle, 0, &table), 0) << instance;
        std::free(table);
        machine.fault("SDGetOptionRomOffset", "", SDM_MAILBOX_FAILED, 2);
        EXPECT_EQ(create(handle, 0, &table), 13) << instance;
        EXPECT_FALSE(table);
    }
}

}  // namespace
