// What each model tells of itself, the same over both routes.
#include "base/flash_regions.h"
#include "base/names.h"

#include "tests/iscsimgr/support/host.h"

namespace {
std::string mac_text(const u8 (&mac)[6]) { return base::to_text(base::Mac(mac)); }

std::string keyword(const _cvfu_vpd_info& list, std::string_view tag) {
    for (const _cvfu_vpd_entry& entry : std::span(list.Entries, list.NumEntries))
        if (entry.Tag == tag) return base::field_text(entry.FieldData);
    return "(none)";
}
}  // namespace

TEST_P(BothRoutes, EachModelTellsWhatItIs) {
    const struct {
        IscsiPort port;
        std::string portal_model, board, chip_type, firmware, boot_code;
        u16 device, speed, entries;
    } kCases[] = {
        {k7610, "7610", "VKA7610", "7610", "3.0.1.49", "1.15.0.0", 0x7610, 0x1400, 1},
        {k7620, "7620", "VKA7620", "7620", "4.0.0.6", "1.15.0.0", 0x7620, 0x1400, 0},
        {k7630, "7630", "VKA7630", "7630", "4.4.14.2", "1.15.0.0", 0x7630, 0x1400, 0},
        {k9320, "VKE9320", "VKE9320", "9310", "4.20.3", "02.14.06", 0x9125, 0x1800, 1},
        {k9410, "VKE9410", "VKE9410", "9415", "5.8.11", "02.14.06", 0x9140, 0x1800, 0},
        {k9520, "VKE9520", "VKE9520", "9515", "6.1.9", "02.14.06", 0x9155, 0x1800, 0},
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(row.port.record);
        const u32 handle = open(row.port);
        u32 model = 0;
        EXPECT_EQ(SDGetHBAModel(handle, &model), ISCSI_OK);
        EXPECT_EQ(model, row.port.model);

        HbaPortalProperty portal;
        ASSERT_EQ(SDGetHbaDevicePortalPropertyiSCSI(handle, 5, &portal), ISCSI_OK);
        EXPECT_EQ(portal.Model, row.portal_model);
        EXPECT_EQ(portal.SerialNumber, machine.get(row.port.card, "serial"));
        EXPECT_EQ(mac_text(portal.MacAddr), machine.get(row.port.record, "mac"));
        EXPECT_STREQ(portal.Manufacturer, "Corvane Corporation");
        EXPECT_EQ(portal.FWVersion, row.firmware);
        EXPECT_EQ(portal.OptRomVersion, row.boot_code);
        EXPECT_EQ(base::field_text(portal.ISCSIVersion), "1.00");
        EXPECT_EQ(portal.DDBEntryCount, row.entries);
        EXPECT_EQ(std::tuple(portal.fwState, portal.dhcpState, portal.linkStatus, portal.flwDupLSpeed),
                  std::tuple(0, 2, ISCSI_LINK_UP, row.speed));

        HbaChipProperty chip{};
        ASSERT_EQ(SDGetHbaDeviceChipPropertyiSCSI(handle, &chip), ISCSI_OK);
        EXPECT_EQ(std::tuple(chip.VendorID, chip.DeviceID, chip.SubVendorID),
                  std::tuple(0xC04A, row.device, 0xC04A));
        EXPECT_EQ(chip.BoardType, row.board);
        EXPECT_EQ(chip.BoardName, row.board);
        EXPECT_EQ(chip.ChipType, row.chip_type);

        HbaDriverProperty driver;
        ASSERT_EQ(SDGetHbaDeviceDriverPropertyiSCSI(handle, &driver), ISCSI_OK);
        EXPECT_STREQ(driver.Version, "5.04.01.03");
        EXPECT_EQ(driver.driverWords128[1], 512);
        EXPECT_EQ(driver.isLowLevel, by_library());
    }
}

TEST_P(BothRoutes, EachPortKnowsItsPlaceOnTheCard) {
    for (u32 instance = 0; instance <= 10; ++instance) {
        const std::string record = "iscsi" + std::to_string(instance);
        SCOPED_TRACE(record);
        const u32 handle = open(instance);
        HbaNodeProperty node;
        ASSERT_EQ(SDGetHbaDeviceNodePropertyiSCSI(handle, &node), ISCSI_OK);
        EXPECT_EQ(std::to_string(node.PhysicalPort), machine.get(record, "port"));
        EXPECT_EQ(std::to_string(node.PciFunction), machine.get(record, "function"));
        EXPECT_EQ(node.PhysicalPortCount, instance == 0 ? 1 : 2);
        EXPECT_EQ(node.HostName, "host" + machine.get(record, "hostno"));
        EXPECT_EQ(node.iSCSIName, machine.get(record, "name"));

        u8 mac[6], network[6];
        ASSERT_EQ(SDGetiSCSIMac(handle, mac), ISCSI_OK);
        EXPECT_EQ(mac_text(mac), machine.get(record, "mac"));
        if (instance >= k9320.instance) {
            EXPECT_EQ(SDGetNetworkMac(handle, 0, network), by_route(ISCSI_FAILED, ISCSI_WRONG_MODEL));
            continue;
        }
        mac[5] -= instance == 0 ? 0 : 1;
        for (i32 named : {-1, i32{node.PhysicalPort}}) {
            ASSERT_EQ(SDGetNetworkMac(handle, named, network), ISCSI_OK);
            EXPECT_EQ(mac_text(network), mac_text(mac)) << named;
        }
    }
}

TEST_P(BothRoutes, WithoutItsBoardRecordAPortHasTheNumbersOfItsOpenOrNone) {
    const u32 known = open(k9410.instance + 1);
    machine.fault(by_route("mbox:0x78", "TDRHBAGetSysInfo"), "", 1, 1, 0);
    HbaNodeProperty node;
    ASSERT_EQ(SDGetHbaDeviceNodePropertyiSCSI(known, &node), ISCSI_OK);
    EXPECT_EQ(std::tuple(node.PhysicalPort, node.PhysicalPortCount), std::tuple(1, 2));
    EXPECT_EQ(std::to_string(node.PciFunction), machine.get("iscsi8", "function"));
    EXPECT_NE(SDGetHbaDeviceNodePropertyiSCSI(open(k9410), &node), ISCSI_OK);
}

TEST_P(BothRoutes, ALinkThatIsDownHasNoSpeed) {
    machine.set("iscsi4", "state", "0xFF");
    machine.set("iscsi4", "dhcp", "1");
    FWSTATEPROPS state;
    ASSERT_EQ(SDGetHbaFWStateProps(open(4), &state), ISCSI_OK);
    EXPECT_EQ(std::tuple(state.fwState, state.dhcpState, state.linkStatus, state.flwDupLSpeed),
              std::tuple(0x4F, 0x0A, 0, 0));
    ASSERT_EQ(SDGetHbaFWStateProps(open(3), &state), ISCSI_OK);
    EXPECT_EQ(std::tuple(state.linkStatus, state.flwDupLSpeed), std::tuple(ISCSI_LINK_UP, 0x1400));
}

TEST_P(BothRoutes, ProductDataComeByTheCallOfTheirGeneration) {
    for (const IscsiPort& port : kOneOfEachModel) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        const std::string serial = machine.get(port.card, "serial");
        VpdInfoLegacy legacy = {ISCSI_VPD_SIGNATURE, {}, {}};
        _cvfu_vpd_info list;
        u8 raw[1024];
        char text[48], version[9];
        const u32 refusal = port.converged() ? ISCSI_OK : ISCSI_FAILED;
        EXPECT_EQ(SDGetVPDInfo(handle, &legacy), port.converged() ? ISCSI_FAILED : ISCSI_OK);
        EXPECT_EQ(SDGetVPDInfoV2(handle, &list), refusal);
        EXPECT_EQ(SDGetVPDInfoV2Raw(handle, raw), refusal);
        EXPECT_EQ(SDGetFlashImageVerV2(handle, version), refusal);
        EXPECT_EQ(SDGetFlashSerialNum_V2(handle, 5, text), port.converged() ? ISCSI_OK : ISCSI_WRONG_MODEL);
        EXPECT_TRUE(base::find(port.converged() ? base::Bytes(raw) : legacy.data, serial));
        if (!port.converged()) continue;
        EXPECT_EQ(keyword(list, "SN"), serial);
        EXPECT_STREQ(list.Entries[0].Description, "Description");
        EXPECT_EQ(text, serial.substr(0, 4));
        EXPECT_STREQ(version, "02.14.06");
    }
}

TEST_P(BothRoutes, AStoredTargetIsShownWithItsSession) {
    for (const IscsiPort& port : {k7610, k9320}) {
        const u32 handle = open(port);
        DiscNodeProperty node{};
        ASSERT_EQ(SDGetDiscNodePropertyiSCSI(handle, 0, 0, 0, &node), ISCSI_OK);
        EXPECT_STREQ(node.iscsiName, "iqn.2009-05.example.simstor:array1");
        EXPECT_EQ(node.scsiAddress[1], 0);
        DiscPortalProperty portal{};
        ASSERT_EQ(SDGetDiscPortalPropertyiSCSI(handle, 0, 0, 0, &portal), ISCSI_OK);
        EXPECT_EQ(base::load_be32(portal.address.address, 0), 0xC63364C8);
        EXPECT_EQ(portal.driverWord150, 3260);

        EXPECT_EQ(SDGetDiscNodePropertyiSCSI(handle, 0, 7, 0, &node), ISCSI_OK);  // a free id
        EXPECT_EQ(node.scsiAddress[1], 0xFFFF);
        EXPECT_EQ(SDGetDiscPortalPropertyiSCSI(handle, 0, 7, 0, &portal),
                  by_route(ISCSI_DEVICE_NOT_FOUND, 0x4000006Du));
    }
}

TEST_F(Iscsi, ThePortalPropertyKeepsDefaultsWhereALaterSourceFails) {
    const u32 handle = open(k7620);
    const struct {
        const char* call;
        u32 status;
        std::string model, manufacturer, boot_code;
    } kCases[] = {
        {"item:0x02", ISCSI_OK, "7620", "", ""},
        {"item:0x81", ISCSI_OK, "7620", "Corvane Corporation", ""},
        {"mbox:0x69", ISCSI_FAILED, "7620", "Corvane Corporation", "1.15.0.0"},
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(row.call);
        fault({{"call", row.call}, {"status", "11"}});
        HbaPortalProperty portal;
        EXPECT_EQ(SDGetHbaDevicePortalPropertyiSCSI(handle, 0, &portal), row.status);
        EXPECT_EQ(std::tuple(portal.Model, portal.Manufacturer, portal.OptRomVersion),
                  std::tie(row.model, row.manufacturer, row.boot_code));
        EXPECT_EQ(std::tuple(portal.fwState, portal.dhcpState, portal.linkStatus), std::tuple(4, 2, 0));
    }

    fault({{"call", "mbox:0x78"}, {"region", "0"}, {"status", "5"}, {"times", "0"}});
    u8 type[4] = {1};
    EXPECT_EQ(SDGetChipType(handle, type), ISCSI_FAILED);
    HbaChipProperty chip{};
    EXPECT_EQ(SDGetHbaDeviceChipPropertyiSCSI(handle, &chip), ISCSI_OK);
    EXPECT_STREQ(chip.ChipType, "N/A");
}

TEST_F(Iscsi, TheModelFollowsFromTheBoardsTextOrTheChipsId) {
    machine.set("iscsi1", "boardtext", "VKA7650");
    machine.set("iscsi2", "boardtext", "VKA7650");
    machine.set("iscsi7", "boardid", "0x31");
    u32 model = 0, type = 0;
    EXPECT_EQ(SDGetHBAModel(open(1), &model), ISCSI_OK);
    EXPECT_EQ(cvutil_GetHbaType(1, &type), ISCSI_OK);
    EXPECT_EQ(std::pair(model, type), std::pair(ISCSI_MODEL_7620, 0x7650u));
    HbaNodeProperty node;
    EXPECT_EQ(SDGetHbaDeviceNodePropertyiSCSI(1, &node), ISCSI_OK);
    EXPECT_EQ(node.PhysicalPortCount, 1);

    HbaPortalProperty portal;
    HbaChipProperty chip{};
    EXPECT_EQ(SDGetHbaDevicePortalPropertyiSCSI(open(7), 0, &portal), ISCSI_OK);
    EXPECT_EQ(SDGetHbaDeviceChipPropertyiSCSI(7, &chip), ISCSI_OK);
    EXPECT_STREQ(portal.Model, "VKH9410");
    EXPECT_STREQ(chip.BoardType, "VKE9410");
}

TEST_F(Iscsi, AnErasedRegionNamesNoBoardAndTakesNoNewSetting) {
    for (const IscsiPort& port : kConverged) {
        SCOPED_TRACE(port.record);
        const u32 handle = open(port);
        erase_region(port, kRegionBoardConfig);
        erase_region(port, kRegionDcbx0);
        HbaChipProperty chip{};
        ASSERT_EQ(SDGetHbaDeviceChipPropertyiSCSI(handle, &chip), ISCSI_OK);
        EXPECT_STREQ(chip.BoardName, chip.BoardType);
        DcbxConfig config{};
        EXPECT_EQ(SDSetiDCBXConfig(handle, &config), ISCSI_INVALID_INIT_DATA);
        if (port.model == ISCSI_MODEL_9320) continue;  // its shares add up to no whole
        config = got(SDGetiDCBXConfig, handle);
        EXPECT_EQ(SDSetiDCBXConfig(handle, &config), ISCSI_OK);
    }
    EXPECT_TRUE(flash_writes().empty());
}
