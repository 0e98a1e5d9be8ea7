// Addresses, boot settings and adapter parameters: get, set, get.
#include "base/checksum.h"

#include "tests/iscsimgr/support/host.h"

namespace {
constexpr IscsiIpAddress kAddress = {{192, 0, 2, 77}, ISCSI_IPV4, {}};
constexpr IscsiIpAddress kAddress6 = {
    {0x20, 0x01, 0x0D, 0xB8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 9}, ISCSI_IPV6, {}};

template <typename Record>
std::vector<u8> bytes(const Record& record) {
    const base::Bytes all = base::bytes_of_record(record);
    return {all.begin(), all.end()};
}

// The card's parameters lie in NVRAM, or in a region of the flash; all that a setting may touch is here.
class Settings : public BothRoutes {
  protected:
    std::vector<u8> stored(const IscsiPort& port) const {
        return port.converged() ? flash_of(port) : nvram_of(port);
    }

    void load_stored(const IscsiPort& port, base::Bytes content) const {
        port.converged() ? load_flash(port, content) : load_nvram(port, content);
    }

    // As a host program loads a saved copy of the parameters. Converged cards have them at an address.
    u32 load_parameters(u32 handle, const IscsiPort& port, std::size_t address, base::Bytes copy) const {
        const u32 size = static_cast<u32>(copy.size());
        if (port.converged())
            return SDSetDataPassthru(handle, PASSTHRU_RAW_FLASH, size, 3, static_cast<u32>(address),
                                     copy.data());
        if (by_library()) return IFTDRSet7xxxNVRamData(handle, 0, 0, size, copy.data());
        const MailboxPassthruBlock command = {{INT_MB_WRITE_NVRAM, 1, 0, 0, size}, {}};
        std::vector<u8> block(sizeof command + size);
        base::store_bytes(block, 0, base::bytes_of_record(command));
        base::store_bytes(block, sizeof command, copy);
        return SDSetDataPassthru(handle, PASSTHRU_MAILBOX, static_cast<u32>(block.size()), 0, 0,
                                 block.data());
    }

    // Of the parameters, `count` bytes have changed and the checksum has followed.
    void expect_parameters_changed(const IscsiPort& port, base::Bytes before, std::size_t count) const {
        const std::vector<u8> after = stored(port);
        std::vector<std::size_t> changed = differences(before, after);
        ASSERT_FALSE(changed.empty());
        const std::size_t size = std::min<std::size_t>(after.size(), 2048), start = changed[0] / size * size;
        EXPECT_EQ(base::sum16(std::span(after).subspan(start, size)), 0);
        std::erase_if(changed, [&](std::size_t at) { return at / 2 == (start + size) / 2 - 1; });
        EXPECT_EQ(changed.size(), count);
    }

    // The block of settings as it lies in flash, and four of its bytes.
    static constexpr u32 kBootTexts = 212, kSignature = 512;
    static std::vector<u8> stored_block(u32 handle) {
        std::vector<u8> block(768);
        EXPECT_EQ(SDGetDataPassthru(handle, PASSTHRU_INIT_FW_FLASH, 768, 0, 0, block.data()), ISCSI_OK);
        return block;
    }
    static void fill_stored_block(u32 handle, u32 offset, u8 value) {
        std::vector<u8> block = stored_block(handle);
        std::fill_n(&block[offset], 4, value);
        EXPECT_EQ(SDSetDataPassthru(handle, PASSTHRU_INIT_FW_FLASH, 768, 2, 0, block.data()), ISCSI_OK);
    }

    // The low-level library gives the stored block of converged chips only.
    bool shows_stored_block(const IscsiPort& port) const { return !by_library() || port.converged(); }
};
INSTANTIATE_TEST_SUITE_P(Iscsi, Settings, testing::Values(Route::Driver, Route::Library));
}  // namespace

TEST_P(Settings, StoredSettingsRunAfterAResetAndTouchNothingElse) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const InitFwControlBlock before = got(SDGetInitFW, handle);
        EXPECT_EQ(before.iscsiName, machine.get(port.record, "name"));
        const std::vector<u8> flash = flash_of(port);

        InitFwControlBlock wanted;
        std::memset(&wanted, 0x5A, sizeof wanted);  // a program need not clear its record
        ASSERT_EQ(SDGetInitFW(handle, &wanted), ISCSI_OK);
        machine.forget_calls();
        ASSERT_EQ(SDSetInitFW(handle, &wanted), ISCSI_OK);
        EXPECT_TRUE(flash_writes().empty());

        wanted = before;
        wanted.ipAddress = kAddress;
        ASSERT_EQ(SDSetInitFW(handle, &wanted), ISCSI_OK);
        EXPECT_EQ(differences(flash, flash_of(port)).size(), 4);
        EXPECT_EQ(bytes(got(SDGetInitFW, handle)), bytes(before));
        if (InitFwControlBlock record; shows_stored_block(port))
            EXPECT_EQ(bytes(got(SDGetInitFWFlash, handle)), bytes(wanted));
        else
            EXPECT_EQ(SDGetInitFWFlash(handle, &record), ISCSI_WRONG_MODEL);

        ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
        EXPECT_EQ(bytes(got(SDGetInitFW, handle)), bytes(wanted));
    }
}

TEST_P(Settings, TheSecondPortHasSettingsOfItsOwn) {
    for (const IscsiPort& port : kTwoPortCards) {
        SCOPED_TRACE(port.record);
        const u32 first = open(port), second = open(port.instance + 1);
        const auto firsts = [&] {
            return std::pair(bytes(got(SDGetInitFW, first)), bytes(got(SDGetBIOSInfo, first)));
        };
        const auto before = firsts();

        InitFwControlBlock block = got(SDGetInitFW, second);
        block.ipAddress = kAddress;
        ASSERT_EQ(SDSetInitFW(second, &block), ISCSI_OK);
        BootcodeInfo boot = got(SDGetBIOSInfo, second);
        boot.PrimaryTargetId = 0x83;
        ASSERT_EQ(SDSetBIOSInfo(second, &boot), ISCSI_OK);
        ASSERT_EQ(SDResetHBA(second, nullptr), ISCSI_OK);

        EXPECT_EQ(bytes(got(SDGetInitFW, second)), bytes(block));
        EXPECT_EQ(bytes(got(SDGetBIOSInfo, second)), bytes(boot));
        EXPECT_EQ(firsts(), before);
    }
}

TEST_F(Iscsi, APortNeedsAnAddressOrAWayToOne) {
    const struct {
        IscsiPort port;
        u16 tcp_options, ipv6_options;
        u32 status;
        u8 stored;
    } kCases[] = {
        {k7610, 0, 0, ISCSI_INVALID_INIT_DATA, 198},
        {k7620, 0, ISCSI_OPTION_IPV6, ISCSI_INVALID_INIT_DATA, 198},
        {k7630, 0, ISCSI_OPTION_IPV6, ISCSI_OK, 0},
        {k9320, ISCSI_OPTION_DHCP, 0, ISCSI_OK, 0xFF},
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(row.port.record);
        const u32 handle = open(row.port);
        InitFwControlBlock block = got(SDGetInitFWFlash, handle);
        block.ipAddress = {};
        block.settings.v4Word10 = row.tcp_options;
        block.settings.v6Word12 = row.ipv6_options;
        EXPECT_EQ(SDSetInitFW(handle, &block), row.status);
        EXPECT_EQ(got(SDGetInitFWFlash, handle).ipAddress.address[0], row.stored);
    }
}

TEST_P(Settings, TheAddressBlockChangesWhatRunsOrWhatIsStored) {
    AddressControlBlock block{};
    EXPECT_EQ(SDSetACB(open(k7610), &block, ISCSI_ACB_RUNNING), ISCSI_INCOMPATIBLE);
    EXPECT_EQ(SDDisableACB(0), ISCSI_INCOMPATIBLE);
    EXPECT_EQ(got(SDGetACBNotSupported, 0), ISCSI_WRONG_MODEL);

    for (const IscsiPort& port : kTwoPortCards) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        EXPECT_EQ(got(SDGetACBNotSupported, handle), 0);
        const std::vector<u8> flash = flash_of(port);
        block = got(SDGetACB, handle);
        block.ipAddress = kAddress;
        if (port.model != ISCSI_MODEL_7620) {
            block.acbWord518 = ISCSI_OPTION_IPV6;
            block.ipv6Address560 = kAddress6;
            block.acbBytes546[1] = 5;  // valid, as the firmware will tell
        }
        ASSERT_EQ(SDSetACB(handle, &block, ISCSI_ACB_RUNNING), ISCSI_OK);
        EXPECT_EQ(bytes(got(SDGetACB, handle)), bytes(block));
        EXPECT_TRUE(differences(flash, flash_of(port)).empty());

        machine.forget_calls();
        ASSERT_EQ(SDSetACB(handle, &block, ISCSI_ACB_RUNNING), ISCSI_OK);
        const std::size_t of_locks = machine.calls("semop").size() + machine.calls("path").size();
        EXPECT_EQ(machine.calls().size() - of_locks, 2);  // whose port it is, and what runs

        ASSERT_EQ(SDSetACB(handle, &block, ISCSI_ACB_STORED), ISCSI_OK);
        ASSERT_EQ(SDDisableACB(handle), ISCSI_OK);
        EXPECT_EQ(got(SDGetACB, handle).acbByte86, 0);
        ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
        EXPECT_EQ(bytes(got(SDGetACB, handle)), bytes(block));
    }
}

TEST_P(Settings, FactoryDefaultsComeBack) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::vector<u8> flash = flash_of(port);
        InitFwControlBlock block = got(SDGetInitFW, handle);
        base::set_field(block.iscsiName, "iqn.2026-01.example:mine");
        ASSERT_EQ(SDSetInitFW(handle, &block), ISCSI_OK);

        char name[224] = {};
        EXPECT_EQ(SDGetDefaultiSCSIName(handle, name), by_route(ISCSI_OK, ISCSI_NOT_SUPPORTED));
        EXPECT_EQ(name, by_route(machine.get(port.record, "name"), std::string()));
        EXPECT_EQ(SDSetFWDefaults(handle, &block), by_route(ISCSI_OK, ISCSI_NOT_SUPPORTED));
        if (!by_library()) {
            EXPECT_STREQ(got(SDGetInitFWFlash, handle).iscsiName, name);
        }

        if (port.model == ISCSI_MODEL_7610) {
            EXPECT_EQ(SDRestoreDefaultsV2(handle, 1, 0, 0), ISCSI_WRONG_FIRMWARE);
            EXPECT_EQ(SDRestoreDefaults(handle, 1, 0), by_route(ISCSI_OK, ISCSI_NOT_SUPPORTED));
            if (by_library()) continue;
        } else {
            EXPECT_EQ(SDRestoreDefaults(handle, 1, 0), ISCSI_WRONG_FIRMWARE);
            EXPECT_EQ(SDRestoreDefaultsV2(handle, 1, 0, 0), ISCSI_OK);
        }
        EXPECT_TRUE(differences(flash, flash_of(port)).empty());
    }
}

TEST_F(Iscsi, TheDefaultsLeaveTheOptionWordsAsTheyAre) {
    const u32 handle = open(k9320);
    InitFwControlBlock block = got(SDGetInitFW, handle);
    IscsiDeviceSettings& settings = block.settings;
    settings.iscsiOptions = 0x0102;
    settings.v4Word10 = ISCSI_OPTION_DHCP;
    settings.v4Word12 = 0x0304;
    ASSERT_EQ(SDSetFWDefaults(handle, &block), ISCSI_OK);
    settings = got(SDGetInitFWFlash, handle).settings;
    EXPECT_EQ(std::tuple(settings.iscsiOptions, settings.v4Word10, settings.v4Word12),
              std::tuple(0x0102, ISCSI_OPTION_DHCP, 0x0304));
}

TEST_P(Settings, RunningSettingsAreNotShownWithoutTheStoredBootOptions) {
    for (const IscsiPort& port : {k7630, k9410}) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        InitFwControlBlock block = got(SDGetInitFW, handle);
        const bool is_raw = by_library() && port.converged();
        fault({{"call", is_raw ? "item:0x8E" : "item:0x04"}, {"status", "1"}});
        EXPECT_EQ(SDGetInitFW(handle, &block), by_route(ISCSI_FAILED, 0x40000075u));
    }
}

TEST_P(Settings, BootSettingsAreWrittenOnlyWhenTheyChange) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::vector<u8> before = stored(port);
        BootcodeInfo info = got(SDGetBootcodeInfo, handle);
        EXPECT_EQ(info.CodeType, ISCSI_BOOT_CODE_BIOS);
        machine.forget_calls();
        ASSERT_EQ(SDSetBootcodeInfo(handle, &info), ISCSI_OK);
        EXPECT_TRUE(flash_writes().empty());
        EXPECT_TRUE(machine.calls("TDRSet7xxxNVRamData").empty());

        info.BootOptions = 0x0100;
        info.PrimaryTargetId = 0x81;
        info.PrimaryLun[1] = 7;
        info.SecondaryLun[7] = 9;
        ASSERT_EQ(SDSetBootcodeInfo(handle, &info), ISCSI_OK);
        EXPECT_EQ(bytes(got(SDGetBootcodeInfo, handle)), bytes(info));
        expect_parameters_changed(port, before, 4);
    }
}

TEST_P(Settings, BootDhcpTextsAreKeptInTheStoredBlock) {
    BootcodeDhcpSettings wanted = {"vendor-id", "client", 9, 0, 0x0300, 6, 0, 0x0040, {}};
    EXPECT_EQ(SDSetBootcodeDhcp(open(k7610), &wanted), ISCSI_NOT_SUPPORTED);
    for (const IscsiPort& port : kTwoPortCards) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        ASSERT_EQ(SDSetBootcodeDhcp(handle, &wanted), ISCSI_OK);
        if (shows_stored_block(port)) {
            EXPECT_EQ(bytes(got(SDGetBootcodeDhcp, handle)), bytes(wanted));
        }
        EXPECT_EQ(got(SDGetInitFW, handle).settings.v4Word12, 0x0B40);  // at once, without a reset
    }
}

TEST_P(Settings, AdapterParametersKeepTheirChecksum) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        std::vector<u8> before = stored(port);
        ASSERT_EQ(SDSetHBAAlias(handle, "rack 4"), ISCSI_OK);
        expect_parameters_changed(port, before, 6);
        HbaLevelParams params = got(SDGetHBALevelParams, handle);
        EXPECT_STREQ(params.alias, "rack 4");

        const u32 status = port.converged() ? ISCSI_WRONG_MODEL : ISCSI_OK;
        EXPECT_EQ(SDSetTCPMaxWindowSize(handle, 0x1234), status);
        EXPECT_EQ(got(SDGetHBALevelParams, handle).TCPMaxWindowSize, port.converged() ? 0 : 0x1234);

        before = stored(port);
        params = {0x4321, 0x0506, 0x01020304, "rack 5", {}};
        EXPECT_EQ(SDSetHBALevelParams(handle, &params), status);
        if (port.converged()) continue;
        if (port.model != ISCSI_MODEL_7630) params.valueB = params.valueA = 0;
        EXPECT_EQ(bytes(got(SDGetHBALevelParams, handle)), bytes(params));
        expect_parameters_changed(port, before, params.valueA ? 9 : 3);
    }
}

TEST_P(Settings, LinkSettingsAreEachPortsOwn) {
    for (const IscsiPort& port : {k7620, k7630}) {
        SCOPED_TRACE(port.record);
        const u32 first = open(port), second = open(port.instance + 1);
        ASSERT_EQ(SDSetAutoNegFlowCntlLinkSpd(first, 0x0102), ISCSI_OK);
        const std::vector<u8> before = stored(port);
        ASSERT_EQ(SDSetAutoNegFlowCntlLinkSpd(second, 0x0F0E), ISCSI_OK);
        expect_parameters_changed(port, before, 2);
        EXPECT_EQ(got(SDGetAutoNegFlowCntlLinkSpd, first), 0x0102);
        EXPECT_EQ(got(SDGetAutoNegFlowCntlLinkSpd, second), 0x0F0E);
    }
    for (const IscsiPort& port : {k7610, k9320})
        EXPECT_EQ(SDSetAutoNegFlowCntlLinkSpd(open(port), 1), ISCSI_WRONG_MODEL);
}

TEST_P(Settings, ABlockWithoutItsSignatureIsChangedLikeAnyOther) {
    for (const IscsiPort& port : kOneOfEachModel) {
        const u32 handle = open(port);
        const bool has_acb = port.model != ISCSI_MODEL_7610;
        InitFwControlBlock block = got(SDGetInitFW, handle);
        AddressControlBlock acb = has_acb ? got(SDGetACB, handle) : AddressControlBlock{};
        BootcodeDhcpSettings dhcp = {"vendor-id", "", 9, 0, 0x0300, 0, 0, 0x0040, {}};
        block.ipAddress = acb.ipAddress = kAddress;
        fill_stored_block(handle, kBootTexts, 'v');
        const std::vector<u8> sound = flash_of(port);

        const std::function<u32()> changes[] = {[&] { return SDSetInitFW(handle, &block); },
                                                [&] { return SDSetACB(handle, &acb, ISCSI_ACB_STORED); },
                                                [&] { return SDSetBootcodeDhcp(handle, &dhcp); }};
        for (const auto& change : std::span(changes).first(has_acb ? 3 : 1)) {
            SCOPED_TRACE(port.record + std::to_string(&change - changes));
            load_flash(port, sound);
            ASSERT_EQ(change(), ISCSI_OK);
            const std::vector<u8> expected = flash_of(port);
            load_flash(port, sound);
            fill_stored_block(handle, kSignature, 0);
            EXPECT_EQ(change(), ISCSI_OK);
            EXPECT_TRUE(differences(expected, flash_of(port)).empty());
        }
    }
}

TEST_P(Settings, AnErasedBlockTakesOnlyAWholeRecord) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        InitFwControlBlock running = got(SDGetInitFW, handle);
        fill_stored_block(handle, kBootTexts, 0xFF);
        fill_stored_block(handle, kSignature, 0xFF);

        const std::vector<u8> flash = flash_of(port);
        if (port.model != ISCSI_MODEL_7610) {
            BootcodeDhcpSettings dhcp = {"vendor-id", "client", 9, 0, 0x0300, 6, 0, 0x0040, {}};
            AddressControlBlock acb = got(SDGetACB, handle);
            acb.ipAddress = kAddress;
            EXPECT_EQ(SDSetBootcodeDhcp(handle, &dhcp), ISCSI_INVALID_INIT_DATA);
            EXPECT_EQ(SDSetACB(handle, &acb, ISCSI_ACB_RUNNING | ISCSI_ACB_STORED), ISCSI_INVALID_INIT_DATA);
            EXPECT_NE(got(SDGetACB, handle).ipAddress.address[0], kAddress.address[0]);
        }
        if (InitFwControlBlock shown; shows_stored_block(port)) {
            EXPECT_EQ(SDGetInitFWFlash(handle, &shown), ISCSI_INVALID_INIT_DATA);
        }
        EXPECT_TRUE(differences(flash, flash_of(port)).empty());

        ASSERT_EQ(SDSetInitFW(handle, &running), ISCSI_OK);
        const std::vector<u8> block = stored_block(handle);
        EXPECT_EQ(base::load_le32(block, kSignature), 0x11BEAD5A);
        EXPECT_EQ(block[kBootTexts], 0);
        ASSERT_EQ(SDResetHBA(handle, nullptr), ISCSI_OK);
        EXPECT_EQ(bytes(got(SDGetInitFW, handle)), bytes(running));
    }
}

TEST_P(Settings, DamagedParametersAreChangedLikeAnyOthersAndGetARightChecksum) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::vector<u8> before = stored(port);
        ASSERT_EQ(SDSetHBAAlias(handle, "rack 4"), ISCSI_OK);
        std::vector<u8> damaged = stored(port);
        damaged[differences(before, damaged).at(0)] ^= 1;
        load_stored(port, damaged);

        BootcodeInfo boot = got(SDGetBootcodeInfo, handle);
        boot.PrimaryTargetId = 0x81;
        EXPECT_EQ(SDSetBootcodeInfo(handle, &boot), ISCSI_OK);
        expect_parameters_changed(port, damaged, 1);

        load_stored(port, damaged);
        EXPECT_EQ(SDSetHBAAlias(handle, "sack 5"), ISCSI_OK);
        expect_parameters_changed(port, damaged, 1);
    }
}

TEST_P(Settings, ErasedParametersBeginFromZerosOrComeBackFromASavedCopy) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::vector<u8> before = stored(port);
        ASSERT_EQ(SDSetHBAAlias(handle, "rack 4"), ISCSI_OK);
        const std::vector<u8> whole = stored(port);
        const std::size_t start = differences(before, whole).at(0) / 2048 * 2048,
                          size = port.model == ISCSI_MODEL_7610 && !by_library() ? 512 : 2048;
        std::vector<u8> erased = whole;
        std::fill_n(&erased[start], size, 0xFF);
        load_stored(port, erased);

        EXPECT_EQ(SDSetHBAAlias(handle, "rack 5"), port.converged() ? ISCSI_OK : ISCSI_INVALID_INIT_DATA);
        std::vector<u8> expected = erased;
        if (port.converged()) {
            std::fill_n(&expected[start], size, 0);
            base::store_text(expected, start + 159, "rack 5");
            base::store_le16(expected, start + size - 2,
                             static_cast<u16>(-base::sum16(std::span(expected).subspan(start, size))));
        }
        EXPECT_TRUE(differences(expected, stored(port)).empty());

        EXPECT_EQ(load_parameters(handle, port, start, std::span(whole).subspan(start, size)), ISCSI_OK);
        EXPECT_TRUE(differences(whole, stored(port)).empty());
        EXPECT_EQ(SDSetHBAAlias(handle, "rack 6"), ISCSI_OK);
    }
}

TEST_P(Settings, RunningSettingsThatArrivedInSpiteOfAnErrorAreASuccess) {
    const std::string set = by_route(request(EXT_CC_SET_DATA, EXT_SC_SET_ACB), std::string("TDRSetACB")),
                      get = by_route(request(EXT_CC_GET_DATA, EXT_SC_GET_ACB), std::string("TDRGetACB"));
    const struct {
        const char *what, *arrives, *most_bytes, *read_back;
        u32 status;
    } kCases[] = {
        {"all", "1", "", "0", ISCSI_OK},
        {"nothing", "0", "", "0", ISCSI_FAILED},
        {"the address alone", "1", "100", "0", ISCSI_FAILED},
        {"all, but nobody can tell", "1", "", "1", ISCSI_FAILED},
    };
    for (const IscsiPort& port : kTwoPortCards)
        for (const auto& row : kCases) {
            SCOPED_TRACE(std::string(port.record) + ": " + row.what);
            const u32 handle = open(port);
            AddressControlBlock block = got(SDGetACB, handle);
            ++block.ipAddress.address[3];
            ++block.acbText144[0];
            block.acbByte86 = 0;  // the firmware knows better
            const std::vector<u8> flash = flash_of(port);
            const std::string faults[] = {
                fault({{"call", set}, {"status", "1"}, {"after", row.arrives}, {"short", row.most_bytes}}),
                fault({{"call", get}, {"status", "1"}, {"nth", *row.read_back == '1' ? "2" : "99"}})};
            machine.forget_calls();
            const u32 status = SDSetACB(handle, &block, ISCSI_ACB_RUNNING | ISCSI_ACB_STORED);
            for (const std::string& name : faults) machine.remove(name);
            EXPECT_EQ(status == ISCSI_OK, row.status == ISCSI_OK) << status;
            EXPECT_EQ(machine.calls(set).size(), 1);
            EXPECT_EQ(differences(flash, flash_of(port)).size(), row.status ? 0 : 3);
        }
}

TEST_F(Iscsi, SettingsThatCouldNotBeReadWholeAreNotWrittenBack) {
    const u32 handle = open(k9320);
    InitFwControlBlock block = got(SDGetInitFW, handle);
    block.ipAddress = kAddress;
    BootcodeInfo boot = got(SDGetBootcodeInfo, handle);
    boot.PrimaryTargetId = 0x81;
    fault({{"call", request(INT_CC_GET_DATA, INT_SC_FLASH)}, {"short", "100"}, {"times", "0"}});
    machine.forget_calls();

    EXPECT_EQ(SDSetInitFW(handle, &block), ISCSI_DATA_UNDERRUN);
    EXPECT_EQ(SDSetHBAAlias(handle, "alias"), ISCSI_DATA_UNDERRUN);
    EXPECT_EQ(SDSetBootcodeInfo(handle, &boot), ISCSI_DATA_UNDERRUN);
    EXPECT_TRUE(flash_writes().empty());
}
