#include <sys/stat.h>

#include "base/maker.h"
#include "base/rom.h"
#include "base/text.h"
#include "core/model/host_info.h"
#include "core/model/virtual_ports.h"
#include "core/runtime/os.h"
#include "flash/update/methods.h"
#include "flash/update/save.h"
#include "flash/update/version_control.h"
#include "hbacli/flash.h"
#include "hbacli/regions.h"
#include "tests/flash/update/flashing.h"
#include "tests/support/child.h"
#include "tests/support/command_line.h"

using support::file_for;

namespace {

std::vector<u8> flipped(std::vector<u8> content, std::size_t at) {
    content.at(at) ^= 0x10;
    return content;
}

// With another vendor id in the PCI data of the option ROM that begins there.
std::vector<u8> of_other_maker(std::vector<u8> content, std::size_t image) {
    content.at(image + base::load_le16(content, image + 24) + 4) ^= 1;
    return content;
}

TEST_F(Flashing, BadOptionRomsAreRefusedBeforeTheFirstWrite) {
    use("card4");
    const std::vector<u8> image = file_for(chip), boot = file_for(chip, "boot"),
                          firmware = file_for(chip, "fw");
    constexpr std::size_t kFirmware = 0x80000;  // in the image
    std::vector<u8> without_firmware = image, long_image = boot;
    const std::size_t second = base::RomWalk(boot).next()->bytes.size();
    std::fill_n(&without_firmware[kFirmware], firmware.size(), 0);
    base::store_le16(long_image, base::find(boot, "PCIR").value() + 16, 0xFFFF);
    const struct {
        const char *fault, *region;
        std::vector<u8> file;
        int status;
    } rows[] = {
        {"short", "all", {image.begin(), image.end() - 1}, kFlashFileRefused},
        {"header", "all", flipped(image, 0), kImageHeaderInvalid},
        {"PCI data", "all", flipped(image, base::find(image, "PCIR").value()), kImageDataInvalid},
        {"second image", "boot", flipped(boot, second), kImageHeaderInvalid},
        {"length of an image", "boot", long_image, kImageDataInvalid},
        {"driver of another maker", "boot", of_other_maker(boot, second), kImageNotForHba},
        {"firmware of the image", "all", without_firmware, kFirmwareFileMismatch},
        {"a byte of it", "all", flipped(image, kFirmware + 1500), kFirmwareChecksumInvalid},
        {"tag", "fw", flipped(firmware, base::find(firmware, "KXP").value()), kFirmwareFileMismatch},
        {"second segment", "fw", flipped(firmware, 1500), kFirmwareChecksumInvalid},
        {"length of a segment", "fw", flipped(firmware, 12), kMultibootChecksumInvalid},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(flash(row.file, row.region), row.status) << row.fault;
        EXPECT_TRUE(writes().empty()) << row.fault;
    }
    for (u8 code : {2, 4}) {  // no driver for a host
        std::vector<u8> with_data = of_other_maker(boot, second);
        with_data.at(second + base::load_le16(boot, second + 24) + 20) = code;
        EXPECT_EQ(flash(with_data, "boot"), kSuccess) << int{code};
    }
}

TEST_F(Flashing, AnOptionRomMustBeWholeAndOfTheAdaptersMaker) {
    use("card1");
    const std::vector<u8> rom = file_for(chip);
    base::RomWalk walk(rom);
    const std::size_t second = walk.next()->bytes.size();
    const base::Bytes last = walk.next()->bytes;
    const std::vector<u8> last_image(last.begin(), last.end());
    const struct {
        const char* fault;
        std::vector<u8> file;
        int status;
    } rows[] = {
        {"cut", {rom.begin(), rom.begin() + 700}, kFileSizeIncorrect},
        {"cut between two images",
         {rom.begin(), rom.begin() + static_cast<long>(second)},
         kFileSizeIncorrect},
        {"header of the second image", flipped(rom, second), kFileSizeIncorrect},
        {"other maker", of_other_maker(last_image, 0), kImageNotForHba},
        {"second image of another maker", of_other_maker(rom, second), kImageNotForHba},
        {"no option ROM", std::vector<u8>(700, 'x'), kFirmwareChecksumInvalid},
    };
    for (const auto& row : rows) {
        EXPECT_EQ(flash(row.file), row.status) << row.fault;
        EXPECT_TRUE(writes().empty()) << row.fault;
    }
    EXPECT_EQ(flash(rom), kSuccess);
}

TEST_F(Flashing, ASavedOptionRomIsWhole) {
    use("card1");
    ASSERT_EQ(SaveFlashToFile(*adapter, file), kSuccess);
    const auto whole = base::file::read(file);
    machine.add("fault", "cut", {{"call", "SDGetOptionRom"}, {"short", "700"}, {"times", "1"}});
    EXPECT_EQ(SaveFlashToFile(*adapter, file), kSuccess);
    EXPECT_EQ(base::file::read(file), whole);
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

TEST_F(Flashing, SomeHostsAndDriversAllowNoUpdate) {
    machine.set("fc4", "driver", "7.08.vm33.1vmw");
    use("card4");
    EXPECT_EQ(flash(file_for(chip)), kDriverUnsupported);
    EXPECT_EQ(SaveFlashToFile(*adapter, file), kDriverUnsupported);
    EXPECT_TRUE(writes().empty());
}

struct TwoGigabitBoard : Flashing {
    // Both ports of card2 become 2 Gb chips.
    void use_two_ports() {
        machine.set("card2", "family", "old");
        for (const char* name : {"fc1", "fc2"}) machine.set(name, "device", "0x6420");
        use("card2");
        base::file::replace(file, file_for(chip));
    }
};

TEST_F(TwoGigabitBoard, IsNotUpdatedOnAnItaniumHost) {
    machine.set("host", "machine", "ia64");
    OSSInitialize();
    use_two_ports();
    EXPECT_EQ(flash(file_for(chip)), kFlashOptionUnsupported);
    command.bMenu = true;
    EXPECT_EQ(flash(file_for(chip)), kFlashOsUnsupported);
    EXPECT_EQ(UpdateFlashtoAdapterOtherPorts(*adapter, file), kUpdateNotNeeded);
    EXPECT_TRUE(writes().empty());
}

TEST_F(TwoGigabitBoard, HasABiosForEachPort) {
    use_two_ports();
    EXPECT_EQ(UpdateFlashtoAdapterOtherPorts(*adapter, file), kSuccess);
    EXPECT_EQ(writes().size(), 1u);
    machine.fault("SDUpdateOptionRom", "", SDM_MAILBOX_FAILED);
    EXPECT_EQ(UpdateFlashtoAdapterOtherPorts(*adapter, file), static_cast<int>(SDM_MAILBOX_FAILED));
}

TEST_F(TwoGigabitBoard, WithOneBiosChipIsOneUpdateForTheWizard) {
    machine.set("card2", "subvendor", base::format("0x%04X", OxaVendorId));
    machine.set("card2", "subdevice", "0x0A20");
    use_two_ports();
    installation.write("flashcfg.properties", base::format("0x0A20,0x%04X,M,0,0,0,0,", OxaVendorId) + file);
    EXPECT_EQ(ZUPupdateFlashWizard(0), kSuccess);
    EXPECT_EQ(writes().size(), 1u);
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

TEST(VersionControlFile, NamesImagesInFull) {
    const std::string path = "/" + std::string(300, 'x');
    const std::vector<VersionCtrEntry> list = BuildFlashCtrListFromFile("1,2,M,0,0,0,0," + path + ",1.0.0\n");
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list[0].imageFile, path);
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

TEST_F(Flashing, APipeIsReadOnceAndToItsEnd) {
    use("card8");
    base::file::replace(file, file_for(chip));
    const std::string pipe = machine.directory + "/pipe", board = "0x0150,0xC04A,VKE6762,0,0,0,0,";
    installation.write("flashcfg.properties", board + pipe + ",1.0.0\n");
    ASSERT_EQ(::mkfifo(pipe.c_str(), 0600), 0);
    const struct {
        std::string line, content;
        int status;
        std::size_t writes;
    } rows[] = {{"-b 0 -op 0 -src " + pipe, board + file + ",1.0.0\n", kSuccess, 9},
                {"-b 0 -op 0", "", kOutOfMemory, 0}};  // the image is one
    for (const auto& row : rows) {
        machine.forget_calls();
        const Child writer([&](Child&) { return !base::file::replace(pipe, base::bytes_of(row.content)); });
        Child command([&](Child&) {
            ::alarm(60);
            return run_command_line(row.line);
        });
        EXPECT_EQ(command.result(), row.status) << row.line;
        EXPECT_EQ(writes().size(), row.writes) << row.line;
    }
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
    std::vector<u8> cut = after;
    base::store_le16(cut, base::find(cut, "PCIR").value() + 16, 0xFFFF);
    EXPECT_EQ(ReadImagePciHeader(adapter, cut.data()), kImageDataInvalid);
    EXPECT_EQ(GetAdapterMgmtPort(FindDeviceInDeviceListByDeviceNumber(1)), adapter);
}

TEST_F(Flashing, NoPartOfTheFlashIsWrittenThroughAVirtualPort) {
    use("card4");
    base::file::replace(file, file_for(chip));
    SDMDevice* own = virtual_ports_of(*adapter).at(0);
    const u8 byte = 0;
    EXPECT_EQ(doOptionROMUpdate(own, file.c_str()), kVportUnsupported);
    EXPECT_EQ(FCUpdateOrvellOptionRom(own, &byte, kRegionNvram0, 1), kVportUnsupported);
    EXPECT_EQ(UpdateSpecificFlashRegionFromFile(own, kRegionNvram0, file.c_str()), kVportUnsupported);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Flashing, OneWriteIsNotForChipsWithALayoutOfTheirOwn) {
    auto description = sim::Description::parse(*base::file::read_text(machine.directory + "/machine.txt"));
    base::file::replace(file, file_for(support::chip_of_card(description, "card4")));
    use("card8");
    EXPECT_EQ(doOptionROMUpdate(adapter, file.c_str()), kFlashUpdateUnsupported);
    EXPECT_TRUE(writes().empty());
}

TEST_F(Flashing, HostProgramsGetSequencesAndFiles) {
    use("card10");
    EXPECT_TRUE(isSecuredFlashUpdateSupported(adapter));
    std::vector<u32> codes(13, 0xEE);
    InitTamberSecuredOnlineFlashUpdateSequence(codes.data(), 13, 0, 2);
    EXPECT_EQ(codes, (std::vector<u32>{0x9F, 9, 0xD3, 0xD1, 0x68, 2, 0x95, 0x96, 0x50, 0x52, 0xD8, 0xDA, 0}));
    InitTamberFlashUpdateSequence(codes.data(), 2);
    EXPECT_EQ(codes[2], 0xD3u) << "behind the caller's room";
    EXPECT_EQ(GetTamberFlashImageILTRegion(kRegionXtbFirmware, 2), 0xF1u);

    std::vector<u8> firmware = file_for(chip, "fw");
    const auto size = static_cast<u32>(firmware.size());
    EXPECT_EQ(dumpFlashBufferToFile(nullptr, firmware.data(), size, "/dev/full"), kFileSaveFailed);
    EXPECT_EQ(dumpFlashBufferToFile(nullptr, firmware.data(), size, file.c_str()), kSuccess);
    EXPECT_EQ(base::file::read(file), firmware);
    EXPECT_EQ(ReadFirmwareHeaderFile(file.c_str(), 0x40), kSuccess);
    EXPECT_EQ(scanOptionROMFile(nullptr, file.c_str()), kSuccess);
    EXPECT_EQ(scanOptionROMFile(nullptr, "/missing"), kFileOpenFailed);

    command.bSilent = false;
    testing::internal::CaptureStdout();
    DisplayAdapterFlashComponentVersions(adapter);
    EXPECT_TRUE(testing::internal::GetCapturedStdout().starts_with("BIOS Version                   : "));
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
