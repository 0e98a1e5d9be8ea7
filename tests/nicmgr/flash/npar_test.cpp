/*
 * Tests the partition settings of an adapter, both those the driver runs and those kept in flash
 * for the next start. The flash area is eight records, one block per function. A typical test
 * reads the area, changes something through the library, reads it again and compares, so that
 * blocks which were not meant are checked too. Damaged areas are written raw as a region, and the
 * list of flash writes shows whether a refused change left the flash alone.
 */
#include "base/checksum.h"
#include "base/flash_regions.h"
#include "tests/nicmgr/flash/host.h"

namespace {

class Npar : public FlashHost {
  protected:
    using Blocks = std::array<CNA_NPAR_ROM_SETTINGS_T, 8>;
    // Reads the eight records at once and expects a 16-bit sum of 0 from each, so a test that
    // calls it after a change also checks the new sums. An area with erased records must be read
    // directly instead.
    Blocks blocks(const char* ifname, u32 region = kRegionActivePartitions) {
        Blocks read;
        EXPECT_EQ(cnaSDGetOptionRomRegion(port(ifname), region, sizeof read, reinterpret_cast<u8*>(&read)),
                  CNA_STATUS_OK);
        for (const auto& block : read) EXPECT_EQ(base::sum16(base::bytes_of_record(block)), 0);
        return read;
    }
};

TEST_F(Npar, AnAdapterIsFoundByItsManagementFunctionWithoutALoad) {
    char list[256][64], text[80];
    u32 count = 0, masks[16], size = 0;
    ASSERT_EQ(cnaNparGetMgmtFunc(list[0], nullptr, &count), CNA_STATUS_OK);
    ASSERT_EQ(count, 3u);
    EXPECT_STREQ(list[1], "eth8");
    ASSERT_EQ(cnaNparGetPCIBusID("eth9", text), CNA_STATUS_OK);
    EXPECT_STREQ(text, "0000:1c:00.1");
    ASSERT_EQ(cnaNparGetSerialID("eth9", text), CNA_STATUS_OK);

    CNA_NPAR_PCI_CFG_T functions = {};
    machine.fault("nic:0x89F1/1", "eth6", 1, 1, 0);  // an adapter before it does not answer
    ASSERT_EQ(cnaNparGetPCIFunctionConfigBySerialID(text, &functions), CNA_STATUS_OK);
    // The fourth byte of these addresses is the card's number, as 0D is for card13. 12 shows that
    // the serial number led to card12, the card of eth9.
    EXPECT_EQ(functions.func_cfg[1].def_mac_addr[3], 12);
    ASSERT_EQ(cnaGetNPARCount(&functions, &count), CNA_STATUS_OK);
    EXPECT_EQ(count, 2u);
    EXPECT_EQ(cnaNparGetPCIFunctionConfigBySerialID("OTHER", &functions), CNA_STATUS_NOT_FOUND);

    u8 macs[16][6];
    ASSERT_EQ(cnaNparGetCamRamMacAddr("eth8", macs), CNA_STATUS_OK);
    // The address read from the running card must match the configured one for the same function,
    // 7.
    EXPECT_EQ(std::memcmp(macs[7], functions.func_cfg[7].def_mac_addr, 6), 0);
    // The first call has size 0 and learns the needed size. The second then has enough size but no
    // buffer, which is a bad parameter and no longer a short buffer.
    EXPECT_EQ(cnaNparGetPCIFunctionCapabilityMasks("eth8", nullptr, &size), CNA_STATUS_BUFFER_TOO_SMALL);
    EXPECT_EQ(cnaNparGetPCIFunctionCapabilityMasks("eth8", nullptr, &size), CNA_STATUS_BAD_PARAMETER);
    EXPECT_EQ(cnaNparGetPCIFunctionCapabilityMasks("eth8", masks, &size), CNA_STATUS_OK);
}

TEST_F(Npar, RefusalsHaveTheirOwnStatuses) {
    CNA_NPAR_CFG_T data = {};
    u32 count = 0, size = 0;
    EXPECT_EQ(cnaNparGetNparConfig(nullptr, &data), CNA_STATUS_BAD_PARAMETER);
    EXPECT_EQ(cnaNparGetNparConfig("eth6", nullptr), CNA_STATUS_BAD_PARAMETER);
    EXPECT_EQ(cnaNparGetNparConfig("eth4", &data), CNA_STATUS_NOT_SUPPORTED);
    // eth7 exists but is the second port of its card, which has another status than eth99, an
    // interface that does not exist.
    EXPECT_EQ(cnaNparGetNparConfig("eth7", &data), CNA_STATUS_OUT_OF_RANGE);
    EXPECT_EQ(cnaNparGetNparConfig("eth99", &data), CNA_STATUS_SYSTEM_CALL);
    EXPECT_EQ(cnaNparGetFeatureExclusivityMask("eth4", &size), CNA_STATUS_OS_NOT_SUPPORTED);
    EXPECT_EQ(cnaNparGetNparConfig_V2("eth6", &count, &size, nullptr), CNA_STATUS_BUFFER_TOO_SMALL);
    EXPECT_EQ(size, 552u);

    // Loads the library while the semaphore still works; the fault below makes later semop calls
    // fail for good.
    port("eth8");
    machine.fault("semop", "", EINVAL, 1, 0);
    // Clears the log, so that the check below sees nothing but what the three refused calls did.
    machine.forget_calls();
    EXPECT_EQ(cnaNparSetNparConfig("eth8", &data), CNA_STATUS_MUTEX);
    EXPECT_EQ(cnaSaveNparSettings("eth8", &data), CNA_STATUS_MUTEX);
    EXPECT_EQ(cnaNparEnableOrChangePersonality("eth8", CNA_NPAR_ENABLE, 0, 0), CNA_STATUS_MUTEX);
    EXPECT_TRUE(machine.calls("nic:0x89F3/2").empty() && writes().empty());
    // Reading succeeds while the semaphore still fails: it is changes that need the lock.
    EXPECT_EQ(cnaNparGetNparConfig("eth8", &data), CNA_STATUS_OK);
}

TEST_F(Npar, BandwidthsRunAtOnceAndAreSavedForTheNextStart) {
    CNA_NPAR_CFG_T data = {};
    // The map has four bits for each function, so 0x10 names function 1 and 0x1010 would name
    // functions 1 and 3.
    data.npar_map = 0x10;
    data.np_cfg[1].min_bw = 10;
    // More than 100 percent is refused before anything is written; the corrected 40 is then
    // accepted.
    data.np_cfg[1].max_bw = 150;
    EXPECT_EQ(cnaSaveNparSettings("eth8", &data), CNA_STATUS_BAD_PARAMETER);
    EXPECT_TRUE(writes().empty());
    data.np_cfg[1].max_bw = 40;
    ASSERT_EQ(cnaNparSetNparConfig("eth8", &data), CNA_STATUS_OK);
    ASSERT_EQ(cnaSaveNparSettings("eth8", &data), CNA_STATUS_OK);
    // Cleared so that the 40 below can come from the driver alone, not from what the test put in.
    data.np_cfg[1] = {};
    ASSERT_EQ(cnaNparGetNparConfig("eth8", &data), CNA_STATUS_OK);
    EXPECT_EQ(data.np_cfg[1].max_bw, 40u);
    // Read through the other port, since the area belongs to the card. Function 0 was not in the
    // map and keeps its 100.
    const Blocks saved = blocks("eth9");
    EXPECT_EQ(std::tuple(saved[0].max_bw, saved[1].min_bw, saved[1].max_bw), std::tuple(100, 10, 40));
}

// It has no rows for functions that wait for the next start.
TEST_F(Npar, WhatTheDriverTellsIsSavedWholeAndChangesJustWhatWasChanged) {
    const Blocks before = blocks("eth8");
    CNA_NPAR_CFG_T data = {};
    for (auto& row : data.np_cfg) row.max_bw = 50;  // the caller's memory need not be clear
    // The map starts as garbage too. If the read did not replace it, the rows of 50 would be saved
    // for functions the driver said nothing about.
    data.npar_map = 0xFFFFFFFF;
    ASSERT_EQ(cnaNparGetNparConfig("eth8", &data), CNA_STATUS_OK);
    // 0 is a value to be saved like others, not a sign that the row is unset.
    data.np_cfg[0].max_bw = 0;
    data.np_cfg[1].max_bw = 40;
    for (const char* ifname : {"eth8", "eth9"}) ASSERT_EQ(cnaSaveNparSettings(ifname, &data), CNA_STATUS_OK);
    const Blocks after = blocks("eth8");
    EXPECT_EQ(std::tuple(after[0].max_bw, after[1].max_bw), std::tuple(0, 40));
    // Functions 2 to 7 have no row from the driver, so their saved values must survive both saves.
    for (u32 i = 2; i < after.size(); ++i) EXPECT_EQ(after[i].max_bw, before[i].max_bw) << i;
}

TEST_F(Npar, AFunctionWithoutABlockGetsNone) {
    constexpr u32 kLast = 2;
    Blocks area = blocks("eth8");
    // Erases blocks 3 to 7, so function 2 is the last one that has a block.
    std::memset(&area[kLast + 1], 0xFF, sizeof area - (kLast + 1) * sizeof area[0]);
    const auto bytes = reinterpret_cast<u8*>(&area);
    ASSERT_EQ(cnaSDSetOptionRomRegion(port("eth8"), kRegionActivePartitions, sizeof area, bytes),
              CNA_STATUS_OK);
    CNA_NPAR_CFG_T data = {};
    data.np_cfg[1].max_bw = data.np_cfg[3].max_bw = 40;
    // 0x1010 names functions 1 and 3. As 3 has no block, the save is refused; with 0x10 the same
    // data for function 1 goes through.
    for (const auto& [map, status] : {std::pair(0x1010, CNA_STATUS_FLASH_DATA), {0x10, CNA_STATUS_OK}}) {
        data.npar_map = map;
        EXPECT_EQ(cnaSaveNparSettings("eth8", &data), status);
    }
    for (const auto& [function, status] : {std::pair(3u, CNA_STATUS_FLASH_DATA), {2u, CNA_STATUS_OK}})
        EXPECT_EQ(cnaNparEnableOrChangePersonality("eth8", CNA_NPAR_PERSONALITY_ISCSI, function, 0), status);

    Blocks after;
    // Read directly because blocks() would expect a right sum from the erased records as well.
    ASSERT_EQ(cnaSDGetOptionRomRegion(port("eth8"), kRegionActivePartitions, sizeof after,
                                      reinterpret_cast<u8*>(&after)),
              CNA_STATUS_OK);
    EXPECT_EQ(std::tuple(after[1].max_bw, after[2].cap_mask), std::tuple(40, 0x80000020));
    // Neither the refused nor the accepted changes may make up a block where there was none.
    EXPECT_EQ(std::memcmp(&after[kLast + 1], &area[kLast + 1], sizeof area - (kLast + 1) * sizeof area[0]),
              0);
}

// Older programs switch virtual functions without a new sum.
TEST_F(Npar, SettingsWithAWrongSumAreChangedAndGetARightOne) {
    CNA_NPAR_CFG_T data = {};
    data.npar_map = 0x10;
    data.np_cfg[1].max_bw = 40;
    u32 on = 1, count = 2;
    // The three ways to change saved settings. The order matters, because the loop takes the first
    // two for eth6, which does not support virtual functions.
    const std::function<CNA_STATUS(const char*)> changes[] = {
        [&](auto ifname) { return cnaSaveNparSettings(ifname, &data); },
        [&](auto ifname) { return cnaNparEnableOrChangePersonality(ifname, CNA_NPAR_ENABLE, 0, 0); },
        [&](auto ifname) { return cnaSetSRIOVStatus(port(ifname), &on, &count, &count, nullptr); }};
    for (const auto& [ifname, supported] : {std::pair("eth6", 2), {"eth8", 3}, {"eth10", 3}})
        for (const auto& change : std::span(changes).first(supported)) {
            SCOPED_TRACE(ifname + std::to_string(&change - changes));
            Blocks area = blocks(ifname);
            // This byte is the number of virtual functions. Flipping bits in it without touching
            // `chksum` is sure to spoil the sum of the record.
            area[0].unused[32] ^= 5;
            area[1].unused[32] ^= 3;
            area[5] = {};  // blank, like one of FF
            ASSERT_EQ(cnaSDSetOptionRomRegion(port(ifname), kRegionActivePartitions, sizeof area,
                                              reinterpret_cast<u8*>(&area)),
                      CNA_STATUS_OK);
            EXPECT_EQ(change(ifname), CNA_STATUS_OK);
            // blocks() also expects right sums from the two spoilt records now. The blank record
            // has the sum 0 already and must stay blank, without a signature.
            EXPECT_EQ(blocks(ifname)[5].signature, 0u);
        }
}

TEST_F(Npar, ABoardWithOnePortHasVirtualFunctionsThereAlone) {
    Blocks area = blocks("eth8");
    // With the records from 1 on erased, the board has a first port and no second one.
    std::memset(&area[1], 0xFF, sizeof area - sizeof area[0]);
    ASSERT_EQ(cnaSDSetOptionRomRegion(port("eth8"), kRegionActivePartitions, sizeof area,
                                      reinterpret_cast<u8*>(&area)),
              CNA_STATUS_OK);
    u32 on = 1, first = 2, second = 0;
    EXPECT_EQ(cnaSetSRIOVStatus(port("eth8"), &on, &first, &second, nullptr), CNA_STATUS_OK);
    // Passes `first` for both ports, so it asks for 2 virtual functions on the missing second
    // port. The refusal must leave the 2 and 0 set before.
    EXPECT_NE(cnaSetSRIOVStatus(port("eth8"), &on, &first, &first, nullptr), CNA_STATUS_OK);
    EXPECT_EQ(cnaGetSRIOVStatus_v2(port("eth8"), &on, &first, &second, nullptr), CNA_STATUS_OK);
    EXPECT_EQ(std::tuple(on, first, second), std::tuple(1u, 2u, 0u));
}

TEST_F(Npar, VirtualFunctionsAreSwitchedOffInBothRecordsOrInNone) {
    using Record = CNA_NPAR_ROM_SETTINGS_T;
    // Index of the byte in `unused` that holds a record's number of virtual functions.
    constexpr u32 kCount = 32;
    // Each row damages one of the two port records and names the outcome of switching off. A wrong
    // sum is repaired, and an erased or zero second record counts as absent. A record with a wrong
    // signature stops the change, unless its number of virtual functions is 0 and there is nothing
    // to switch off.
    const struct {
        const char* state;
        u32 record;
        void (*damage)(Record&);
        CNA_STATUS status;
    } rows[] = {
        {"sound", 0, [](Record&) {}, CNA_STATUS_OK},
        {"wrong sum", 0, [](Record& record) { ++record.chksum; }, CNA_STATUS_OK},
        {"wrong sum", 1, [](Record& record) { ++record.chksum; }, CNA_STATUS_OK},
        {"erased", 1, [](Record& record) { std::memset(&record, 0xFF, sizeof record); }, CNA_STATUS_OK},
        {"erased, with a sum", 1,
         [](Record& record) {
             std::memset(&record, 0xFF, sizeof record);
             // Makes the sum of an erased record right: its other 127 words of FFFF add up to -127
             // modulo 65536, and 0x7F is 127. The record must be known as erased by its content,
             // not by its sum.
             record.chksum = 0x7F;
         },
         CNA_STATUS_OK},
        {"zero", 1, [](Record& record) { record = {}; }, CNA_STATUS_OK},
        {"unsigned", 0, [](Record& record) { record.signature = 0; }, CNA_STATUS_FLASH_DATA},
        {"unsigned", 1, [](Record& record) { record.signature ^= 4; }, CNA_STATUS_FLASH_DATA},
        {"unsigned, without any", 1, [](Record& record) { record.signature = record.unused[kCount] = 0; },
         CNA_STATUS_OK},
    };
    for (const char* ifname : {"eth8", "eth10"}) {
        u32 on = 1, off = 0, first = 2, second = 3;
        ASSERT_EQ(cnaSetSRIOVStatus(port(ifname), &on, &first, &second, nullptr), CNA_STATUS_OK);
        const Blocks sound = blocks(ifname);
        for (const auto& row : rows) {
            SCOPED_TRACE(std::string(ifname) + ", record " + std::to_string(row.record) + " " + row.state);
            // Starts again from the sound copy, so the damage of earlier rows does not pile up.
            Blocks area = sound;
            row.damage(area[row.record]);
            ASSERT_EQ(cnaSDSetOptionRomRegion(port(ifname), kRegionActivePartitions, sizeof area,
                                              reinterpret_cast<u8*>(&area)),
                      CNA_STATUS_OK);
            // Drops the writes made by the test itself, which would otherwise count against the
            // refusal.
            machine.forget_calls();
            EXPECT_EQ(cnaSetSRIOVStatus(port(ifname), &off, &first, &second, nullptr), row.status);
            // Neither record may be written when the change is refused, so virtual functions then
            // still read as on below; after a success they read as off.
            EXPECT_EQ(writes().empty(), row.status != CNA_STATUS_OK);
            EXPECT_EQ(cnaGetSRIOVStatus_v2(port(ifname), &on, &first, &second, nullptr), CNA_STATUS_OK);
            EXPECT_EQ(on, row.status != CNA_STATUS_OK);
        }
    }
}

TEST_F(Npar, APersonalityGoesToTheBlockOfItsFunction) {
    machine.set("eth6", "version", "1");
    const struct {
        const char* ifname;
        // `function` is what the caller passes and `block` where the change must land. They can
        // differ: on eth8, enabling with function 0 changes block 6, and on eth6 function 5 leads
        // to block 3. `settings` 1 picks the default partitions instead of the active ones.
        u32 change, function, settings, block, cap_mask;
    } cases[] = {
        {"eth6", CNA_NPAR_ENABLE, 5, 0, 3, 0x80000002},
        {"eth8", CNA_NPAR_ENABLE, 0, 0, 6, 0x80000002},
        {"eth8", CNA_NPAR_DISABLE, 0, 0, 6, 0x80000000},
        {"eth10", CNA_NPAR_ENABLE, 5, 0, 5, 0x80000002},
        {"eth8", CNA_NPAR_PERSONALITY_ISCSI, 3, 0, 3, 0x80000020},
        {"eth6", CNA_NPAR_PERSONALITY_ISCSI, 4, 1, 4, 0x80000004},
        {"eth6", CNA_NPAR_PERSONALITY_FCOE, 1, 0, 1, 0x80000002},  // stays a NIC
        {"eth10", CNA_NPAR_PERSONALITY_FCOE, 1, 0, 1, 0x80000008},
    };
    for (const auto& test : cases) {
        const u32 region = test.settings ? kRegionDefaultPartitions : kRegionActivePartitions;
        // Read anew for each case, because earlier cases have already changed the same card.
        const Blocks before = blocks(test.ifname, region);
        ASSERT_EQ(cnaNparEnableOrChangePersonality(test.ifname, test.change, test.function, test.settings),
                  CNA_STATUS_OK);
        const Blocks after = blocks(test.ifname, region);
        // Checks the seven other blocks too: a change in the wrong place fails even if the right
        // block was also written.
        for (u32 i = 0; i < 8; ++i)
            EXPECT_EQ(after[i].cap_mask, i == test.block ? test.cap_mask : before[i].cap_mask)
                << &test - cases;
    }
    machine.forget_calls();
    // Functions run from 0 to 7 and settings are 0 or 1, so 8 and 2 are the first values out of
    // range.
    EXPECT_EQ(cnaNparEnableOrChangePersonality("eth8", CNA_NPAR_ENABLE, 8, 0), CNA_STATUS_BAD_PARAMETER);
    EXPECT_EQ(cnaNparEnableOrChangePersonality("eth8", CNA_NPAR_ENABLE, 0, 2), CNA_STATUS_BAD_PARAMETER);
    // The block cannot be changed without being read first, so a failed read must end the call
    // before it writes.
    machine.add("fault", "unreadable", {{"call", "nic:0x89F1/10"}, {"region", "0x3D0000"}, {"errno", "5"}});
    EXPECT_EQ(cnaNparEnableOrChangePersonality("eth8", CNA_NPAR_ENABLE, 0, 0), CNA_STATUS_FLASH_DATA);
    EXPECT_TRUE(writes().empty());
}

}  // namespace
