// Updates of the flash, and versions.
#include "base/flash_regions.h"
#include "base/host.h"

#include "tests/iscsimgr/support/multiboot.h"
#include "tests/support/iscsi_images.h"

namespace {
// Writes generated images into the flash of simulated adapters through the update calls, then
// judges the result by the flash itself, by the recorded writes and by the versions reported. Most
// tests follow one path: open the port, store an image in a file, forget the calls made so far,
// update, and compare. Injected failures show what is left behind when a write, a copy or a read
// back goes wrong. The first generation and the converged adapters take different files and have
// different rules. The last test reads versions from files alone.
constexpr u16 kIscsiOf9410 = 0x9140;  // the PCI id

// Asks for the version that is running, which differs from the one in the flash between an update
// and the next reset.
std::string running_firmware(u32 handle) {
    HbaPortalProperty portal{};
    EXPECT_EQ(SDGetHbaDevicePortalPropertyiSCSI(handle, 0, &portal), ISCSI_OK);
    return portal.FWVersion;
}

// Looks only at multiples of 0x10000, so an image that starts elsewhere is not counted. An image
// longer than the flash gives 0.
std::size_t copies_in(base::Bytes flash, base::Bytes image) {
    std::size_t count = 0;
    for (std::size_t at = 0; at + image.size() <= flash.size(); at += 0x10000)
        count += std::memcmp(&flash[at], image.data(), image.size()) == 0;
    return count;
}

// Takes the file by value, so the caller's image stays intact and calls can be nested to change
// several bytes.
std::vector<u8> with(std::vector<u8> file, std::size_t at, u8 byte) {
    file[at] = byte;
    return file;
}
}  // namespace

TEST_P(BothRoutes, FirstGenerationFirmwareGoesToBothImagesAndRunsAfterAReset) {
    for (const IscsiPort& port : kFirstGeneration) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::string old = running_firmware(handle);
        const std::vector<u8> image = support::iscsi_firmware(port.model);
        machine.forget_calls();
        ASSERT_EQ(SDUpdateiSCSIFW(handle, write("fw", image).c_str(), ISCSI_UPDATE_FIRMWARE), ISCSI_OK);

        EXPECT_EQ(copies_in(flash_of(port), image), 2);
        const auto writes = flash_writes();  // the driver makes the second copy itself
        // The image takes seven blocks of up to 16384 bytes. On the driver's route the test sees
        // one pass of writes, on the library's route two, one for each image.
        EXPECT_EQ(writes.size(), by_route(7u, 14u));
        EXPECT_EQ(writes.at(0).size, "16384");
        HbaFirmwareProperty firmware;
        ASSERT_EQ(SDGetHbaDeviceFirmwarePropertyiSCSI(handle, &firmware), ISCSI_OK);
        EXPECT_STREQ(firmware.PrimaryVersion, "v5.1.2.3");
        EXPECT_STREQ(firmware.SecondaryVersion, "v5.1.2.3");

        // The flash already holds the new version in both images, but the old one must go on
        // running until the reset.
        EXPECT_EQ(running_firmware(handle), old);
        ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
        EXPECT_EQ(running_firmware(handle), "5.1.2.3");
    }
}

TEST_P(BothRoutes, TheSecondaryImageStaysUntilThePrimaryIsWhole) {
    const u32 handle = open(k7620);
    const std::vector<u8> old = support::iscsi_firmware(ISCSI_MODEL_7620);
    std::vector<u8> fresh = old;
    // The first 128 bytes stay, so the file is still accepted as firmware for this model. Each
    // later byte changes, as it is combined with a nonzero value, so the two images cannot be
    // mistaken for each other in the flash.
    for (u8& byte : std::span(fresh).subspan(128)) byte ^= 0x55;
    const auto update = [&](const std::vector<u8>& image) {
        return SDUpdateiSCSIFW(handle, write("fw", image).c_str(), ISCSI_UPDATE_FIRMWARE);
    };
    const std::string written =
        by_route(request(INT_CC_SET_DATA, INT_SC_FLASH), std::string("TDRSetRawFlashData"));
    // A single failure is made good by a second try. That starts again at the first block, so
    // after a failure at write n the same block comes again at write 2n: 3 and 6, or 7 and 14. The
    // pairs therefore make both tries fail.
    for (const std::vector<u32>& failing :
         std::vector<std::vector<u32>>{{1}, {3}, {7}, {1, 2}, {3, 6}, {7, 14}}) {
        SCOPED_TRACE(testing::PrintToString(failing));
        // Each round starts with the old image in both places, whatever the round before has left.
        ASSERT_EQ(update(old), ISCSI_OK);
        std::vector<std::string> faults;
        for (u32 nth : failing)
            faults.push_back(fault({{"call", written}, {"status", "1"}, {"nth", std::to_string(nth)}}));
        const bool is_written = failing.size() == 1;
        EXPECT_EQ(update(fresh), is_written ? ISCSI_OK : ISCSI_FILE_ERROR);
        for (const std::string& name : faults) machine.remove(name);
        EXPECT_EQ(copies_in(flash_of(k7620), fresh), is_written ? 2 : 0);
        // When both tries fail, the primary image is damaged and the secondary must still be the
        // old one, or the adapter would have no firmware to start from.
        EXPECT_GE(copies_in(flash_of(k7620), old), is_written ? 0 : 1);
        EXPECT_EQ(update(fresh), ISCSI_OK);
        EXPECT_EQ(copies_in(flash_of(k7620), fresh), 2);
    }
}

TEST_P(BothRoutes, AnUpdateThatOnlyLacksTheSecondaryImageLeavesThePrimary) {
    for (const IscsiPort& port : kFirstGeneration) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::vector<u8> image = support::iscsi_firmware(port.model);
        // Each of the two failures concerns one way of making the second copy: the request to copy
        // within the flash, and the third write of the second image when it is written block by
        // block.
        const std::string path = write("fw", image),
                          faults[] = {fault({{"call", request(INT_CC_COPY_FW_FLASH)}, {"status", "1"}}),
                                      fault({{"call", "item:0x01"}, {"status", "1"}, {"nth", "3"}})};
        EXPECT_NE(SDUpdateiSCSIFW(handle, path.c_str(), ISCSI_UPDATE_FIRMWARE), ISCSI_OK);
        // The update is reported as failed although the primary image is already new and whole.
        EXPECT_EQ(copies_in(flash_of(port), image), 1);
        for (const std::string& name : faults) machine.remove(name);
        machine.forget_calls();
        EXPECT_EQ(SDUpdateiSCSIFW(handle, path.c_str(), ISCSI_UPDATE_FIRMWARE), ISCSI_OK);
        EXPECT_EQ(copies_in(flash_of(port), image), 2);
        // The second update finds the primary image in order and writes only what is missing, so
        // no write goes to item 0x07.
        EXPECT_EQ(std::ranges::count(flash_writes(), "item:0x07", &Machine::Call::name), 0);
    }
}

TEST_P(BothRoutes, BootCodeIsFittedToItsAdapter) {
    for (const IscsiPort& port : kFirstGeneration) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        // The 7630 takes the 7620's boot code, so the higher model number is brought down to that
        // one.
        const std::vector<u8> image = support::iscsi_boot_code(std::min(port.model, ISCSI_MODEL_7620));
        const std::string path = write("boot", image);
        ASSERT_EQ(SDUpdateiSCSIFW(handle, path.c_str(), ISCSI_UPDATE_BOOT_CODE), ISCSI_OK);
        // The code is fitted to the adapter in memory, and the user's file must stay as it was.
        EXPECT_EQ(content_of(path), image);

        const std::vector<u8> flash = flash_of(port);
        EXPECT_EQ(base::load_le16(flash, 32), 0xC04A);
        // The PCI data structure starts at 48 and has the device id at offset 6. It is checked in
        // both halves of the image, as each is an image of its own with its own id.
        EXPECT_EQ(base::load_le16(flash, 48 + 6), port.model);
        EXPECT_EQ(base::load_le16(flash, image.size() / 2 + 48 + 6), port.model);
        BootcodeInfo info;
        ASSERT_EQ(SDGetBootcodeInfo(handle, &info), ISCSI_OK);
        EXPECT_EQ(std::pair(info.MajorVersion, info.MinorVersion), (std::pair<u8, u8>(2, 7)));
        EXPECT_STREQ(info.VersionText, "2.07 of the generator");

        // The second half is also accepted alone, as boot code without a BIOS.
        const base::Bytes efi_alone = std::span(image).subspan(image.size() / 2);
        EXPECT_EQ(SDUpdateiSCSIFW(handle, write("boot", efi_alone).c_str(), ISCSI_UPDATE_BOOT_CODE),
                  ISCSI_OK);
        EXPECT_EQ(SDChecksumBootCode(handle), ISCSI_OK);
        ASSERT_EQ(SDEraseBootCode(handle), ISCSI_OK);
        // After the erasure the status must say that there is no code, and not that its checksum
        // is wrong.
        EXPECT_EQ(SDChecksumBootCode(handle), ISCSI_NO_BOOT_CODE);
    }
}

TEST_F(Iscsi, AConvergedChainMustBeWholeAndItsBiosHaveItsChecksum) {
    constexpr u32 kBootRegion = 0x180000;
    for (const IscsiPort& port : kConverged)
        EXPECT_EQ(SDChecksumBootCode(open(port)), ISCSI_OK) << port.record;
    const u32 handle = open(k9410);
    const std::vector<u8> code = support::iscsi_boot_code(ISCSI_MODEL_9410, 1024);
    // Byte 500 lies in the first image, the BIOS, so clearing it spoils the checksum. Byte 1024 is
    // the first of the second image, and without its signature the chain is no longer whole.
    for (const std::vector<u8>& chain : {code, with(code, 500, 0), with(code, 1024, 0)}) {
        // Written past the update calls, which would refuse a damaged chain, so that the check
        // itself meets one in the flash.
        ASSERT_EQ(SDSetDataPassthru(handle, PASSTHRU_RAW_FLASH, 2048, 3, kBootRegion, chain.data()),
                  ISCSI_OK);
        EXPECT_EQ(SDChecksumBootCode(handle), chain == code ? ISCSI_OK : ISCSI_BAD_BOOT_CHECKSUM);
    }
    EXPECT_EQ(SDEraseBootCode(handle), ISCSI_WRONG_MODEL);
}

TEST_F(Iscsi, BootCodeThatReadsBackOtherwiseIsAFailure) {
    const u32 handle = open(k7620);
    // The second access to this item comes up short, so what is read back cannot match what was
    // written.
    fault({{"call", "item:0x0D"}, {"nth", "2"}, {"short", "1000"}});
    const std::string path = write("boot", support::iscsi_boot_code(ISCSI_MODEL_7620));
    EXPECT_NE(SDUpdateiSCSIFW(handle, path.c_str(), ISCSI_UPDATE_BOOT_CODE), ISCSI_OK);
}

// The machine shortens a pause, and its clock runs ahead by the rest.
TEST_F(Iscsi, AHostMayHaveBootCodeReadWithoutPauses) {
    const u32 handle = open(k7620);
    // Measures with the machine's clock, which includes the pauses that were not really waited
    // for.
    const auto time_of_check = [&] {
        const u64 start = base::host::now_us();
        EXPECT_EQ(SDChecksumBootCode(handle), ISCSI_OK);
        return std::chrono::microseconds(base::host::now_us() - start);
    };
    EXPECT_GE(time_of_check(), std::chrono::milliseconds(100));
    set_features(0, ISCSI_FEATURE2_NO_FLASH_PAUSE);
    const auto start = std::chrono::steady_clock::now();
    const auto taken = time_of_check();
    // Without pauses the machine's clock has nothing to add, so the check takes no longer there
    // than in real time. The real start is taken first and therefore bounds it from above, and one
    // millisecond allows for rounding.
    EXPECT_LE(taken, std::chrono::steady_clock::now() - start + std::chrono::milliseconds(1));
}

TEST_F(Iscsi, TheBootRomGoesToItsPlace) {
    for (const IscsiPort& port : kFirstGeneration) {
        SCOPED_TRACE(port.record);
        const std::vector<u8> image = support::iscsi_boot_rom(port.model);
        ASSERT_EQ(SDUpdateiSCSIFW(open(port), write("rom", image).c_str(), ISCSI_UPDATE_BOOT_ROM), ISCSI_OK);
        EXPECT_EQ(copies_in(flash_of(port), image), 1);
        EXPECT_EQ(SDChecksumBootCode(port.instance), ISCSI_OK);
    }
}

TEST_F(Iscsi, AConvergedAdapterTakesAWholeChainAsItsBootRom) {
    set_features(0, kAllUpdates);
    const std::vector<u8> chain = support::iscsi_boot_code(kIscsiOf9410, 1024);
    std::vector<u8> padded = chain;
    // Bytes after the end of the chain are allowed in the file but must not reach the flash.
    padded.resize(5000, 'x');
    const std::vector<u8> before = flash_of(k9410);
    ASSERT_EQ(SDUpdateiSCSIFW(open(k9410), write("rom", padded).c_str(), ISCSI_UPDATE_BOOT_ROM), ISCSI_OK);
    EXPECT_EQ(copies_in(flash_of(k9410), chain), 1);
    // The last byte that changed lies before the end of the chain at its place from 0x180000 on,
    // so none of the filling was written.
    EXPECT_LT(differences(before, flash_of(k9410)).back(), 0x180000 + chain.size());
    EXPECT_EQ(SDChecksumBootCode(k9410.instance), ISCSI_OK);
}

TEST_P(BothRoutes, AFileThatDoesNotFitIsRefusedBeforeTheFirstWrite) {
    using namespace support;
    constexpr u16 kFirmware = ISCSI_UPDATE_FIRMWARE, kCode = ISCSI_UPDATE_BOOT_CODE,
                  kRom = ISCSI_UPDATE_BOOT_ROM;
    // Cutting off the last 512 bytes leaves a chain whose last image is shorter than its header
    // says.
    std::vector<u8> half_a_chain = iscsi_boot_code(0x9125);
    half_a_chain.resize(half_a_chain.size() - 512);
    std::vector<u8> unmarked = iscsi_boot_code(kIscsiOf9410);  // runs as a BIOS, but not from PCI
    // P and C add up to 0x50 + 0x43 = 0x93, and so do Q and B with 0x51 + 0x42. The checksum stays
    // right, so only the missing PCI signature can be the reason for the refusal.
    base::store_text(unmarked, base::find(unmarked, "PCIR").value(), "QBIR");  // with the same checksum
    // Each row names a port, the kind of update, a file that is wrong in one respect, and the
    // status expected. Bytes are changed at places that carry an id: 0x6036 is 0x6000 + 48 + 6,
    // the device id in the second half of the 7610's code, and 52 is 48 + 4, the vendor id of the
    // first image.
    const struct {
        const char* what;
        IscsiPort port;
        u16 option;
        std::vector<u8> file;
        u32 status;
    } kCases[] = {
        {"other model", k7610, kFirmware, iscsi_firmware(0x7620), ISCSI_INVALID_PARAMETER},
        {"7620's before 3", k7630, kFirmware, iscsi_firmware(0x7620, "2.0.0.1"), ISCSI_INVALID_PARAMETER},
        {"no cookie", k7620, kFirmware, with(iscsi_firmware(0x7620), 16, 'X'), ISCSI_INVALID_PARAMETER},
        {"too long", k7620, kFirmware, iscsi_firmware(0x7620, "5", 0x100000), ISCSI_INVALID_PARAMETER},
        {"empty", k7620, kFirmware, {}, ISCSI_INVALID_PARAMETER},
        {"other model's code", k7620, kCode, with(with(iscsi_boot_code(0x7610), 0x6036, 0), 0x6037, 0x75),
         ISCSI_WRONG_IMAGE},
        {"7610's BIOS", k7620, kCode, iscsi_boot_code(0x7610), ISCSI_WRONG_IMAGE},
        {"7620's BIOS", k7610, kCode, iscsi_boot_code(0x7620), ISCSI_WRONG_IMAGE},
        {"damaged code", k7620, kCode, with(iscsi_boot_code(0x7620), 300, 0), ISCSI_BAD_BOOT_CHECKSUM},
        {"code on converged", k9320, kCode, iscsi_boot_code(0x7620), ISCSI_INVALID_PARAMETER},
        {"other model's ROM", k7610, kRom, iscsi_boot_rom(0x7620), ISCSI_FILE_ERROR},
        {"ROM on converged", k9410, kRom, iscsi_boot_rom(0x7620),
         by_route(ISCSI_FILE_ERROR, ISCSI_WRONG_MODEL)},
        {"any file on converged", k9410, kRom, std::vector<u8>(5000, 'x'),
         by_route(ISCSI_FILE_ERROR, ISCSI_WRONG_MODEL)},
        {"unmarked ROM on converged", k9410, kRom, unmarked, by_route(ISCSI_FILE_ERROR, ISCSI_WRONG_MODEL)},
        {"another device's ROM", k9410, kRom, iscsi_boot_code(0x9125, 1024),
         by_route(ISCSI_FILE_ERROR, ISCSI_WRONG_MODEL)},
        {"another maker's ROM", k9410, kRom,
         with(with(iscsi_boot_code(kIscsiOf9410, 1024), 52, 0xC0), 53, 0x4A),
         by_route(ISCSI_FILE_ERROR, ISCSI_WRONG_MODEL)},
        {"half a chain on converged", k9320, kRom, half_a_chain,
         by_route(ISCSI_FILE_ERROR, ISCSI_WRONG_MODEL)},
    };
    // With the feature bits set, a converged port can refuse only because of the file.
    set_features(0, kAllUpdates);
    // The ports are opened beforehand and the calls forgotten after that, so the final check
    // covers the refused updates alone.
    for (const IscsiPort& port : kOneOfEachModel) open(port);
    machine.forget_calls();
    for (const auto& row : kCases)
        EXPECT_EQ(SDUpdateiSCSIFW(row.port.instance, write("image", row.file).c_str(), row.option),
                  row.status)
            << row.what;
    EXPECT_EQ(SDUpdateiSCSIFW(k7620.instance, file("absent").c_str(), kFirmware), ISCSI_FILE_ERROR);
    // Firmware for the 9320's family, offered below to the 9410 and the 9520.
    const std::vector<u8> bare = build_component(image_for(Family::R7V).chip, {kRegionNicFirmware, 50000});
    for (const std::vector<u8>& image : {multiboot_file(Family::R7V), bare, iscsi_firmware(0x7620)})
        for (const IscsiPort& port : {k9410, k9520}) {
            const u32 status = SDUpdateiSCSIFW(port.instance, write("image", image).c_str(), kFirmware);
            // The range takes in the various failures of an update but ends before
            // ISCSI_FLASH_DIFFERS, which is the result of reading back after a write.
            EXPECT_TRUE(status >= ISCSI_FLASH_UPDATE_FAILED && status < ISCSI_FLASH_DIFFERS) << status;
        }
    // The point of the whole table: a refusal must come before anything in the flash has changed.
    EXPECT_TRUE(flash_writes().empty());
}

TEST_P(BothRoutes, MultibootFileOn9320) { expect_multiboot_update(k9320, Family::R7V); }
TEST_P(BothRoutes, MultibootFileOn9410) { expect_multiboot_update(k9410, Family::Orvell); }
TEST_P(BothRoutes, MultibootFileOn9520) { expect_multiboot_update(k9520, Family::Breska); }

TEST_F(Iscsi, TheBootCodeGetsItsBoardsNameThoughThatWasNotReadWhenThePortWasOpened) {
    set_features(0, kAllUpdates);
    machine.set(k9410.card, "model", "RACK9410");
    // Keeps the name from being read when the port is opened, so the update has to ask for it
    // again.
    fault({{"call", "item:0x8E"}, {"region", "0x4000"}, {"status", "1"}});
    const std::string path = write("multiboot", multiboot_file(Family::Orvell));
    ASSERT_EQ(SDUpdateiSCSIFW(open(k9410), path.c_str(), ISCSI_UPDATE_FIRMWARE), ISCSI_OK);
    // The validation compares the card's flash with the file, and succeeds only if the board's
    // name was fitted in as expected.
    EXPECT_EQ(SDValidateCardFlashiSCSI(open(k9410), path.c_str()), ISCSI_OK);
}

TEST_F(Iscsi, ConvergedUpdatesWaitForTheirFeatureBits) {
    // The file does not exist on purpose. ISCSI_FILE_ERROR then shows that the port has passed the
    // checks of model, feature bits and firmware, without any update taking place.
    const std::string absent = file("absent");
    const auto update = [&](const IscsiPort& port) {
        return SDUpdateiSCSIFW(port.instance, absent.c_str(), 1);
    };
    machine.set("card11", "nicfirmware", "4.16.50");
    for (const IscsiPort& port : kConverged)
        EXPECT_EQ(SDUpdateiSCSIFW(open(port), absent.c_str(), 1), ISCSI_WRONG_MODEL);

    set_features(0, ISCSI_FEATURE2_UPDATE_9320 | ISCSI_FEATURE2_UPDATE_9520);
    EXPECT_EQ(update(k9410), ISCSI_WRONG_MODEL);
    EXPECT_EQ(update(k9520), ISCSI_FILE_ERROR);
    // The bit for the 9320 is set, but the firmware 4.16.50 on its card is too old for an update.
    EXPECT_EQ(update(k9320), ISCSI_WRONG_FIRMWARE);
    // Adds to the bits set before, so the 9320 stays enabled and its old firmware is now accepted
    // too.
    set_features(0, ISCSI_FEATURE2_UPDATE_OLD_FIRMWARE);
    EXPECT_EQ(update(k9320), ISCSI_FILE_ERROR);

    clear_features(0, ISCSI_FEATURE2_UPDATE_OLD_FIRMWARE);
    machine.set("card11", "nicfirmware", "4.16.51");  // another process has updated it
    // The port has not been opened again, so the version must be read afresh for each update and
    // not remembered from the opening. 4.16.51 is new enough without the extra bit.
    EXPECT_EQ(update(k9320), ISCSI_FILE_ERROR);
}

TEST_P(BothRoutes, BareFirmwareIsReadBack) {
    set_features(0, kAllUpdates);
    const u32 handle = open(k9320);
    const std::vector<u8> image =
        support::build_component(support::image_for(Family::R7V).chip, {kRegionNicFirmware, 50000});
    const auto update = [&](base::Bytes content) {
        return SDUpdateiSCSIFW(handle, write("fw", content).c_str(), 1);
    };

    machine.forget_calls();
    // The header announces 50000 bytes of firmware, so the cut must be noticed from the file
    // alone, before the first write.
    EXPECT_NE(update(std::span(image).first(30000)), ISCSI_OK);  // shorter than its header says
    EXPECT_TRUE(flash_writes().empty());

    // The shortened read concerns the driver's route only, where this read back goes through item
    // 0x8E.
    if (!by_library()) {
        fault({{"call", "item:0x8E"}, {"nth", "3"}, {"short", "1000"}});
        EXPECT_EQ(update(image), ISCSI_FLASH_DIFFERS);
    }
    // A failed comparison must not stand in the way of the next try.
    EXPECT_EQ(update(image), ISCSI_OK);
    EXPECT_EQ(copies_in(flash_of(k9320), image), 1);
}

TEST_P(BothRoutes, TheFlashTestLeavesTheFlashAsItWas) {
    const u32 handle = open(k9410);
    const std::vector<u8> before = flash_of(k9410);
    machine.forget_calls();
    EXPECT_EQ(SDTestNVRAMFlashWrite(handle, kRegionIscsiInitBlock), ISCSI_OK);
    // Writing must really have taken place, or an unchanged flash would prove nothing.
    EXPECT_FALSE(flash_writes().empty());
    EXPECT_TRUE(differences(before, flash_of(k9410)).empty());

    // Neither number leads to a test, but the two are told apart: 0xFE is an invalid region, and
    // 0xFF a request that is not supported.
    EXPECT_EQ(SDTestNVRAMFlashWrite(handle, 0xFE), ISCSI_INVALID_PARAMETER);
    EXPECT_EQ(SDTestNVRAMFlashWrite(handle, 0xFF), ISCSI_NOT_SUPPORTED);
    EXPECT_EQ(SDTestNVRAMFlashWrite(open(k7630), 0), ISCSI_WRONG_MODEL);
}

TEST_F(Iscsi, FilesTellTheirVersions) {
    open(k7610);
    const std::string first = write("first", support::iscsi_firmware(ISCSI_MODEL_7620, "03.00.01.62"));
    const std::string multiboot = write("multiboot", multiboot_file(Family::Orvell));

    IscsiImageModel model{};
    EXPECT_EQ(SDGetImageModel(0, first.c_str(), &model), ISCSI_OK);
    EXPECT_EQ(model.model, ISCSI_MODEL_7620);
    EXPECT_STREQ(model.version, "03.00.01.62");
    EXPECT_EQ(SDGetImageModel(0, multiboot.c_str(), &model), ISCSI_WRONG_IMAGE);
    EXPECT_EQ(SDGetImageModel(0, file("absent").c_str(), &model), ISCSI_BAD_FILE_NAME);

    // Room for two versions of 16 characters and the terminator.
    char text[33] = {};
    EXPECT_EQ(SDGetFileImageVerV2(ISCSI_MODEL_7610, first.c_str(), text), ISCSI_WRONG_IMAGE);
    // The 7630 also takes the 7620's firmware from version 3 on. The reverse does not hold, as the
    // 7630's own file shows below.
    EXPECT_EQ(SDGetFileImageVerV2(ISCSI_MODEL_7630, first.c_str(), text), ISCSI_OK);
    EXPECT_STREQ(text + 16, "03.00.01.6200000");
    const std::string own = write("own", support::iscsi_firmware(ISCSI_MODEL_7630, "03.00.01.63"));
    EXPECT_EQ(SDGetFileImageVerV2(ISCSI_MODEL_7620, own.c_str(), text), ISCSI_WRONG_IMAGE);
    EXPECT_EQ(SDGetFileImageVerV2(ISCSI_MODEL_7630, own.c_str(), text), ISCSI_OK);
    EXPECT_STREQ(text + 16, "03.00.01.6300000");
    EXPECT_EQ(SDGetFileImageVerV2(ISCSI_MODEL_9410, multiboot.c_str(), text), ISCSI_OK);
    SubcomponentVersions versions;
    ASSERT_EQ(SDGetFileFlashVersions(&versions, multiboot.c_str()), ISCSI_OK);
    // For a multiboot file the same buffer holds one plain version, which must agree with the one
    // that the other call reports.
    EXPECT_STREQ(text, versions.MultiBootVersion);
    EXPECT_STREQ(versions.NICFirmwareVersion, "3.12.45");

    CVFU_IMAGE_SUPPORTED_ADAPTER_ENTRY adapter{};
    u32 count = 0;
    EXPECT_EQ(SDGetFlashFileSupportedAdapterInfo(multiboot.c_str(), &adapter, 1, &count, text, 24), ISCSI_OK);
    EXPECT_EQ(count, 1);

    EXPECT_EQ(SDGetFlashUpdateMessage(3, sizeof text, text), ISCSI_OK);
    // The message has exactly 33 characters and fills the buffer, so no terminator fits and the
    // length has to be given here.
    EXPECT_EQ(std::string(text, sizeof text), "Updating Adapter iSCSI Boot Code.");
}
