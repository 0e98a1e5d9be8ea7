/*
 * Calls the chip functions by interface name on simulated adapters of several families and
 * compares their answers, refusals and flash contents. `answer` turns a call into text, either the
 * value or "status" with a number, so both kinds fit in one comparison. The tests prepare a state
 * with `machine.set` or by poking bytes into the flash, or make chosen calls fail, then ask the
 * functions and often compare the whole flash image. Changed settings are read back afterwards, in
 * some cases only after a restart or a chip reset.
 */
#include "base/checksum.h"
#include "nicmgr/chip/regions.h"
#include "tests/nicmgr/driver/network.h"

using namespace nic;

namespace {

using Front = Network;

TEST_F(Front, EachFamilyAnswersOrRefuses) {
    // What a family answers to a query it does not offer. Some refusals have their own number,
    // such as the 28 for the feature mask.
    const std::string no = "status 10";
    using Answers = std::array<std::string, 4>;
    // Takes the value type from the query's own type, so the same lambda serves strings, numbers
    // and flags. The order of the answers is r7, r7v, orvell, breska_b.
    auto ask = [&]<CV_STATUS unknown, typename Value>(const FamilyOperation<unknown, Value&>& query) {
        return Answers{answer<Value>(query, r7), answer<Value>(query, r7v), answer<Value>(query, orvell),
                       answer<Value>(query, breska_b)};
    };
    EXPECT_EQ(ask(cv_get_serial_id),
              (Answers{"CVN2514B10014", "CVN2511B10011", "CVN2512B10012", "CVN2513B10013"}));
    EXPECT_EQ(ask(cv_get_adapter_model), (Answers{"VKE7120", "VKE9320", "VKE9410", "VKE9520"}));
    EXPECT_EQ(ask(cv_get_permanent_mac),
              (Answers{"B4C04A0E0000", "B4C04A0B0000", "B4C04A0C0000", "B4C04A0D0001"}));
    EXPECT_EQ(ask(cv_get_fw_flash_version), (Answers{"4.0.596", "4.20.3", "5.8.11", "6.1.9"}));
    EXPECT_EQ(ask(cv_get_bios_version), (Answers{"2.1.5", "3.31.0", no, no}));
    EXPECT_EQ(ask(cv_get_bus_width), (Answers{no, "8", no, no}));
    EXPECT_EQ(ask(cv_get_mem_clock), (Answers{no, "400", "400", "400"}));
    EXPECT_EQ(ask(cv_get_crystal_freq), (Answers{no, "25", no, no}));
    EXPECT_EQ(ask(cv_get_brdtype), (Answers{no, "1", no, no}));
    EXPECT_EQ(ask(cv_check_wol_status), (Answers{no, "1", "1", "0"}));
    EXPECT_EQ(ask(cv_cr_test), (Answers{"0", "0", "0", "0"}));
    EXPECT_EQ(ask(cv_ilb_test), (Answers{no, no, "0", "0"}));
    EXPECT_EQ(ask(cv_npar_get_feature_mask), (Answers{"status 28", "8388608", "8388608", "8388608"}));
    EXPECT_EQ(ask(cv_npar_get_feature_exclusivity_mask), (Answers{no, "0", "16", "16"}));

    // Asks the second port of each adapter: entry 1 of the list must be that port's own address.
    // The third family has 16 entries where the others have 8.
    for (auto [ifname, count] : {std::pair{r7_b, 8u}, {r7v_b, 8}, {orvell_b, 16}}) {
        MacList macs;
        ASSERT_EQ(cv_get_camram_macaddr(ifname, macs), CV_OK);
        ASSERT_EQ(macs.size(), count);
        EXPECT_EQ(base::to_text(macs[1]), machine.get(ifname, "mac"));
    }
    u32 mhz = 0;
    ASSERT_EQ(cv_get_core_clock(r7v, mhz), CV_OK);
    EXPECT_GE(mhz, 500u);  // and more on a busy host
    EXPECT_EQ(answer<std::string>(cv_get_multi_boot_version, r7v), "021406");
    EXPECT_EQ(answer<std::string>(cv_get_multi_boot_version, r7), "status 2");
}

TEST_F(Front, OddBoards) {
    // Each setting spoils one property, and the queries below show how far the damage reaches. Two
    // lanes make the bus width fail with status 12, while the firmware version of the same board
    // is still found.
    machine.set("card11", "lanes", "2");
    machine.set("card11", "revision", "0x54");
    machine.set("card14", "subdevice", "0x0799");
    machine.set(r7v_b, "function", "8");
    machine.set(orvell, "device", "0x1234");
    EXPECT_EQ(answer<u32>(cv_get_bus_width, r7v), "status 12");
    EXPECT_EQ(answer<std::string>(cv_get_fw_flash_version, r7v), "4.20.3");
    // A function number out of the usual range gives an empty address, not an error status.
    EXPECT_EQ(answer<std::string>(cv_get_permanent_mac, r7v_b), "");
    EXPECT_EQ(answer<std::string>(cv_get_adapter_model, r7), "status 5");
    EXPECT_EQ(answer<std::string>(cv_get_serial_id, orvell), "");
    // Nothing can be done to an unknown chip, and nothing is said to be done.
    EXPECT_EQ(cv_change_pxe_status(orvell, true), CV_NOT_SUPPORTED);
    EXPECT_EQ(change_flash_region(orvell, 0x93, std::vector<u8>(4)), CV_NOT_SUPPORTED);
    EXPECT_EQ(answer<u32>(cv_hw_test, orvell), "status 10");

    // Bytes of 0xFF are what erased flash holds. The serial number then falls back to the
    // permanent address, B4C04A0E0000 written in lower case after 0x0000, and the version becomes
    // 0.0.0.
    poke(r7, kR7BoardData + 0x400, std::vector<u8>(0x500, 0xFF));
    EXPECT_EQ(answer<std::string>(cv_get_serial_id, r7), "0x0000b4c04a0e0000");
    EXPECT_EQ(answer<std::string>(cv_get_fw_flash_version, r7), "0.0.0");
    // Here there is no fallback: with this block erased the serial number is refused with status
    // 43.
    poke(breska, 0x3E8C00, std::vector<u8>(0x400, 0xFF));
    EXPECT_EQ(answer<std::string>(cv_get_serial_id, breska), "status 43");
}

TEST_F(Front, AFailedRegisterReadIsNoValue) {
    fail(kReads, {}, 1, 0, "status", 0x400000);  // as a value, four lanes
    // A query that used the value without looking at the status of the read would return a
    // plausible number here. The same failure has different statuses by family and call: 14 for
    // r7v, 9 for the serial number of r7.
    for (const NumberQuery& query : {cv_get_bus_width, cv_get_brdtype, cv_get_core_clock})
        EXPECT_EQ(answer<u32>(query, r7v), "status 14");
    EXPECT_EQ(answer<u32>(cv_cr_test, r7v), "status 14");
    MacList macs;
    EXPECT_EQ(cv_get_camram_macaddr(r7, macs), CV_DEVICE_FAILED);
    EXPECT_EQ(answer<std::string>(cv_get_serial_id, r7), "status 9");
}

TEST_F(Front, APortsSwitchLeavesTheOtherPortAndKeepsTheChecksum) {
    // The two ports get opposite values, so a write that lands on the wrong port or overwrites
    // both shows in the answers.
    for (auto [first, second] : {std::pair{r7v, r7v_b}, {orvell, orvell_b}}) {
        ASSERT_EQ(cv_change_pxe_status(first, true), CV_OK);
        ASSERT_EQ(cv_change_pxe_status(second, false), CV_OK);
        ASSERT_EQ(cv_change_wol_status(first, false), CV_OK);
        ASSERT_EQ(cv_change_wol_status(second, true),
                  second == r7v_b ? CV_FORBIDDEN : CV_OK);  // by its board
        // The answers below come after a restart, so the settings must have been stored.
        machine.restart();
        EXPECT_EQ(answer<bool>(cv_check_pxe_status, first), "1");
        EXPECT_EQ(answer<bool>(cv_check_pxe_status, second), "0");
        EXPECT_EQ(answer<bool>(cv_check_wol_status, first), "0");
    }
    // Asked outside the loop because the second ports differ: orvell_b took the change, r7v_b
    // refused it and keeps 0.
    EXPECT_EQ(answer<bool>(cv_check_wol_status, orvell_b), "1");
    EXPECT_EQ(answer<bool>(cv_check_wol_status, r7v_b), "0");
    // The 20480 bytes from 0x4000 up to 0x9000 must sum to zero as 32-bit words, so each change of
    // a setting has to adjust the checksum too.
    EXPECT_EQ(base::sum32(base::Bytes(flash(orvell)).subspan(0x4000, 20480)), 0u);
}

TEST_F(Front, WhatAKilledWriterLeftErasedIsNoSettingAndNoBasisForOne) {
    for (const std::string& ifname : {r7v, orvell}) {
        // Erases the whole checksummed region, as an interrupted write could leave it.
        poke(ifname, 0x4000, std::vector<u8>(20480, 0xFF));
        const std::vector<u8> left = flash(ifname);
        bool on = false;
        EXPECT_EQ(cv_check_wol_status(ifname, on), CV_BAD_LAYOUT);
        EXPECT_EQ(cv_change_wol_status(ifname, true), CV_BAD_LAYOUT);
        // The refused change must come before any write: the flash is the same byte for byte.
        EXPECT_TRUE(flash(ifname) == left);
    }
}

TEST_F(Front, UserSettingsThatWereNeverWrittenAreReadAndChanged) {
    // Unlike the region at 0x4000, an erased user block is not an error. Both switches read as on,
    // and the first change has to build valid settings from it.
    poke(r7v, 0x3E8000, std::vector<u8>(3072, 0xFF));
    EXPECT_EQ(answer<bool>(cv_check_pxe_status, r7v), "1");
    EXPECT_EQ(answer<bool>(cv_check_wol_status, r7v), "1");
    EXPECT_EQ(cv_change_pxe_status(r7v, false), CV_OK);
    EXPECT_EQ(cv_change_wol_status(r7v, false), CV_OK);
    EXPECT_EQ(cv_change_parity_control_field(r7v, 2), CV_OK);
    // Three changes went into one block, so each had to keep what the ones before it stored. The
    // other port still has the default.
    EXPECT_EQ(answer<bool>(cv_check_pxe_status, r7v), "0");
    EXPECT_EQ(answer<bool>(cv_check_wol_status, r7v), "0");
    EXPECT_EQ(answer<bool>(cv_check_pxe_status, r7v_b), "1");
    // The mode is stored with the top bit set: 2 becomes 0x80000002.
    EXPECT_EQ(base::load_le32(flash(r7v), 0x3E8000 + 2196), 0x80000002u);
}

TEST_F(Front, TheParityModeComesWithTheNextReset) {
    // Starting at 9 shows that the 0 expected below was really written by the call.
    u32 mode = 9, count = 9;
    EXPECT_EQ(cv_change_parity_control_field(r7v, 4), CV_BAD_ARGUMENT);
    ASSERT_EQ(cv_change_parity_control_field(r7v, 2), CV_OK);
    ASSERT_EQ(cv_check_parity_control_field(r7v, mode, count), CV_OK);
    // The change is stored but not yet in effect: the running mode stays 0 until the reset below
    // makes it 2.
    EXPECT_EQ(mode, 0u);
    ASSERT_EQ(cv_nic_chip_reset(r7v), CV_OK);
    ASSERT_EQ(cv_check_parity_control_field(r7v, mode, count), CV_OK);
    EXPECT_EQ(mode, 2u);
    EXPECT_EQ(cv_nic_chip_reset(orvell), CV_NOT_SUPPORTED);
    // Written straight to the register, past the checks of the change function, to give the query
    // a value it does not know.
    Registers(r7v).tkm_crb_writelit(kParityControl, 0x80040001);
    EXPECT_EQ(cv_check_parity_control_field(r7v, mode, count), CV_UNKNOWN_VALUE);
}

TEST_F(Front, TheFlashTestRestoresItsRegionAndTellsWhatWentWrong) {
    poke(orvell, 0x3C0000, base::bytes_of("kept"));
    const std::vector<u8> before = flash(orvell);
    u32 result = 99;
    std::string text;
    // Each row makes the given occurrence of a matching call fail. The restore failure has to be
    // last, since it may leave the region changed and the comparison at the top of the loop would
    // then fail for the next row.
    const struct {
        const char* call;
        u32 item, nth, result;
    } cases[] = {{"nic:none", 0, 1, kTestPassed},
                 {"nic:0x89F1/11", 0x3C0000, 3, kTestWriteFailed},
                 {"nic:0x89F1/10", 0x3C0000, 3, kTestReadFailed},
                 {"nic:0x89F1/12", 0x3C, 17, kTestRestoreFailed}};
    for (const auto& test : cases) {
        EXPECT_TRUE(flash(orvell) == before);
        fail(test.call, test.item, test.nth);
        // The call itself succeeds even when the flash test fails; what went wrong is told in
        // `result`.
        ASSERT_EQ(cv_eeprom_test(orvell, result, text), CV_OK);
        EXPECT_EQ(result, test.result);
        // Otherwise the failure set for this row could reach into the next one.
        heal();
    }
    // The text ends with measured times, so only its beginning can be compared.
    EXPECT_TRUE(text.starts_with("Flash test: Region: 0x84 :Average Time (Per 64k write/read Operation): "))
        << text;

    poke(r7v, 0x3C0000, base::bytes_of("kept"));
    ASSERT_EQ(cv_eeprom_test(r7v, result, text), CV_OK);
    EXPECT_EQ(result, kTestPassed);
    EXPECT_EQ(base::text_at(flash(r7v), 0x3C0000, 4), "kept");
}

TEST_F(Front, CapabilityMasksAskForTheirSize) {
    // Sets the last of 16 masks of four bytes: 68 + 15 * 4 = 128, so the byte lies at 0x4080. Read
    // as a little-endian word it gives 7.
    poke(orvell, 0x4000 + 68 + 15 * 4, base::bytes_of("\x07"));
    std::array<u32, 16> masks;
    for (auto [ifname, needed] : {std::pair{r7v, 32u}, {orvell, 64}}) {
        u32 length = 8;
        // Eight bytes are too few for either family. The refusal puts the needed size into
        // `length`, 32 for 8 masks or 64 for 16, and the second call succeeds with it.
        EXPECT_EQ(cv_npar_get_func_cap_mask_array(ifname, length, masks.data()), CV_BUFFER_TOO_SMALL);
        EXPECT_EQ(length, needed);
        EXPECT_EQ(cv_npar_get_func_cap_mask_array(ifname, length, masks.data()), CV_OK);
    }
    EXPECT_EQ(masks[15], 7u);
    u32 length = 32;
    EXPECT_EQ(cv_npar_get_func_cap_mask_array(r7, length, masks.data()), CV_OK);
    // The array still holds the masks of orvell. The call for r7 fills in zeros and leaves the 7
    // in entry 15 alone, so 15 of 16 entries are zero.
    EXPECT_EQ(std::ranges::count(masks, 0u), 15);
}

TEST_F(Front, ThreadsNeverReachEachOthersAdapter) {
    auto work = [](std::string ifname, std::string serial) {
        for (int round = 0; round < 10; ++round) {
            std::optional<OpenInterface> open;
            // In odd rounds the thread holds the interface open around the query, in even rounds
            // the query has to manage by itself. The holder is released at the end of the round.
            if (round % 2) open.emplace(ifname);
            EXPECT_EQ(answer<std::string>(cv_get_serial_id, ifname), serial);
        }
    };
    // Two of the threads use both ports of one adapter and expect the same serial number. The
    // array joins all four when the test ends.
    const std::jthread threads[] = {
        std::jthread(work, r7, "CVN2514B10014"), std::jthread(work, r7v, "CVN2511B10011"),
        std::jthread(work, r7v_b, "CVN2511B10011"), std::jthread(work, orvell, "CVN2512B10012")};
}

}  // namespace
