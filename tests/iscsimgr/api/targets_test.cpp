// Target entries, their sessions and their LUNs.
#include "tests/iscsimgr/support/targets.h"
#include "tests/support/child.h"

namespace {
using List = std::vector<IscsiDdbEntry>;

struct Listed {
    u32 status, count;
    List entries;
};
Listed listed(decltype(SDGetRamDDBs)* list, u32 handle, u32 room = 128) {
    Listed result = {0, 0, List(room)};
    result.status = list(handle, &result.count, room * sizeof(IscsiDdbEntry), result.entries.data());
    return result;
}

std::vector<u32> ids(const Listed& list) {
    EXPECT_EQ(list.status, ISCSI_OK);
    std::vector<u32> found;
    for (u32 i = 0; i < list.count; ++i) found.push_back(list.entries.at(i).ddbIndex);
    return found;
}

u32 log_out(u32 handle, u16 id, int8_t retries = 0) {
    const LogoutRequest request = {id, 0, 0, 0, retries};
    return SDSendiSCSILogout(handle, &request);
}

void expect_large_lun(u32 handle, u16 id) {
    const ScsiLunAddress lun = {0, id, 0};
    u8 data[64] = {};
    ASSERT_EQ(SDSendScsiReportLunsCmdiSCSI(handle, &lun, data, sizeof data, nullptr, 0), ISCSI_OK);
    EXPECT_EQ(base::load_be32(data, 0), 8);
    ASSERT_EQ(SDSendScsiInquiryCmdiSCSI(handle, &lun, data, sizeof data, nullptr, 0), ISCSI_OK);
    EXPECT_EQ(base::text_at(data, 8, 7), "SIMSTOR");
    LunCapacity capacity;
    ASSERT_EQ(SDSendReadMBCapacity(handle, &lun, &capacity), ISCSI_OK);
    EXPECT_EQ(u64{capacity.lastBlock}, 6442450943);
    EXPECT_EQ(capacity.megabytes, 3 * 1024 * 1024 - 2);
}
}  // namespace

TEST_P(BothRoutes, ATargetLivesFromItsLoginOverAResetToItsDeletion) {
    trace_to_file();
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port), id = 3;
        IscsiDdbEntry entry = new_entry(handle, kArray2);
        entry.settings.iscsiOptions |= ISCSI_LOGIN_CHAP;
        entry.chapIndex = 6;
        entry.ramOnlyFlag = 1;
        ASSERT_EQ(store(handle, chap(kUser, "simsecret0002"), 6), ISCSI_OK);
        ASSERT_EQ(store(handle, entry, id), ISCSI_OK);
        EXPECT_NE(state_of(handle, id), ISCSI_ENTRY_LOGGED_IN);

        ASSERT_EQ(store(handle, chap(kUser, kSecret), 6), ISCSI_OK);
        ASSERT_EQ(store(handle, entry, id), ISCSI_OK);
        expect_large_lun(handle, id);
        ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
        EXPECT_EQ(state_of(handle, id), 0);

        entry.ramOnlyFlag = 0;
        ASSERT_EQ(SDSetDDBEntryFlashOnly(handle, &entry, id), ISCSI_OK);
        EXPECT_EQ(state_of(handle, id), 0);
        ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
        expect_large_lun(handle, id);
        if (port.model != ISCSI_MODEL_7610) {
            EXPECT_EQ(state_of(open(port.instance + 1), id), 0);
        }

        ASSERT_EQ(log_out(handle, id), ISCSI_OK);
        EXPECT_EQ(state_of(handle, id), 0);
        entry.ddbState = 0;
        ASSERT_EQ(store(handle, entry, id), ISCSI_OK);
        ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
        EXPECT_EQ(state_of(handle, id), 0);
    }
    const std::string written = trace();
    for (const char* secret : {"simsecret", "73 69 6d 73 65", "73 69 6D 73 65", "73696d7365", "73696D7365"})
        EXPECT_EQ(written.find(secret), written.npos) << secret;
}

TEST_P(BothRoutes, ANewProcessFindsTheTargetThatAnotherStored) {
    Child other([&](Child&) {
        const u32 handle = open(k9410);
        IscsiDdbEntry entry = new_entry(handle, kArray2);
        entry.settings.iscsiOptions |= ISCSI_LOGIN_CHAP;
        entry.chapIndex = 6;
        return store(handle, chap(kUser, kSecret), 6) || SDSetDDBEntryFlashOnly(handle, &entry, 3) ||
               SDResetHBA(handle, nullptr);
    });
    ASSERT_EQ(other.result(), 0);
    expect_large_lun(open(k9410), 3);
}

TEST_P(BothRoutes, AnEntryNamesAnyChapEntryOfItsTableAndNoOther) {
    for (auto [port, last] : {std::pair<IscsiPort, u16>(k7630, 127), {k9410, 511}}) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        IscsiDdbEntry entry = new_entry(handle, kArray2), read{};
        entry.settings.iscsiOptions |= ISCSI_LOGIN_CHAP;
        entry.chapIndex = last;
        ASSERT_EQ(store(handle, chap(kUser, kSecret), last), ISCSI_OK);
        ASSERT_EQ(store(handle, entry, 3), ISCSI_OK);
        ++entry.chapIndex;
        EXPECT_EQ(store(handle, entry, 3), ISCSI_INVALID_PARAMETER);
        EXPECT_EQ(SDSetDDBEntryFlashOnly(handle, &entry, 3), ISCSI_INVALID_PARAMETER);
        ASSERT_EQ(SDGetInitialDDBEntry(handle, &read, 3), ISCSI_OK);
        EXPECT_EQ(read.chapIndex, last);
        EXPECT_EQ(read.ddbState, ISCSI_ENTRY_LOGGED_IN);
    }
}

// The records of a host carry half of an entry's bytes, and show some of them in another way.
TEST_P(BothRoutes, AnEntryThatIsWrittenBackKeepsEveryByte) {
    constexpr u32 kTarget = 5, kLink = 448, kChapIndex = 450;
    for (const IscsiPort& port : kOneOfEachModel)
        for (const u32 id : {0u, kTarget}) {
            SCOPED_TRACE(port.record + std::to_string(id));
            const u32 handle = open(port);
            ASSERT_EQ(store(handle, new_entry(handle, kArray1), id), ISCSI_OK);
            std::vector<u8> slot(512);
            ASSERT_EQ(cvutil_GetSpecifiedFLASHDDBs(handle, slot.data(), id, 1), ISCSI_OK);
            for (const auto& [from, to] : {std::pair(16, 20), {36, 38}, {46, 48}, {138, 192}, {456, 508}})
                std::fill(&slot[from], &slot[to], 0x5A);
            base::store_le16(slot, kLink, 0xFFFF);
            base::store_le16(slot, kChapIndex, 0xFFFF);
            ASSERT_EQ(SDSetDataPassthru(handle, PASSTHRU_DDB_FLASH, 512, 3, id, slot.data()), ISCSI_OK);
            ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);

            const std::string running = file("state/" + std::string(port.record) + ".entries.bin");
            const std::vector<u8> before = flash_of(port), running_before = content_of(running);
            ASSERT_FALSE(running_before.empty());
            IscsiDdbEntry entry{};
            auto write_back = [&](decltype(SDGetDDBEntry)* read) {
                ASSERT_EQ(read(handle, &entry, id), ISCSI_OK);
                EXPECT_STREQ(entry.iscsiName, kArray1);
                entry.ddbState = ISCSI_ENTRY_LOG_IN;
                ASSERT_EQ(store(handle, entry, id), ISCSI_OK);
                EXPECT_TRUE(differences(before, flash_of(port)).empty());
                EXPECT_TRUE(differences(running_before, content_of(running)).empty());
            };
            write_back(SDGetDDBEntry);
            ASSERT_EQ(log_out(handle, id), ISCSI_OK);
            EXPECT_EQ(cvutil_GetPhysicalDeviceIndex(handle), 1);
            write_back(SDGetInitialDDBEntry);
            entry.ramOnlyFlag = 1;
            ASSERT_EQ(store(handle, entry, id), ISCSI_OK);
            EXPECT_EQ(differences(running_before, content_of(running)).size(), 2);  // the link

            ASSERT_EQ(SDGetDDBEntry(handle, &entry, id), ISCSI_OK);
            entry.settings.ddbWord2 = 0x1234;
            ASSERT_EQ(store(handle, entry, id), ISCSI_OK);
            EXPECT_TRUE(differences(before, flash_of(port)).empty());  // it still lives in RAM only
            entry.ramOnlyFlag = 0;
            ASSERT_EQ(SDSetDDBEntryFlashOnly(handle, &entry, id), ISCSI_OK);
            EXPECT_EQ(differences(before, flash_of(port)).size(), 2);
        }
}

TEST_F(Iscsi, ARefusedDeletionFailsWhileTheEntryStands) {
    use_low_level_library();
    const u32 handle = open(k9320);
    machine.fault("TDRDeleteDDB", k9320.record, 1, 1, 0);
    EXPECT_EQ(store(handle, IscsiDdbEntry{}, 0), ISCSI_RAM_SAVE_FAILED);
    EXPECT_EQ(state_of(handle, 0), ISCSI_ENTRY_LOGGED_IN);
    EXPECT_EQ(store(handle, IscsiDdbEntry{}, 7), ISCSI_OK);
}

TEST_F(Iscsi, DeletingWhatLivesInRamLeavesTheStoredTarget) {
    use_low_level_library();
    set_features(ISCSI_FEATURE1_LOW_LEVEL_ENTRIES, 0);
    const u32 handle = open(k9320);
    IscsiDdbEntry entry{};
    entry.ramOnlyFlag = 1;
    ASSERT_EQ(store(handle, entry, 0), ISCSI_OK);
    EXPECT_EQ(state_of(handle, 0), 0);
    ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
    EXPECT_EQ(state_of(handle, 0), ISCSI_ENTRY_LOGGED_IN);
}

TEST_P(BothRoutes, EachWayOfStoringReachesTheSameSlotOfTheSecondPort) {
    constexpr u32 kAll = ISCSI_FEATURE1_LOW_LEVEL_ENTRIES | ISCSI_FEATURE1_LOW_LEVEL_ENTRY_MODE |
                         ISCSI_FEATURE1_ENTRIES_BY_SLOT;
    const struct {
        u32 bits;
        const char *call, *option;
    } ways[] = {
        {0, "item:0x8E", "0x3"},
        {ISCSI_FEATURE1_ENTRIES_BY_SLOT, "item:0x8A", "0x3"},
        {ISCSI_FEATURE1_LOW_LEVEL_ENTRIES, by_route("item:0x8E", "TDRSetPersistDDB"), by_route("0x3", "0x1")},
        {kAll, by_route("item:0x8A", "TDRSetPersistDDB"), by_route("0x3", "0x0")},
    };
    add_ipv6_portal(machine);
    const u32 first = open(k9410), second = open(k9410.instance + 1);
    std::vector<u32> stored;
    for (const auto& way : ways) {
        SCOPED_TRACE(way.bits);
        clear_features(kAll, 0);
        set_features(way.bits, 0);
        const u32 id = stored.emplace_back(stored.size() + 2);
        machine.forget_calls();
        ASSERT_EQ(store(second, new_entry(second, kArray1, kPortal6), id), ISCSI_OK);
        EXPECT_TRUE(std::ranges::any_of(machine.calls(way.call), [&](const Machine::Call& call) {
            return std::stoul(call.option, nullptr, 0) == std::stoul(way.option, nullptr, 0);
        }));
        EXPECT_EQ(state_of(second, id), ISCSI_ENTRY_LOGGED_IN);
        const Listed list = listed(SDGetFlashDDBs, second);
        EXPECT_EQ(ids(list), stored);
        EXPECT_EQ(list.entries[0].targetAddress.addressType, ISCSI_IPV6);
        EXPECT_EQ(listed(SDGetFlashDDBs, first).count, 0);
    }
}

TEST_P(BothRoutes, TheInitialEntryHasTheStoredSettings) {
    const u32 handle = open(k9320);
    IscsiDdbEntry entry = new_entry(handle, kArray1), in_ram{}, initial{};
    entry.settings.ddbWord2 = 11;
    ASSERT_EQ(store(handle, entry, 4), ISCSI_OK);
    entry.settings.ddbWord2 = 22;
    ASSERT_EQ(SDSetDDBEntryFlashOnly(handle, &entry, 4), ISCSI_OK);
    ASSERT_EQ(SDGetInitialDDBEntry(handle, &initial, 4), ISCSI_OK);
    EXPECT_EQ(initial.settings.ddbWord2, 22);

    Listed ram = listed(SDGetRamDDBs, handle), flash = listed(SDGetFlashDDBs, handle);
    ram.entries[0].ddbState = 0;
    ram.entries[1].flashDdbLink = 0;
    u32 id = 0;
    auto from_lists = [&] {
        return SDGetInitialDDBEntryV2(handle, &in_ram, &initial, &id, ram.count, flash.count,
                                      ram.entries.data(), flash.entries.data());
    };
    ASSERT_EQ(from_lists(), ISCSI_OK);
    EXPECT_EQ(std::tuple(id, in_ram.settings.ddbWord2, initial.settings.ddbWord2), std::tuple(4u, 11, 22));
    ram.entries[1].ddbState = 0;
    EXPECT_EQ(from_lists(), ISCSI_DEVICE_NOT_FOUND);

    for (const IscsiPort& port : kFirstGeneration) {
        SCOPED_TRACE(port.record);
        const u32 small = open(port);
        id = 64;  // which has no slot
        ASSERT_EQ(store(small, entry, id), ISCSI_OK);
        EXPECT_EQ(SDGetInitialDDBEntry(small, &initial, id), ISCSI_INVALID_PARAMETER);
        ram = listed(SDGetRamDDBs, small);
        EXPECT_EQ(SDGetInitialDDBEntryV2(small, &in_ram, &initial, &id, ram.count, flash.count,
                                         ram.entries.data(), flash.entries.data()),
                  ISCSI_INVALID_PARAMETER);
    }
}

TEST_F(Iscsi, WalksOfEntriesCostRequestsOnlyForThoseInUse) {
    const u32 handle = open(k9320);
    for (u32 id : {40, 300}) ASSERT_EQ(store(handle, new_entry(handle, kArray1), id), ISCSI_OK);
    machine.forget_calls();
    EXPECT_EQ(ids(listed(SDGetRamDDBs, handle)), (std::vector<u32>{0, 40, 300}));
    EXPECT_EQ(machine.calls("mbox:0x64").size(), 3);
    EXPECT_EQ(ids(listed(SDGetFlashDDBs, handle)), (std::vector<u32>{0, 40}));
    EXPECT_EQ(machine.calls("item:0x8E").size(), 3);
    set_features(0, ISCSI_FEATURE2_ALL_FLASH_READ | ISCSI_FEATURE2_NO_FLASH_PAUSE);
    EXPECT_EQ(ids(listed(SDGetFlashDDBs, handle)), (std::vector<u32>{0, 40, 300}));
    EXPECT_EQ(machine.calls("item:0x8E").size(), 3 + 16);

    std::vector<u32> room((52 + 44) / 4);  // slot 40 lies beyond the whole chunks of this map
    auto* list = reinterpret_cast<TargetIdList*>(room.data());
    list->size = 44;
    ASSERT_EQ(SDGetTargetIDList(handle, list), ISCSI_OK);
    const u8* map = list->map;
    EXPECT_EQ(std::tuple(map[0], map[1], map[40]),
              std::tuple(ISCSI_ID_IN_RAM | ISCSI_ID_IN_FLASH, 0, ISCSI_ID_IN_RAM));
    EXPECT_EQ(cvutil_GetPhysicalDeviceIndex(handle), 1);

    EXPECT_EQ(listed(SDGetRamDDBs, handle, 127).status, ISCSI_INVALID_PARAMETER);
    EXPECT_EQ(listed(SDGetFlashDDBs, open(k7630)).status, ISCSI_WRONG_MODEL);
}

TEST_P(BothRoutes, AFullTableIsCountedBeyondTheRoom) {
    const u32 handle = open(k9320);
    std::vector<u8> slots(512 * 512);
    ASSERT_EQ(cvutil_GetFLASHDDB(handle, slots.data()), ISCSI_OK);
    for (u32 i = 1; i < 32; ++i) std::copy_n(slots.begin(), 512, &slots[i * 512]);
    for (u32 first = 0; first < 512; first += 32)
        ASSERT_EQ(SDSetDataPassthru(handle, PASSTHRU_DDB_FLASH, 32 * 512, 3, first, slots.data()), ISCSI_OK);
    set_features(ISCSI_FEATURE1_LOW_LEVEL_ENTRIES, 0);
    const Listed list = listed(SDGetFlashDDBs, handle, 200);
    EXPECT_EQ(std::tuple(list.status, list.count, list.entries[199].ddbIndex),
              std::tuple(0, by_route(512, 201), 199));

    ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
    SendTargetsRecord record;
    u32 count = 1;
    EXPECT_EQ(SDSetSendTarget(handle, kPortal, 0, 0, &record, &count), ISCSI_DEVICE_NOT_READY);
    EXPECT_EQ(store(handle, new_entry(handle, kArray1), 512), ISCSI_RAM_SAVE_FAILED);
}

TEST_F(Iscsi, AWriteTellsWhichOfItsStepsFailed) {
    const struct {
        std::vector<const char*> failing;
        u32 status;
    } cases[] = {
        {{"mbox:0x63"}, ISCSI_RAM_SAVE_FAILED},
        {{"item:0x8E"}, ISCSI_FLASH_SAVE_FAILED},
        {{"item:0x8A", "mbox:0x63"}, ISCSI_RAM_AND_FLASH_SAVE_FAILED},
        {{"ioctl:0x16/0", "mbox:0x64"}, ISCSI_LOGOUT_FAILED},
        {{"ioctl:0x16/0", "mbox:0x64", "item:0x8E"}, ISCSI_PASSTHRU_FAILED},
    };
    const u32 handle = open(k9410);
    IscsiDdbEntry entry = new_entry(handle, "");
    ASSERT_EQ(SDSetRsvTIDDDBEntry(handle, &entry, 9), ISCSI_OK);
    EXPECT_NE(state_of(handle, 9), 0);
    entry.options |= ISCSI_ENTRY_DISABLED;
    for (const auto& [failing, status] : cases) {
        std::vector<std::string> faults;
        for (const char* call : failing)
            faults.push_back(fault({{"call", call}, {"status", "1"}, {"times", "0"}}));
        ++entry.settings.ddbWord2;  // what is there already has not failed
        EXPECT_EQ(store(handle, entry, 9), status) << failing.back();
        for (const std::string& name : faults) machine.remove(name);
    }
    entry.ramOnlyFlag = 1;
    EXPECT_EQ(SDSetDDBEntryFlashOnly(handle, &entry, 9), ISCSI_INVALID_PARAMETER);
}

TEST_F(Iscsi, AWriteThatCannotReadWhatItMustKeepFails) {
    const u32 handle = open(k9410);
    IscsiDdbEntry entry = new_entry(handle, kArray1);
    machine.fault("item:0x8A", k9410.record, 1);
    EXPECT_EQ(store(handle, entry, 4), ISCSI_FLASH_SAVE_FAILED);
    entry.ramOnlyFlag = 1;
    machine.fault("item:0x83", k9410.record, 1);
    EXPECT_EQ(store(handle, entry, 4), ISCSI_RAM_SAVE_FAILED);
}

TEST_P(BothRoutes, ADisabledTargetThatTheFirmwareDoesNotShowCanBeEnabled) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port), id = 4;
        IscsiDdbEntry entry = new_entry(handle, kArray1);
        entry.ramOnlyFlag = 1;
        entry.options |= ISCSI_ENTRY_DISABLED;
        ASSERT_EQ(store(handle, entry, id), ISCSI_OK);
        entry.options &= static_cast<u16>(~ISCSI_ENTRY_DISABLED);
        machine.fault(by_route("mbox:0x64", "TDRGetRamDDB"), port.record, 1);
        EXPECT_EQ(store(handle, entry, id), ISCSI_OK);
        EXPECT_EQ(state_of(handle, id), ISCSI_ENTRY_LOGGED_IN);
    }
}

TEST_P(BothRoutes, ASlotAndAChapEntryChangeNoOtherByteOfTheFlash) {
    for (const IscsiPort& port : kTwoPortCards) {
        SCOPED_TRACE(port.record);
        const u32 second = open(port.instance + 1);
        auto expect_one_place = [&](const auto& record, u32 index, std::size_t length) {
            const std::vector<u8> before = flash_of(port);
            ASSERT_EQ(store(second, record, index), ISCSI_OK);
            const auto changed = differences(before, flash_of(port));
            ASSERT_FALSE(changed.empty());
            EXPECT_LT(changed.back() - changed.front(), length);
        };
        expect_one_place(new_entry(second, kArray1), port.converged() ? 511 : 63, 512);
        expect_one_place(chap(kUser, kSecret), port.converged() ? 511 : 127, 364);
    }
}

TEST_P(BothRoutes, OnlyTheDriversLogoutCanBeForced) {
    const u32 handle = open(k9320);
    machine.fault(by_route("ioctl:0x16/0", "TDRLogOutDDB"), k9320.record, 1, 1, 0);
    EXPECT_EQ(log_out(handle, 0, -1), ISCSI_LOGOUT_ATTEMPT_FAILED);
    EXPECT_EQ(state_of(handle, 0), ISCSI_ENTRY_LOGGED_IN);
    EXPECT_EQ(log_out(handle, 0, 1), by_route(ISCSI_OK, ISCSI_LOGOUT_ATTEMPT_FAILED));
    EXPECT_EQ(state_of(handle, 0), by_route(0u, ISCSI_ENTRY_LOGGED_IN));
}

TEST_P(BothRoutes, ACheckConditionComesWithItsSenseData) {
    const u32 handle = open(k7610);
    const ScsiLunAddress absent = {0, 0, 9}, present = {0, 0, 1};
    std::vector<u8> data(8, 0xEE), sense(14), cdb(17);
    EXPECT_EQ(SDSendScsiReadCapacityCmdiSCSI(handle, &absent, data.data(), 8, sense.data(), 14),
              ISCSI_SCSI_CHECK_CONDITION);
    EXPECT_EQ(std::tuple(sense[2], sense[12], data[0]), std::tuple(5, 0x25, 0xEE));
    LunCapacity capacity;
    EXPECT_EQ(SDSendReadMBCapacity(handle, &absent, &capacity), ISCSI_SCSI_CHECK_CONDITION);
    ASSERT_EQ(SDSendReadMBCapacity(handle, &present, &capacity), ISCSI_OK);
    EXPECT_EQ(capacity.megabytes, 50 * 1024 - 1);

    auto send = [&](u32 cdb_length, u32 out, u32 in) {
        return SDSendScsiPassThruiSCSI(handle, &present, cdb.data(), cdb_length, "echo", out, data.data(), in,
                                       nullptr, 0);
    };
    EXPECT_EQ(send(17, 0, 8), ISCSI_INVALID_PARAMETER);
    EXPECT_EQ(send(6, 0, 0), ISCSI_INVALID_PARAMETER);
    cdb[0] = 0x3B, cdb[1] = 2;  // to the target's buffer and back
    ASSERT_EQ(send(10, 4, 0), ISCSI_OK);
    cdb[0] = 0x3C;
    ASSERT_EQ(send(10, 0, 8), ISCSI_OK);
    EXPECT_EQ(base::text_at(data, 0, 8), "echo");
}

TEST_F(Iscsi, LunsAreScannedWhenTheTargetDoesNotListThem) {
    const u32 handle = open(k9320);
    const ScsiLunAddress target = {0, 0, 0};
    const std::tuple<u32, u32, u32> cases[] = {
        {24, ISCSI_LIST_MADE_BY_LIBRARY, 16}, {16, ISCSI_BUFFER_TOO_SMALL, 8}, {8, ISCSI_FAILED, 0}};
    for (auto [room, status, length] : cases) {
        fault({{"call", request(EXT_CC_SEND_SCSI_PASSTHRU)}, {"status", "1"}});
        std::vector<u8> list(room);
        EXPECT_EQ(SDSendScsiReportLunsCmdiSCSI(handle, &target, list.data(), room, nullptr, 0), status);
        EXPECT_EQ(base::load_be32(list, 0), length);
        EXPECT_EQ(list[room - 7], length == 16);
    }
}
