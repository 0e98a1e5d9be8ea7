/*
 * Tests adapter-wide flash work through the library's public calls: region layouts, boot settings,
 * board configurations, firmware dumps and the chip reset. The fixture opens ports and adapters,
 * and the first one opened loads the library, so machine values that loading must see are set
 * before it. Where a stored state is needed, a test writes the raw region first and then asks the
 * call under test what it makes of it. The fixture's list of flash writes shows that refused calls
 * changed nothing.
 */
#include "base/checksum.h"
#include "base/flash_regions.h"
#include "flash_update.h"
#include "tests/nicmgr/flash/host.h"

namespace {

using Flash = FlashHost;

TEST_F(Flash, BothLayoutsListTheRegionsThatCanBeWritten) {
    const CNA_HANDLE handle = port("eth8");
    CVFU_FLASH_LAYOUT_TABLE* brief = nullptr;
    CNA_FLASH_LAYOUT_TABLE* full = nullptr;
    u32 size = 0;
    ASSERT_EQ(cnaSDGetOptionRomLayout(handle, &brief, &size), CNA_STATUS_OK);
    ASSERT_EQ(cnaSDGetOptionRomLayout2(handle, &full, &size), CNA_STATUS_OK);
    // `size` comes from the second call: a header of 8 bytes and 48 for each region. This also
    // shows that both layouts list the same number of regions.
    EXPECT_EQ(size, 8 + 48 * brief->NoOfRegions);
    const std::span rows(full->Region, full->NoOfRegions);
    EXPECT_EQ(std::ranges::find(rows, kRegionAdapterVpd, &CNA_FLASH_LAYOUT_TABLE_REGION::Region)->Offset,
              0x3E8C00u);
    // The library allocates both tables, and the caller must give them back with cnaFreeMem.
    cnaFreeMem(brief);
    cnaFreeMem(full);

    // 24 bytes are the table's header of 8 and its first row of 16.
    std::vector<u8> table(24), read(24);
    ASSERT_EQ(cnaSDGetOptionRomRegion(handle, kRegionLayoutTable, 24, table.data()), CNA_STATUS_OK);
    table[8 + 2] = 1;  // read only
    // The field at offset 2 is the length of the rows in bytes. With 16 a single row remains, so
    // the full layout takes 8 + 48 = 56 bytes.
    base::store_le16(table, 2, 16);
    ASSERT_EQ(cnaSDSetOptionRomRegion(handle, kRegionLayoutTable, 24, table.data()), CNA_STATUS_OK);
    ASSERT_EQ(cnaSDGetOptionRomLayout2(handle, &full, &size), CNA_STATUS_OK);
    EXPECT_EQ(std::pair(size, full->Region[0].ReadOnly), std::pair(56u, 1u));
    cnaFreeMem(full);
    // The shortened table no longer has a row for this region, so it cannot be found even though
    // its bytes are still in flash.
    EXPECT_EQ(cnaSDGetOptionRomRegion(handle, kRegionAdapterVpd, 24, read.data()), CNA_STATUS_FLASH_DATA);

    // A table without rows is refused by both layout calls, but with different statuses.
    base::store_le16(table, 2, 0);
    ASSERT_EQ(cnaSDSetOptionRomRegion(port("eth10"), kRegionLayoutTable, 24, table.data()), CNA_STATUS_OK);
    EXPECT_EQ(cnaSDGetOptionRomLayout2(port("eth10"), &full, &size), CNA_STATUS_FLASH_LAYOUT);
    EXPECT_EQ(cnaSDGetOptionRomLayout(port("eth10"), &brief, &size), CNA_STATUS_FLASH_DATA);
    EXPECT_EQ(cnaSDGetOptionRomLayout2(port("eth2"), &full, &size), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaSDGetOptionRomLayout2(9999, &full, &size), CNA_STATUS_INVALID_HANDLE);
}

TEST_F(Flash, BootSettingsAreThoseOfAnyPort) {
    machine.set("eth6", "version", "1");
    std::vector<u8> nvram(512), iscsi(2048);
    const CNA_HANDLE first = port("eth6");
    ASSERT_EQ(cnaSDGetOptionRomRegion(first, kRegionNvram0, 512, nvram.data()), CNA_STATUS_OK);
    // Both settings go into the second half of their regions, at byte 256 of 512 and byte 1968 of
    // 2048, and the first half of the iSCSI region is zero. A search that ended with the first
    // half would miss the iSCSI flags.
    nvram[256] |= 8;
    base::store_le16(iscsi, 1024 + 944, 0x0205);
    ASSERT_EQ(cnaSDSetOptionRomRegion(first, kRegionNvram0, 512, nvram.data()), CNA_STATUS_OK);
    ASSERT_EQ(cnaSDSetOptionRomRegion(first, kRegionIscsiParameters, 2048, iscsi.data()), CNA_STATUS_OK);
    for (const char* capability : {"0x4D474D54", "0"}) {  // without a management function, ports 0 and 1
        machine.set("eth6", "mgmtcap", capability);
        CNA_BOOTINFO info = {};
        ASSERT_EQ(cnaGetAdapterBootInfo(adapter(kR7v), &info), CNA_STATUS_OK);
        EXPECT_EQ(std::tuple(info.ISCSIFlags, info.ISCSIMode, info.FCBFSEnabled), std::tuple(0x0205, 2, 1));
    }
    CNA_BOOTINFO info = {};
    EXPECT_EQ(cnaGetAdapterBootInfo(adapter(kKallor), &info), CNA_STATUS_NOT_SUPPORTED);

    // Opened before the fault is added, so that the boot query meets the failing reads and not the
    // opening. The last argument, 0, makes the fault permanent.
    const CNA_HANDLE unreadable = adapter(kR7v);
    machine.fault("nic:0x89F1/10", "", EIO, 1, 0);
    EXPECT_NE(cnaGetAdapterBootInfo(unreadable, &info), CNA_STATUS_OK);
}

TEST_F(Flash, ABoardConfigurationComesFromAText) {
    machine.set("eth6", "version", "1");
    // Builds a board text in which the subsystem ids and the board type vary. file_with() uses one
    // path, so a new text replaces the previous one.
    auto text = [&](const char* ids, const char* type = "2A") {
        return file_with(base::bytes_of(
            std::string("DEVICE_ID_0 [0-FFFFFFFFh] = 9115\nSUBVEND_SUBDEV_0 [0-FFFFFFFFh] = ") + ids +
            "\nBOARD_TYPE [0-FFFFFFFFh] = " + type + "\nCHECKSUM [0-FFFFFFFFh] = 0\n"));
    };
    const CNA_HANDLE handle = adapter(kR7v);
    // The missing file tells which check comes first: a card that does not support the call is
    // refused before the file is opened. Breska may update but not replace, so its update gets as
    // far as the file.
    EXPECT_EQ(cnaUpdateBoardConfig(adapter(kOrvell), "/none"), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaReplaceBoardConfig(adapter(kBreska), "/none"), CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaUpdateBoardConfig(adapter(kBreska), "/none"), CNA_STATUS_FILE_ACCESS);
    EXPECT_EQ(cnaUpdateBoardConfig(handle, file_with({}).c_str()), CNA_STATUS_CORRUPT_IMAGE);
    // The ids are not those of this card (0141 instead of 0140), which an update refuses before it
    // writes anything.
    EXPECT_EQ(cnaUpdateBoardConfig(handle, text("0141C04A").c_str()), CNA_STATUS_WRONG_IMAGE);
    EXPECT_TRUE(writes().empty());

    CNA_NPAR_BOARD_INFO_T board;
    ASSERT_EQ(cnaUpdateBoardConfig(handle, text("0140C04A").c_str()), CNA_STATUS_OK);
    ASSERT_EQ(cnaNparGetBoardInfo("eth6", sizeof board, &board), CNA_STATUS_OK);
    EXPECT_EQ(board.board_type, 0x2Au);
    // A replacement takes the very ids that the update refused, and the new type 2B shows that it
    // was written.
    ASSERT_EQ(cnaReplaceBoardConfig(handle, text("0141C04A", "2B").c_str()), CNA_STATUS_OK);
    ASSERT_EQ(cnaNparGetBoardInfo("eth6", sizeof board, &board), CNA_STATUS_OK);
    EXPECT_EQ(board.board_type, 0x2Bu);
}

TEST_F(Flash, ADumpIsSavedAndItsStateCannotBeSet) {
    const std::string path = machine.directory + "/dump";
    u32 size = 0, capture = 1;
    machine.set("eth8", "dump", "none");
    // Without a capture flag and without a stored dump there is nothing to save. The next call
    // passes the flag as 1 and has a dump made.
    EXPECT_EQ(cnaGetFirmwareDump(adapter(kOrvell), path.c_str(), &size, nullptr, 0), 19u);
    ASSERT_EQ(cnaGetFirmwareDump(adapter(kOrvell), path.c_str(), &size, &capture, 0), CNA_STATUS_OK);
    EXPECT_EQ(size, std::filesystem::file_size(path));
    EXPECT_EQ(cnaGetFirmwareDump(adapter(kKallor), path.c_str(), &size, nullptr, 0),
              CNA_STATUS_NOT_SUPPORTED);
    EXPECT_EQ(cnaSetAdapterFwMiniDumpState(adapter(kBreska), 1), 10u);
}

TEST_F(Flash, OnlyR7vIsResetAndItsPortsMustComeBack) {
    for (const char* card : {kKallor, kR7v, kOrvell, kBreska, kR7}) {
        // Preset to a value that is neither true nor false, so a call that does not fill it in
        // fails the comparison.
        CNA_BOOLEAN supported = 7;
        EXPECT_EQ(cnaIsChipResetSupported(adapter(card), &supported), CNA_STATUS_OK);
        // This compares addresses, not text, which works because the list is made of the constants
        // themselves.
        EXPECT_EQ(supported, card == kR7v) << card;
    }
    const CNA_HANDLE handle = adapter(kR7v);
    EXPECT_EQ(cnaChipReset(adapter(kKallor)), CNA_STATUS_NOT_SUPPORTED);
    machine.set("eth6", "version", "1");
    machine.set("eth7", "version", "1");
    // Errno 19 is ENODEV. Requests 4, 5 and 6 on eth7 fail and the seventh succeeds, so the port
    // is back in time.
    machine.add("fault", "slow",
                {{"call", "nic:0x8946/3"}, {"on", "eth7"}, {"errno", "19"}, {"nth", "4"}, {"times", "3"}});
    EXPECT_EQ(cnaChipReset(handle), CNA_STATUS_OK);
    // With `times` 0 the port stays away from the fourth request on, and the reset must give up
    // with a timeout.
    machine.add("fault", "gone",
                {{"call", "nic:0x8946/3"}, {"on", "eth7"}, {"errno", "19"}, {"nth", "4"}, {"times", "0"}});
    EXPECT_EQ(cnaChipReset(handle), CNA_STATUS_TIMEOUT);
}

}  // namespace
