/*
 * Tests reading and writing of named flash regions, over the driver's requests and over direct
 * access to the ROM registers. The fixture adds helpers that plant layout entries and turn the
 * erases of either road into one list of sector numbers. A write is judged by the whole flash
 * image before and after, so a stray byte anywhere shows. The rest covers what surrounds a write:
 * refusals before the first erase, faults injected at a chosen request, the semaphore, a busy
 * chip, write protection, and the reset that starts new firmware.
 */
#include <future>

#include "tests/nicmgr/driver/network.h"
#include "tests/support/child.h"

using namespace nic;

namespace {

constexpr u32 kVpd = 0x3E8C00;  // begins and ends inside a sector, among other regions

class Regions : public Network {
  protected:
    // 253 does not divide the sizes of pages and sectors, so data that lands a whole chunk off
    // does not match: byte 65536 is 9, not 0.
    std::vector<u8> pattern(std::size_t size) const {
        std::vector<u8> data(size);
        for (std::size_t i = 0; i < size; ++i) data[i] = static_cast<u8>(i % 253);
        return data;
    }
    // Overwrites the first entry of the layout table, which follows the eight bytes of its header.
    // The region that was listed there is gone afterwards.
    void set_layout_entry(const std::string& ifname, FlashLayoutTableEntry entry) const {
        poke(ifname, FlashLayoutAddress + 8, base::bytes_of_record(entry));
    }
    // The driver's request names the sector itself, in hexadecimal, while the chip's instruction
    // has a byte address in decimal that must be divided. Both give the same text: 0x3E8C00 lies
    // in sector 0x3E, so "62".
    std::vector<std::string> erased() const {
        std::vector<std::string> sectors;
        for (const auto& call : machine.calls()) {
            if (call.name == "nic:0x89F1/12")
                sectors.push_back(std::to_string(std::stoul(call.item, nullptr, 16)));
            if (call.name == kInstructions && call.item == "0xd8")
                sectors.push_back(std::to_string(std::stoul(call.option) / kFlashSector));
        }
        return sectors;
    }
};

TEST_F(Regions, AWriteChangesNoByteBesideItOnAnyRoad) {
    // Gives r7v_b another driver version than r7v, which sends its write through the driver; r7v
    // writes with instructions and makes no 0x89F1/11 request.
    machine.set(r7v_b, "version", "1");
    std::size_t size = 1001;
    for (const std::string& ifname : {r7v, r7v_b, orvell, breska}) {
        // The sizes run from 1002 to 1005, so each remainder of a division by four occurs once and
        // the partly filled last word is covered.
        const std::vector<u8> data = pattern(++size);
        std::vector<u8> expected = flash(ifname), read(size);
        base::store_bytes(expected, kVpd, data);
        machine.forget_calls();
        ASSERT_EQ(cv_r7v_write_flash_region(ifname, kRegionAdapterVpd, data), CV_OK) << ifname;
        EXPECT_TRUE(flash(ifname) == expected) << ifname;
        EXPECT_EQ(erased(), std::vector<std::string>{"62"});
        EXPECT_EQ(machine.calls("nic:0x89F1/11").size(), ifname == r7v ? 0u : 1u);
        ASSERT_EQ(cv_r7v_read_flash_region(ifname, kRegionAdapterVpd, read), CV_OK);
        EXPECT_EQ(read, data);
    }
}

TEST_F(Regions, ARegionAcrossSectorsMovesInWholeChunks) {
    // The region begins 8 bytes before the end of sector 59. The 0x1000A bytes of data therefore
    // split into 8 in sector 59, 65536 in sector 60 and 2 in sector 61, and the neighbours in the
    // outer two must survive.
    set_layout_entry(orvell, {kRegionScratch, 0, 0, 0, 0x10010, 0x3BFFF8, 0});
    const std::vector<u8> data = pattern(0x1000A);
    std::vector<u8> expected = flash(orvell), read(data.size());
    base::store_bytes(expected, 0x3BFFF8, data);
    ASSERT_EQ(cv_r7v_write_flash_region(orvell, kRegionScratch, data), CV_OK);
    EXPECT_TRUE(flash(orvell) == expected);
    EXPECT_EQ(erased(), (std::vector<std::string>{"59", "60", "61"}));
    ASSERT_EQ(cv_r7v_read_flash_region(orvell, kRegionScratch, read), CV_OK);
    EXPECT_EQ(read, data);
    // Even the 8 and the 2 bytes at the ends have to travel as whole sectors of 65536 bytes; just
    // the requests at 0x3f1000 are exempt.
    for (const auto& call : machine.calls())
        if ((call.name == "nic:0x89F1/10" || call.name == "nic:0x89F1/11") && call.item != "0x3f1000") {
            EXPECT_EQ(call.size, "65536");
        }
}

TEST_F(Regions, WhatDoesNotFitIsRefusedBeforeAnyErase) {
    // One byte more than the 1024 of the product data region.
    const std::vector<u8> data = pattern(1025);
    std::vector<u8> read(16);
    EXPECT_EQ(cv_r7v_write_flash_region(r7, kRegionAdapterVpd, read), CV_NOT_SUPPORTED);
    EXPECT_EQ(cv_r7v_read_flash_region(r7, kRegionOldNicFirmware, read), CV_BAD_LAYOUT);
    // A region without an entry has a different status on each road.
    for (auto [ifname, unlisted] : {std::pair{r7v, CV_BAD_LAYOUT}, {orvell, CV_NOT_LISTED}}) {
        EXPECT_EQ(cv_r7v_write_flash_region(ifname, kRegionAdapterVpd, data), CV_BAD_LAYOUT);
        EXPECT_EQ(cv_r7v_write_flash_region(ifname, kRegionMac0, read), unlisted);
        EXPECT_EQ(cv_r7v_read_flash_region(ifname, kRegionMac0, read), unlisted);
        // The first entry begins too far out. In the second, 0xFFFFF000 + 0x4000 wraps around to
        // 0x3000 in 32 bits, so a check of the end alone would pass. The third is empty. The write
        // has no data, so it is the entry that is refused.
        for (auto [size, begin] : {std::pair{0x1000u, 0x1004000u}, {0xFFFFF000, 0x4000}, {0, 0}}) {
            set_layout_entry(ifname, {kRegionScratch, 0, 0, 0, size, begin, 0});
            EXPECT_EQ(cv_r7v_write_flash_region(ifname, kRegionScratch, {}), CV_BAD_LAYOUT);
        }
    }
    EXPECT_TRUE(erased().empty());
}

TEST_F(Regions, AFaultAtAnyStepOfAWriteHasItsStatusAndLeavesTheOldContentAndNoSemaphore) {
    // Each row names a kind of register access, the register or instruction, and which occurrence
    // of it fails. The numbers count accesses of this very write, so a change in how often the
    // code locks or reads moves them.
    const struct {
        std::string_view call;
        u32 item, nth;
        CV_STATUS status;
    } cases[] = {
        {kReads, kRomLock, 1, CV_FLASH_READ_FAILED},        // the protection
        {kWrites, kRomLockOwner, 2, CV_BAD_LAYOUT},         // the table's header
        {kReads, kRomReadData, 9, CV_BAD_LAYOUT},           // its entries
        {kReads, kRomReadData, 200, CV_FLASH_READ_FAILED},  // what the sector holds
        {kInstructions, kEnableWrite, 1, CV_FLASH_WRITE_FAILED},
        {kInstructions, kWriteFlashStatus, 1, CV_FLASH_WRITE_FAILED},  // it stays protected
        {kReads, kRomLock, 19, CV_FLASH_READ_FAILED},                  // its last 4 KB
        {kReads, kRomLock, 20, CV_FLASH_READ_FAILED},                  // what tells the board from others
        {kReads, kRomLock, 22, CV_FLASH_WRITE_FAILED},                 // the erase
        {kWrites, kRomWriteData, 5, CV_FLASH_WRITE_FAILED},            // a word
        {kReads, kRomUnlock, 54, CV_OK},                               // the last release
    };
    const std::vector<u8> before = flash(r7v);
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        machine.restart();
        fail(test.call, test.item, test.nth);
        const OpenInterface open(r7v);
        EXPECT_EQ(cv_r7v_write_flash_region(r7v, kRegionAdapterVpd, pattern(64)), test.status);
        EXPECT_TRUE(semaphore_is_free(r7v));
        // The content may differ only where the write reports success. After a failed word the
        // sector is already erased, so the old content has to be written back. A failed last
        // release comes after the work is done and does not turn success into an error.
        EXPECT_EQ(flash(r7v) != before, test.status == CV_OK);
        heal();
    }
    const std::vector<u8> of_orvell = flash(orvell);
    // Read, erase and write through the driver, each failing once. When the write fails, the
    // sector has been erased and must be filled again with what it held.
    for (const char* call : {"nic:0x89F1/10", "nic:0x89F1/12", "nic:0x89F1/11"}) {
        fail(call, {}, 1, 1, "status", 77);
        EXPECT_EQ(cv_r7v_write_flash_region(orvell, kRegionAdapterVpd, pattern(64)), CV_DEVICE_FAILED);
        EXPECT_TRUE(flash(orvell) == of_orvell) << call;
    }
}

TEST_F(Regions, ASemaphoreLeftTakenIsFreedAndOneInUseIsNot) {
    for (const std::string& ifname : {r7, r7v}) {
        ASSERT_TRUE(semaphore_is_free(ifname));  // and this process uses the machine
        Child reader([&](Child& self) {
            SerialFlash chip(ifname);
            // The lock is taken before ready(), so the kill below is certain to hit a process that
            // holds the semaphore.
            const SerialFlash::Lock lock(chip);
            self.ready();
            return Child::stay();
        });
        ASSERT_TRUE(reader.wait_until_ready());
        reader.kill();
        // The kill does not release the semaphore; the next reader has to take it over to get the
        // serial number.
        EXPECT_FALSE(semaphore_is_free(ifname));
        EXPECT_EQ(answer<std::string>(cv_get_serial_id, ifname),
                  machine.get(machine.get(ifname, "card"), "serial"));
    }
    // A semaphore marked as left can be taken over, while one marked as held makes the read fail.
    // r7 is on another card, so its lock is still to be had.
    machine.set("card11", "romlock", "left");
    EXPECT_EQ(cv_r7v_write_flash_region(r7v, kRegionAdapterVpd, pattern(4)), CV_OK);
    machine.set("card11", "romlock", "held");
    machine.set("card11", "pcielock", "held");
    std::vector<u8> table;
    EXPECT_EQ(cv_r7v_get_flt(r7v, table), CV_FLASH_READ_FAILED);
    EXPECT_FALSE(SerialFlash(r7v).cv_pcie_sem_lock());
    EXPECT_TRUE(SerialFlash(r7).cv_pcie_sem_lock());
}

TEST_F(Regions, AFlashThatIsStillErasingIsWaitedFor) {
    machine.set("card11", "romstatus", "0x1");
    EXPECT_EQ(answer<std::string>(cv_get_serial_id, r7v), machine.get("card11", "serial"));
}

// Each call waits while it keeps everybody from all adapters.
TEST_F(Regions, AFlashThatStaysBusyIsWaitedForOnceForAllFunctionsAndThreads) {
    machine.set("card11", "romstatus", "0xFF");
    auto time_to_fail = [](const std::string& ifname) {
        const auto start = std::chrono::steady_clock::now();
        EXPECT_EQ(answer<std::string>(cv_get_serial_id, ifname), "status 28");
        return std::chrono::steady_clock::now() - start;
    };
    // The first call sits out the full wait. The second, from another thread and another function
    // of the board, has to fail in under a tenth of that time, so the result of the wait must be
    // shared between them.
    const auto whole_wait = time_to_fail(r7v);
    EXPECT_LT(std::async(std::launch::async, time_to_fail, r7v_b).get(), whole_wait / 10);

    machine.set("card14", "romstatus", "0x1");  // another board is still waited for
    EXPECT_EQ(answer<std::string>(cv_get_adapter_model, r7), machine.get("card14", "model"));
    // The order matters: 0x0 lets the board be seen idle, and only then does 0x1 show that a short
    // wait is granted again.
    for (const char* state : {"0x0", "0x1"}) {  // and so is this one, once it has been idle
        machine.set("card11", "romstatus", state);
        ASSERT_EQ(cv_nic_chip_reset(r7v), CV_OK);
        EXPECT_EQ(answer<std::string>(cv_get_serial_id, r7v), machine.get("card11", "serial")) << state;
    }
}

TEST_F(Regions, AStatusRegisterThatCannotBeWrittenStopsTheWrite) {
    machine.set("card11", "romstatus", "0x88");
    machine.set("card11", "romwp", "1");
    EXPECT_EQ(cv_r7v_write_flash_region(r7v, kRegionAdapterVpd, pattern(4)), CV_FLASH_READ_FAILED);
    machine.set("card11", "romwp", "0");
    EXPECT_EQ(cv_r7v_write_flash_region(r7v, kRegionAdapterVpd, pattern(4)), CV_OK);
}

TEST_F(Regions, TheSimulatedFlashForgivesNothing) {
    SerialFlash chip(r7);
    // A failed read gives 1, which none of the expected values equals, so it cannot pass for
    // content.
    auto word = [&](u32 value = 0) { return chip.do_rom_direct_read(0x100000, value) ? value : 1; };
    // The call reports success although the protected flash ignores it; only reading the word back
    // tells.
    ASSERT_TRUE(chip.do_rom_fast_write(0x100000, 0));  // protected
    EXPECT_EQ(word(), kErasedWord);
    ASSERT_TRUE(chip.flash_unlock());
    // Programming can clear bits but not set them, so the second write is combined with the first:
    // 0xFF00FF00 & 0x0FF00FF0 = 0x0F000F00.
    ASSERT_TRUE(chip.do_rom_fast_write(0x100000, 0xFF00FF00) && chip.do_rom_fast_write(0x100000, 0x0FF00FF0));
    EXPECT_EQ(word(), 0x0F000F00u);
    chip.registers.tkm_crb_writelit(kRomAddressBytes, 3);
    chip.registers.tkm_crb_writelit(kRomOpcode, kEraseSector);  // without write enable
    EXPECT_EQ(word(), 0x0F000F00u);
    ASSERT_TRUE(chip.do_rom_be());
    EXPECT_EQ(word(), kErasedWord);
}

TEST_F(Regions, TheOtherFunctionsSeeANewFirmwareAndAResetStartsIt) {
    // The entry covers the start of the firmware, so its header can be replaced under another
    // region number.
    set_layout_entry(r7v, {kRegionScratch, 0, 0, 0, 0x1000, 0x200000, 0});  // its first sector is enough
    std::vector<u8> header(8);
    ASSERT_EQ(cv_r7v_read_flash_region(r7v, kRegionNicFirmware, header), CV_OK);
    // Byte 5 holds the middle number of the version: 4.20.3 becomes 4.21.3. The flash has it at
    // once, but the active version changes only with the reset.
    header[5] = 21;
    ASSERT_EQ(cv_r7v_write_flash_region(r7v, kRegionScratch, header), CV_OK);
    EXPECT_NE(base::file::read_text(machine.directory + "/machine.txt")->find("bi_fw = 4.21.03"),
              std::string::npos);
    EXPECT_EQ(answer<std::string>(cv_get_active_fw_version, r7v_b), "4.20.3");
    ASSERT_EQ(cv_nic_chip_reset(r7v), CV_OK);
    EXPECT_EQ(answer<std::string>(cv_get_active_fw_version, r7v_b), "4.21.3");
}

}  // namespace
