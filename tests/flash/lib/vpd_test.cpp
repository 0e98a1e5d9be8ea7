// Vital product data: keywords, checksum, the versions that an update leaves there.
#include "flash/lib/vpd.h"

#include <gtest/gtest.h>

#include "base/checksum.h"
#include "tests/flash/lib/flash_adapter.h"

namespace {

bool is_balanced(base::Bytes vpd) { return base::sum8(vpd.first(*base::find(vpd, "RV") + 4)) == 0; }

CVFU_STATUS set(std::vector<u8>& vpd, const char* name, std::string text) {
    return cvfuUpdateVpdField(vpd.data(), static_cast<int>(vpd.size()), name, text.data(),
                              static_cast<int>(text.size()));
}

}  // namespace

TEST(Vpd, KeywordsKeepTheirLength) {
    std::vector<u8> vpd = build_vpd({{"PN", "HD8310405"}, {"SN", "RFD0112A00001"}});
    EXPECT_EQ(set(vpd, "SN", "RFD0112A000012"), CVFU_VPD_READ);
    EXPECT_EQ(set(vpd, "XY", "1"), CVFU_VPD_READ);
    EXPECT_EQ(keyword(vpd, "SN"), "RFD0112A00001");
    EXPECT_EQ(set(vpd, "SN", "AFE1234B56789"), 0);
    EXPECT_EQ(keyword(vpd, "SN"), "AFE1234B56789");
    EXPECT_TRUE(is_balanced(vpd));
}

TEST(Vpd, LengthsThatLeadOutsideAreRefused) {
    const std::vector<u8> good = build_vpd({{"SN", "RFD0112A00001"}, {"EC", "A1"}}, 96);
    ASSERT_EQ(good[28], 0x90);
    const struct {
        std::size_t at;
        u8 value;
        CVFU_STATUS status;
    } faults[] = {
        {1, 0xFF, CVFU_VPD_INVALID},   // the name
        {29, 0xFF, CVFU_VPD_INVALID},  // the keywords
        {33, 0xFF, CVFU_VPD_INVALID},  // one keyword
        {49, 0xFF, CVFU_VPD_INVALID},  // the next one
        {0, 0, CVFU_VPD_INVALID},      // no start
        {52, 'X', CVFU_VPD_CORRUPT},   // no checksum
    };
    for (const auto& fault : faults) {
        std::vector<u8> vpd = good;
        vpd[fault.at] = fault.value;
        EXPECT_EQ(set(vpd, "SN", "AFE1234B56789"), fault.status) << fault.at;
        _cvfu_vpd_info info;  // reads what it can
        cvfuGetVPDInfoFromBuf(vpd.data(), static_cast<u32>(vpd.size()), &info);
    }
}

TEST(Vpd, TheChecksumHasItsOwnByte) {
    Keywords keywords = {{"SN", "RFD0112A00001"}, {"YA", "four"}};
    std::vector<u8> vpd = build_vpd(keywords);
    const std::size_t length = 29, checksum = *base::find(vpd, "RV") + 3;
    // The reserved bytes behind it may lie outside the part; the byte itself may not.
    const u8 end = vpd[checksum + 1];
    vpd[checksum - 1] = 2;
    EXPECT_EQ(set(vpd, "SN", "AFE1234B56789"), 0);
    EXPECT_TRUE(is_balanced(vpd));
    EXPECT_EQ(vpd[checksum + 1], end);
    --vpd[length];
    EXPECT_EQ(set(vpd, "SN", "AFE1234B56789"), CVFU_VPD_CORRUPT);
    // Without any byte of its own there is none.
    vpd = build_vpd(keywords);
    vpd[checksum - 1] = 0;
    EXPECT_EQ(set(vpd, "SN", "AFE1234B56789"), CVFU_VPD_CORRUPT);
    EXPECT_EQ(vpd[checksum + 1], end);
}

TEST(Vpd, AnUpdateRenewsTheVersionsThatTheBoardKeeps) {
    MultibootVersions versions = {};
    versions.NewEFIVersionMajor = 2;
    versions.NewRiscFwVersionMajor = 100;
    versions.NewFCoEBiosVersionMajor = 3;
    versions.NewBiosVersionMajor = 4;
    versions.NewMultibootVersionMinor = 7;
    bool engine = FLASH_ENGINE_VARIANT;
    const struct {
        u16 device;
        Keywords before;
        CVFU_STATUS status;
        Keywords after;
    } cases[] = {
        {0x9120,
         {{"V1", "01.01"}, {"V4", "01.01"}, {"RM", "010101"}},
         0,
         {{"V1", "02.00"}, {"V4", engine ? "04.00" : "03.00"}, {"RM", "000700"}}},
        {0x6110,
         {{"V3", "001.001.001"}, {"V4", "01.01"}, {"V9", "010101"}},
         0,
         {{"V3", "100.000.000"}, {"V4", "04.00"}, {"V9", "000700"}}},
        {0x9120, {{"VB", "FFV01.01.01"}}, 0, {{"VB", "FFV00.07.00"}}},
        {0x9120, {{"V1", "01.01"}, {"V9", "010101"}}, CVFU_VPD_INVALID, {{"V1", "01.01"}, {"V9", "010101"}}},
        {0x9120, {{"V5", "FFV01.01.01"}}, CVFU_VPD_INVALID, {{"V5", "FFV01.01.01"}}},
    };
    for (const auto& c : cases) {
        FlashAdapter adapter(c.device);
        adapter.give(0x81, build_vpd(c.before));
        EXPECT_EQ(cvfuUpdateAndRestoreR7VVPD(&adapter, 0, c.device, &versions, 0x400), c.status);
        EXPECT_EQ(adapter.written().size(), c.status ? 0u : 1u);
        EXPECT_TRUE(is_balanced(adapter.regions[0x81]));
        for (const auto& [name, text] : c.after) EXPECT_EQ(keyword(adapter.regions[0x81], name), text);
    }
    FlashAdapter adapter(0x9120);
    std::fill(adapter.regions[0x81].begin(), adapter.regions[0x81].end(), u8{0});
    EXPECT_EQ(cvfuUpdateAndRestoreR7VVPD(&adapter, 0, 0x9120, &versions, 0x400), CVFU_VPD_BLANK);
    EXPECT_EQ(cvfuUpdateR7VVpdRegion(&adapter, 0, 0x9120, &versions, 0x71, 0x400, nullptr),
              CVFU_FLASH_DIFFERS);
    EXPECT_EQ(cvfuUpdateAndRestoreR7VVPD(&adapter, 0, 0x9120, &versions, 0x100),
              CVFU_FAILED);  // shorter than the region
}

TEST(Vpd, IsReadIntoARecord) {
    Keywords many = {{"SN", "RFD0112A00001"}, {"VB", "FFV10.20.30"}};
    std::vector<u8> vpd = build_vpd(many);
    _cvfu_vpd_info info;
    ASSERT_EQ(cvfuGetVPDInfoFromBuf(vpd.data(), static_cast<u32>(vpd.size()), &info), 0);
    const Keywords expected = {{"00", "Converged network adapter"},
                               {"SN", "RFD0112A00001"},
                               {"VB", "FFV10.20.30"},
                               {"RV", ""},
                               {"RM", "102030"}};
    Keywords read;
    for (u32 i = 0; i < info.NumEntries; ++i)
        read.emplace_back(info.Entries[i].Tag, base::field_text(info.Entries[i].FieldData));
    read[3].second.clear();  // the checksum
    EXPECT_EQ(read, expected);
    EXPECT_STREQ(info.Entries[1].Description, "Serial Number");

    for (int i = 0; i < 40; ++i) many.push_back({"Y" + std::string(1, static_cast<char>('A' + i % 26)), "x"});
    vpd = build_vpd(many);
    ASSERT_EQ(cvfuGetVPDInfoFromBuf(vpd.data(), static_cast<u32>(vpd.size()), &info), 0);
    EXPECT_EQ(info.NumEntries, 30u);
}

TEST(Vpd, ALastKeywordWithoutDataIsListed) {
    const u8 vpd[] = {0x82, 1, 0, 'A', 0x90, 7, 0, 'S', 'N', 1, '7', 'Y', 'A', 0, 0x78};
    _cvfu_vpd_info info;
    ASSERT_EQ(cvfuGetVPDInfoFromBuf(vpd, sizeof vpd, &info), 0);
    ASSERT_EQ(info.NumEntries, 3u);
    EXPECT_STREQ(info.Entries[2].Tag, "YA");
}
