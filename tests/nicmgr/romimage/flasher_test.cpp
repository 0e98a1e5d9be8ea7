#include "nicmgr/romimage/flasher.h"

#include <sys/resource.h>

#include <csignal>
#include <regex>

#include "base/checksum.h"
#include "base/host.h"
#include "nicmgr/romimage/digests.h"
#include "tests/nicmgr/driver/network.h"
#include "tests/support/rom_image.h"

using namespace nic;

namespace {

class Flasher : public Network {
  protected:
    FlasherStatus update(base::Bytes content, bool unified = true) {
        base::file::replace(path, content);
        base::host::wait(std::chrono::seconds(1));  // backups are named by the second
        machine.forget_calls();
        const OpenInterface open(r7);
        testing::internal::CaptureStdout();
        const FlasherStatus status =
            cv_r7_flash_from_romimage(open.handle(), "nic", path, content, true, unified);
        said = std::regex_replace(testing::internal::GetCapturedStdout(), std::regex("\r \\d{3}% "), "");
        return status;
    }
    std::vector<u32> erased() const {
        std::vector<u32> sectors;
        for (const auto& call : machine.calls(kInstructions))
            if (call.item == "0xd8") sectors.push_back(std::stoul(call.option) / kFlashSector);
        return sectors;
    }
    std::vector<u8> content() const {
        std::vector<u8> bytes = flash(r7);
        bytes.resize(kR7FlashSize);
        return bytes;
    }
    std::vector<std::string> backups() const {
        std::vector<std::string> files;
        for (const auto& entry : std::filesystem::directory_iterator(base::host::path("/etc") + "/../tmp"))
            files.push_back(entry.path());
        return files;
    }
    bool has_said(std::string_view text) const { return said.find(text) != said.npos; }

    const std::string path = machine.directory + "/image";
    support::RomImageFile file;
    std::string said;
};

TEST_F(Flasher, AUnifiedFileUpdatesTheBoardWhichKeepsItsOwn) {
    poke(r7, 0x3E9FFC, base::bytes_of("mine"));
    poke(r7, 0x3E8854, base::bytes_of("two vNIC"));
    const std::vector<u8> before = content();
    ASSERT_EQ(update(file.bytes()), kFlashed) << said;
    EXPECT_EQ(
        std::regex_replace(said, std::regex("_\\w{3}-\\w{3}[-0-9]{17}"), "_TIME"),
        "0/8 - Init\n1/8 - Extracting Romimage\n"
        "Firmware version From Board: 4.0.596\nFirmware version From Romimage: 4.0.600\n"
        "WARNING: This operation will take the NIC offline.\n"
        "2/8 - Preserving board data\n - DONE\n - DONE\nRestoring vNIC property area...\n - DONE\n"
        "Updating VPD area...\n3/8 - Calculating MD5\n - DONE\n4/8 - Backing up current flash\n - DONE\n"
        "Backup file : \"/tmp/flashbackup_CVN2514B10014_v4.0.596_TIME\" - completed successfully.\n"
        "5/8 - Updating flash\nWARNING: This is a very sensitive operation.\n"
        "Do not interrupt until operation is complete.\n - DONE\n6/8 - Verifying Flash MD5\n"
        "Flashing completed successfully.\nReboot system or reload driver for firmware to take effect\n"
        "7/8 - Performing cleanup\n8/8 - Finished\n");
    EXPECT_EQ(erased(), (std::vector<u32>{0, 1, 5, 61, 62, 63}));
    ASSERT_EQ(backups().size(), 1u);
    EXPECT_TRUE(base::file::read(backups()[0]) == before);
    EXPECT_TRUE(base::file::is_ours(backups()[0], true));

    std::vector<u8> after = content();
    for (auto [place, size] : {std::pair{0x4008, 4},
                               {0x3E0000, 8},
                               {0x3E8418, 1024},
                               {0x3E881C, 32},
                               {0x3E8854, 8},
                               {0x3E9000, 4096}})
        EXPECT_TRUE(std::equal(&after[place], &after[place + size], &before[place])) << place;
    EXPECT_EQ(base::text_at(after, kR7Vpd + 72, 12), "B4C04A0E0000");
    EXPECT_EQ(base::text_at(after, kR7Vpd + 109, 4), "1105");
    EXPECT_EQ(base::sum8(base::Bytes(after).subspan(kR7Vpd, 117)), 0);
    EXPECT_EQ(answer<std::string>(cv_get_fw_flash_version, r7_b), "4.0.600");
    for (u32 sector = 0; sector < kSectors; ++sector) {
        std::vector<u8> hashed(&after[sector * kFlashSector], &after[sector * kFlashSector] + kFlashSector);
        if (sector == 62) std::fill_n(&hashed[0x83E0], 16, 0);
        const Digest digest = md5_of(hashed);
        for (u32 word = 0; word < 16; word += 4)
            EXPECT_EQ(base::load_le32(after, 0x3E8000 + 16 * sector + word), base::load_be32(digest, word))
                << sector;
    }

    ASSERT_EQ(update(file.bytes()), kFlashed);
    EXPECT_TRUE(has_said("5/8 - Updating flash\nFlash already up-to-date.\n7/8"));
    EXPECT_TRUE(machine.calls(kInstructions).empty());
}

TEST_F(Flasher, ARawFileOfAnotherBoardOfTheTypeBringsNoIdentityAndNoNcsiSetting) {
    machine.set("card14", "subvendor", "0x4B53");
    machine.set("card14", "subdevice", "0x0B43");
    poke(r7, 4, base::bytes_of_record(std::array<u32, 3>{0x00010002, 0xAA, 0x416020B4}));
    poke(r7, 0x3E0000, std::vector<u8>(8, 0xFF));
    std::vector<u8> raw = content();
    base::store_bytes(raw, 4, base::bytes_of_record(std::array<u32, 5>{0x00020002, 1, 2, 0xBB, 0x416020B4}));
    base::store_text(raw, 0x3E881C, "OTHER");
    base::store_text(raw, 0x3E8854, "file");
    raw[kR7Vpd] = 0xFF;
    ASSERT_EQ(update(raw, false), kFlashed) << said;
    EXPECT_TRUE(has_said("No vNIC property area in romimage\nNo VPD area in romimage\n"));
    EXPECT_EQ(erased(), (std::vector<u32>{0, 62}));
    EXPECT_EQ(answer<std::string>(cv_get_serial_id, r7), "CVN2514B10014");
    EXPECT_EQ(base::load_le32(content(), 16), 0xAAu);
    EXPECT_EQ(base::text_at(content(), 0x3E8854, 4), "file");
}

TEST_F(Flasher, AWrongFileIsRefusedBeforeTheFirstErase) {
    std::vector<u8> raw = content(), damaged = file.bytes();
    damaged[damaged.size() / 2] ^= 1;
    EXPECT_EQ(update(damaged), kFileFailed);
    EXPECT_TRUE(has_said("Can't read unified romimage into memory.\n7/8 - Performing cleanup\n8/8"));
    EXPECT_EQ(update({}), kFileFailed);
    EXPECT_EQ(update(base::Bytes(raw).first(0x4008), false), kFileFailed);
    EXPECT_EQ(update(base::Bytes(raw).first(kR7FlashSize - 1), false), kFileFailed);
    raw[0x4008] = 2;
    EXPECT_EQ(update(raw, false), kOtherBoardType);
    EXPECT_EQ(said, "0/8 - Init\n8/8 - Finished\n");
    EXPECT_EQ(cv_r7_flash_from_romimage(r7, "fc", path, {}, true, true), kNotANic);
    EXPECT_EQ(cv_r7_flash_from_romimage(r7, "nic", "/none", {}, true, true), kFileFailed);
    EXPECT_TRUE(backups().empty());
}

TEST_F(Flasher, AFaultBeforeTheBackupIsCompleteLeavesTheFlashAlone) {
    const struct {
        std::string_view call;
        u32 item, nth;
        FlasherStatus status;
    } cases[] = {
        {kReads, kPcieRevision, 1, kNotFlashable},   {kReads, kRomReadData, 3, kNotFlashable},
        {kReads, kRomLock, 3, kBoardTypeUnreadable}, {kReads, kRomReadData, 20, kBoardDataUnreadable},
        {kReads, kRomLock, 5, kBoardDataUnreadable}, {kReads, kRomLock, 6, kFileFailed},
        {kReads, kRomLock, 7, kBoardDataUnreadable}, {kReads, kRomLock, 8, kBoardDataUnreadable},
        {kReads, kRomLock, 9, kBoardDataUnreadable}, {kReads, kRomLock, 11, kNoRomLock},
    };
    const std::vector<u8> before = content();
    for (const auto& test : cases) {
        fail(test.call, test.item, test.nth);
        EXPECT_EQ(update(file.bytes()), test.status) << &test - cases;
        EXPECT_TRUE(semaphore_is_free(r7));
        heal();
    }
    machine.fault("path", "", 1);
    EXPECT_EQ(update(file.bytes()), kNoRoomForBackup);

    std::signal(SIGXFSZ, SIG_IGN);  // a disk that fills up
    rlimit usual, small;
    getrlimit(RLIMIT_FSIZE, &usual);
    small = {3 * kFlashSector, usual.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(update(file.bytes()), kFileFailed);
    setrlimit(RLIMIT_FSIZE, &usual);
    EXPECT_TRUE(has_said("Failed to write to file /tmp/flashbackup_"));
    EXPECT_TRUE(backups().empty());
    EXPECT_TRUE(content() == before);
}

TEST_F(Flasher, OnlyASemaphoreOfItsOwnIsTakenOver) {
    machine.set("card14", "romlock", "left");
    machine.set("card14", "romowner", "0x1234");
    EXPECT_EQ(update({}), kNotFlashable);
    machine.set("card14", "romowner", "0x434F5256");
    EXPECT_EQ(update({}), kFileFailed);
    machine.set("card14", "revision", "0x31");
    EXPECT_EQ(update({}), kNotFlashable);
    EXPECT_EQ(said, "Unknown Chip Type\n");
}

TEST_F(Flasher, AFailedWriteIsReportedAndTheBackupStays) {
    fail(kWrites, kRomWriteData, 2);
    EXPECT_EQ(update(file.bytes()), kSectorWriteFailed);
    EXPECT_NE(base::load_le32(content(), erased().front() * kFlashSector), kErasedWord);
    EXPECT_TRUE(has_said("Failed to write " + path + " to flash.\n7/8"));
    EXPECT_TRUE(semaphore_is_free(r7));
    EXPECT_EQ(backups().size(), 1u);
}

TEST_F(Flasher, AFlashThatStaysProtectedIsNoSuccessThoughItIsIntact) {
    fail(kInstructions, kWriteFlashStatus);
    EXPECT_EQ(update(file.bytes()), kVerificationFailed);
    EXPECT_TRUE(has_said("flash unlock failed") && has_said("Failed to Recover!!!\n"));
}

TEST_F(Flasher, ASectorIsHeldAgainstItsDigest) {
    SerialFlash chip(r7);
    std::vector<u8> image = content();
    EXPECT_TRUE(is_sector_intact(chip, 62));
    poke(r7, 0x50000, base::bytes_of("x"));
    EXPECT_FALSE(is_sector_intact(chip, 5));

    base::store_le64(image, 0x3E8410, ~u64{0});
    write_all_md5_to_mem(image);
    base::store_le32(image, 0x3E8410, 77);  // a build number that came after the digests
    poke(r7, 0, image);
    EXPECT_TRUE(is_sector_intact(chip, 62));
    poke(r7, 0x3E840C, base::bytes_of("x"));
    EXPECT_FALSE(is_sector_intact(chip, 62));
}

}  // namespace
