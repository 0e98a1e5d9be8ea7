// Texts and records as a host or an adapter may give them.
#include <gtest/gtest.h>

#include "base/checksum.h"
#include "iscsimgr/ground/host_queries.h"
#include "iscsimgr/ground/slot_models.h"
#include "iscsimgr/records/address.h"
#include "iscsimgr/records/boot_code.h"
#include "iscsimgr/records/vpd.h"

#include "tests/support/iscsi_images.h"

using namespace iscsi;
using namespace std::literals;

namespace {
RawVpd vpd_with(std::string_view fields) {
    RawVpd vpd{};
    base::store_text(vpd, 0, "\x82\x04\0Card\x90"sv);
    base::store_le16(vpd, 8, static_cast<u16>(fields.size()));
    base::store_text(vpd, 10, std::string(fields) + '\x78');
    return vpd;
}
}  // namespace

TEST(IscsiHost, UptimeLines) {
    const std::pair<const char*, std::optional<u64>> kCases[] = {
        {" 10:14:01 up 3 days,  2:05,  1 user,  load average: 0.00", 3 * 86400 + 7500},
        {" 10:14:01 up 1 day, 17 min,  0 users", 86400 + 17 * 60},
        {" 10:14:01 up  4:00,  2 users", 4 * 3600},
        {" 10:14:01 up 9 min,  1 user", 540},
        {"command not found", std::nullopt},
    };
    for (const auto& [line, seconds] : kCases) EXPECT_EQ(seconds_up(line), seconds) << line;
}

TEST(IscsiHost, DriverVersionsAsNumbers) {
    const std::pair<const char*, u32> kCases[] = {
        {"5.01.03", 50103}, {"5.04.01.03-d1", 50401}, {"3.2", 30200}, {"", 0}};
    for (const auto& [text, number] : kCases) EXPECT_EQ(cvutil_GetDriverVersion(text), number) << text;
}

TEST(IscsiAddress, AServerMustBeAHostOfThePortsNetwork) {
    const auto ip = [](u8 a, u8 b, u8 c, u8 d) { return IscsiIpAddress{{a, b, c, d}, ISCSI_IPV4, {}}; };
    const IscsiIpAddress port = ip(10, 1, 2, 3), mask = ip(255, 255, 252, 0);
    const struct {
        IscsiIpAddress candidate;
        bool anywhere, in_network;
    } kCases[] = {
        {ip(10, 1, 3, 9), true, true},  {ip(10, 1, 4, 9), true, false},    {ip(10, 1, 0, 0), true, false},
        {ip(0, 0, 0, 0), false, false}, {ip(10, 1, 2, 255), false, false},
    };
    for (const auto& row : kCases) {
        SCOPED_TRACE(&row - kCases);
        EXPECT_EQ(cvutil_IsIPv4AddressValid(port, mask, row.candidate, false) == ISCSI_OK, row.anywhere);
        EXPECT_EQ(cvutil_IsIPv4AddressValid(port, mask, row.candidate, true) == ISCSI_OK, row.in_network);
    }
}

TEST(IscsiVpd, ThePackageVersionHasThreeSources) {
    const std::pair<std::string_view, const char*> kCases[] = {
        {"V9\006010203RM\006040506", "04.05.06"},
        {"V9\006010203", "01.02.03"},
        {"VB\013FFV02.14.07", "02.14.07"},
        {"VW\013FFV02.14.07", "00.00.00"},
        {"RM\040"
         "01234567890123456789012345678901",
         "00.00.00"},
    };
    for (const auto& [fields, version] : kCases)
        EXPECT_EQ(flash_package_version(vpd_with(fields)), version) << fields;
}

TEST(IscsiVpd, DamagedDataGiveWhatTheyCan) {
    const auto list = std::make_unique<_cvfu_vpd_info>();
    RawVpd vpd = vpd_with("PN\003abcSN\002z9");
    vpd[12] = 200;  // the walk jumps over the serial number
    ASSERT_EQ(list_vpd(vpd, *list), ISCSI_OK);
    ASSERT_EQ(list->NumEntries, 3);
    EXPECT_EQ(base::field_text(list->Entries[2].FieldData), "z9");
    EXPECT_STREQ(list->Entries[2].Description, "Serial Number");

    std::ranges::replace(vpd, 0x78, 0);
    EXPECT_EQ(list_vpd(vpd, *list), ISCSI_VPD_CORRUPT);
    vpd.fill(0xFF);
    EXPECT_EQ(list_vpd(vpd, *list), ISCSI_FAILED);
}

TEST(IscsiVpd, TheChecksumEndsBehindItsKeyword) {
    RawVpd vpd = vpd_with("SN\003RV1RV\001\0YA\001q"sv);
    EXPECT_EQ(VerifyVpdChecksum(vpd), ISCSI_VPD_BAD_CHECKSUM);
    vpd[19] -= base::sum8(std::span(vpd).first(20));
    EXPECT_EQ(VerifyVpdChecksum(vpd), ISCSI_OK);
    EXPECT_EQ(VerifyVpdChecksum(vpd_with("PN\001a")), ISCSI_VPD_CORRUPT);
}

TEST(IscsiBootCode, MezzanineBoardsAndThe7630GetTheirNames) {
    const struct {
        BootCodeTarget adapter;
        const char* name;
    } kCases[] = {
        {{ISCSI_MODEL_7620, 0xC04A, 1, "VKA7620"}, ""},
        {{ISCSI_MODEL_7620, 0xC04A, 4, "VKA7620"}, "VMC"},
        {{ISCSI_MODEL_7630, 0x1234, 1, "VKA7630"}, "VKA7630"},
    };
    for (const auto& [adapter, name] : kCases) {
        std::vector<u8> file = support::iscsi_boot_code(ISCSI_MODEL_7620, 1024);
        ASSERT_EQ(fit_boot_code(file, adapter), ISCSI_OK);
        EXPECT_EQ(base::text_at(file, 48 + 32, 16), name);
        EXPECT_EQ(base::load_le16(file, 32), adapter.subsystem_vendor);
        for (std::size_t image : {0, 1024})
            EXPECT_EQ(cvutil_bootCodeCheckSum(std::span(file).subspan(image)), ISCSI_OK);
    }
}

TEST(IscsiBootCode, TwoFaultsDoNotMakeUpForEachOther) {
    std::vector<u8> file = support::iscsi_boot_code(ISCSI_MODEL_7620, 1024);
    ++file[500], --file[1500];
    EXPECT_EQ(fit_boot_code(file, {ISCSI_MODEL_7620, 0xC04A, 1, ""}), ISCSI_BAD_BOOT_CHECKSUM);
}

TEST(IscsiSlots, TellTheirGeneration) {
    constexpr u32 kHandle = 7;
    EXPECT_EQ(UtilGetModelFromTDRDevice(kHandle), std::nullopt);
    EXPECT_TRUE(UtilIsiSCSIGen2TDRChipSupported(kHandle));
    Slot& port = globalDevice()[3];
    port.isTDRAPIMode = true;
    port.TDRHandle = kHandle;
    const std::pair<u32, bool> kIsFirst[] = {
        {kUnknownModel, false}, {ISCSI_MODEL_7630, true}, {ISCSI_MODEL_9320, false}};
    for (const auto& [model, is_first] : kIsFirst) {
        port.hbaModel = model;
        EXPECT_EQ(cvutil_IsCV7xxxCard(port), is_first) << model;
        EXPECT_EQ(UtilIsiSCSIGen2TDRChipSupported(kHandle), !is_first) << model;
    }
    port = {};
}

TEST(IscsiProductData, ANewVersionFieldIsOnlyForDataThatHaveOne) {
    EXPECT_EQ(cvutil_UpdateVPDEmbeddedFlashPackageVersion(vpd_with("VB\013FFV01.00.03"), "021407"),
              "FFV02.14.07");
    EXPECT_EQ(cvutil_UpdateVPDEmbeddedFlashPackageVersion(vpd_with("RM\006010003"), "021407"), std::nullopt);
}
