// CHAP tables.
#include "tests/iscsimgr/support/targets.h"

namespace {
using Names = std::vector<std::string>;

// Reads a table into `room` entries. The call overwrites `room` with the number it filled in, and
// that many names are returned, also when another status than ISCSI_OK is expected. at() throws if
// the call claims more entries than it had room for.
Names names(decltype(SDGetCHAPTable)* read, u32 handle, u32 room, u32 status = ISCSI_OK) {
    std::vector<ChapTableEntry> entries(room);
    EXPECT_EQ(read(handle, entries.data(), &room), status);
    Names found;
    for (u32 i = 0; i < room; ++i) found.push_back(entries.at(i).name);
    return found;
}
}  // namespace

TEST_F(Iscsi, EachPortHasItsOwnChapTable) {
    for (const IscsiPort& port : kTwoPortCards) {
        SCOPED_TRACE(port.record);
        const u32 first = open(port), second = open(port.instance + 1);
        const ChapTableEntry table[] = {chap("a", "1"), chap("", ""), chap("c", "3")};
        u32 count = 3;
        // Lies far behind the three entries written next. The whole-table write has to clear it,
        // or "replaced" would turn up in the list of the first port.
        ASSERT_EQ(store(first, chap("replaced", "0"), 127), ISCSI_OK);
        ASSERT_EQ(store(second, chap("five", "5"), 5), ISCSI_OK);
        ASSERT_EQ(store(second, chap("seven", "7"), 7), ISCSI_OK);
        ASSERT_EQ(SDSetCHAPTable(first, table, &count), ISCSI_OK);

        EXPECT_EQ(names(SDGetCHAPTable, first, 128), (Names{"a", "c"}));
        // Room for one entry is enough for ISCSI_OK here, although slots 5 and 7 are both in use.
        // SDGetCHAPTable packs the used entries together, so slot 5 comes first.
        EXPECT_EQ(names(SDGetCHAPTable, second, 1), Names{"five"});
        // The Mod form keeps each entry at its index and ends behind the last one: slots 5 and 7
        // give eight names. On the first port it still reaches slot 127, which was written and
        // then emptied.
        EXPECT_EQ(names(SDGetCHAPTableMod, second, 128), (Names{"", "", "", "", "", "five", "", "seven"}));
        EXPECT_EQ(names(SDGetCHAPTableMod, first, 128).size(), 128);

        // The highest index that is accepted, 511 on converged ports and 127 on the others. One
        // more must be refused.
        const u32 last = port.converged() ? 511 : 127;
        ChapTableEntry entry;
        ASSERT_EQ(store(first, chap("last", kSecret), last), ISCSI_OK);
        ASSERT_EQ(SDGetCHAPTableEntry(first, &entry, last), ISCSI_OK);
        EXPECT_EQ(base::field_text(entry.secret), kSecret);
        EXPECT_EQ(store(first, entry, last + 1), ISCSI_INVALID_PARAMETER);
        ASSERT_EQ(SDGetCHAPEntryNum(second, &count), ISCSI_OK);
        EXPECT_EQ(count, 2);
    }
}

TEST_F(Iscsi, FeatureBitsChooseHowChapEntriesAreRead) {
    const u32 handle = open(k9410.instance + 1);
    ASSERT_EQ(store(handle, chap("far", "1"), 200), ISCSI_OK);
    machine.forget_calls();
    // Slot 200 is in use, yet without the feature bits the reading ends after two calls of item
    // 0x8E and finds nothing. With both bits it goes through item 0x06 and reaches the slot.
    EXPECT_EQ(names(SDGetCHAPTableMod, handle, 512), Names());
    EXPECT_EQ(machine.calls("item:0x8E").size(), 2);
    set_features(0, ISCSI_FEATURE2_FULL_CHAP_READ | ISCSI_FEATURE2_CHAP_BY_ITEM);
    EXPECT_EQ(names(SDGetCHAPTableMod, handle, 512).at(200), "far");
    EXPECT_EQ(machine.calls("item:0x06").size(), 16);
}

TEST_F(Iscsi, ChapTablesAreCheckedBeforeTheyAreWritten) {
    const u32 handle = open(k9320);
    std::vector<ChapTableEntry> table(129, chap("", "nameless"));
    u32 count = 2, used = 0;
    // Both calls accept two entries that have a secret but no name, and leave a different number
    // in use. The Mod form runs second, so it must also bring the 1 left by the first down to 0.
    for (auto [write, in_use] : {std::pair(&SDSetCHAPTable, 1u), std::pair(&SDSetCHAPTableMod, 0u)}) {
        ASSERT_EQ(write(handle, table.data(), &count), ISCSI_OK);
        ASSERT_EQ(SDGetCHAPEntryNum(handle, &used), ISCSI_OK);
        EXPECT_EQ(used, in_use);
    }
    machine.forget_calls();
    // The assignment yields count itself, so it is set and passed in one expression. 129 is one
    // more than the 128 slots of this card.
    EXPECT_EQ(SDSetCHAPTable(handle, table.data(), &(count = 129)), ISCSI_INVALID_PARAMETER);
    table[0].secretLength = 101;
    EXPECT_EQ(SDSetCHAPTable(handle, table.data(), &(count = 1)), ISCSI_INVALID_PARAMETER);
    EXPECT_EQ(store(handle, table[0], 1), ISCSI_INVALID_PARAMETER);
    EXPECT_TRUE(flash_writes().empty());

    machine.fault("item:0x06", k9320.record, EXT_STATUS_ERR, 4 + 1);  // behind the reads of the old one
    // Starts at table[1] because table[0] still has the secret length that is refused. count is 1
    // from the call before, so the failure comes from the broken write and not from the check.
    EXPECT_EQ(SDSetCHAPTable(handle, &table[1], &count), ISCSI_FAILED);
}

TEST_F(Iscsi, AnOldChapTableOfA7610AsksForItsConversion) {
    const u32 handle = open(k7610);
    // Stores at slots 5 and 6 leave the table in its old form. The status then asks for the
    // conversion but the seven slots are returned all the same. Storing an empty entry at slot 2
    // ends the request and keeps the length.
    for (u32 index : {5, 6}) ASSERT_EQ(store(handle, chap("user", "1"), index), ISCSI_OK);
    EXPECT_EQ(names(SDGetCHAPTableMod, handle, 128, ISCSI_CHAP_NEEDS_CONVERSION).size(), 7);
    ASSERT_EQ(store(handle, chap("", ""), 2), ISCSI_OK);
    EXPECT_EQ(names(SDGetCHAPTableMod, handle, 128).size(), 7);
}

TEST_F(Iscsi, TheLowLevelLibraryWritesChapEntriesButCannotReadThem) {
    use_low_level_library();
    const u32 handle = open(k9320);
    ChapTableEntry entry = chap(kUser, kSecret);
    ASSERT_EQ(store(handle, entry, 1), ISCSI_OK);
    // Checked before the readings below, since it looks at the last call made: the library is told
    // to refresh after the entry was written.
    EXPECT_EQ(machine.calls().back().name, "TDRRefreshCHAP");
    u32 count = 1;
    EXPECT_EQ(SDGetCHAPTableEntry(handle, &entry, 1), ISCSI_WRONG_DRIVER);
    EXPECT_EQ(SDGetCHAPEntryNum(handle, &count), ISCSI_NOT_SUPPORTED);
}
