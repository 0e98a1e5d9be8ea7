/*
 * Checks firmware images given as hex text, from line parsing to the check of the finished bytes,
 * and the display of a transceiver's saved 512-byte data. Hex lines are gathered into 64-byte
 * blocks, and a block becomes a 68-byte record: three head bytes, the data and a checksum. The
 * converter's output goes straight on to the validator. The display test alters one image step by
 * step and shows it through a file, so its checks depend on their order.
 */
#include "base/transceiver.h"
#include "base/cli_status.h"
#include "base/file.h"
#include "fc/nvram/phy/hex_file.h"
#include "hbacli/nvram.h"
#include "tests/fc/nvram/fixture.h"
#include "tests/support/phy_firmware.h"

namespace {
std::string half(u16 address, std::size_t bytes = 32) { return hex_line(address, std::vector<u8>(bytes, 1)); }
}  // namespace

// The block number is the address divided by 64: 0x4080 gives 0x102, hence the head 06 01 02.
// Bytes that no line fills become FF. The checksum is the low byte of number plus data, without
// the leading 06: 32 ones and 32 times FF make 0x2000, and block 1 adds 1, so 01; 64 ones in block
// 1 give 0x41.
TEST(PhyFirmware, LinesBecomeRecordsOnlyWhereEachByteLandsAtItsAddress) {
    std::string wrong_sum = half(0x40);
    // Changed after the line was built, so the digits stay readable but no longer fit the line's
    // checksum.
    wrong_sum[10] = '2';
    const struct {
        std::string text;
        int status;
        std::string records;  // the head of each, and its end
    } cases[] = {
        {half(0x40) + half(0x60) + kLastHexLine, kSuccess, "060001..0141 "},
        {half(0x40) + half(0x4080) + half(0x40A0, 8) + kLastHexLine, kSuccess, "060001..FF01 060102..FF13 "},
        {half(0x40, 64) + kLastHexLine, kSuccess, "060001..0141 "},
        {hex_line(0x40, std::vector<u8>(64, 1), 2) + kLastHexLine, kSuccess, "060001..0141 "},
        {half(0x40), kSuccess, ""},
        {half(0x40) + half(0x60), kEdcRecordInvalid, ""},
        {half(0x60) + kLastHexLine, kEdcRecordInvalid, ""},
        {half(0x40, 16) + half(0x50, 16) + kLastHexLine, kEdcRecordInvalid, ""},
        {half(0x40, 16) + half(0x60) + kLastHexLine, kEdcRecordInvalid, ""},
        {half(0x40) + half(0x60, 33) + kLastHexLine, kEdcRecordInvalid, ""},
        {half(0x40, 64) + hex_line(0, {0, 1}, 4) + kLastHexLine, kEdcRecordInvalid, ""},
        {half(0x40, 64) + kLastHexLine + half(0x80, 64), kEdcRecordInvalid, ""},
        {half(0x40).substr(2) + kLastHexLine, kEdcRecordInvalid, ""},
        {wrong_sum + kLastHexLine, kEdcChecksumInvalid, ""},
    };
    for (const auto& c : cases) {
        std::vector<EdcImageRecord> records;
        EXPECT_EQ(read_edc_records(c.text, records), c.status) << c.text;
        std::string found;
        for (base::Bytes record : records)
            found += base::hex_pairs(record.first(3), "") + ".." + base::hex_pairs(record.last(2), "") + " ";
        EXPECT_EQ(found, c.records) << c.text;
    }
}

TEST(PhyFirmware, TheConverterShowsAndWritesWhatItCanRead) {
    std::string text = half(0x40) + "no line\n" + kLastHexLine;
    std::array<u8, 100> written{};
    std::FILE *in = fmemopen(text.data(), text.size(), "r"),
              *out = fmemopen(written.data(), written.size(), "w");
    testing::internal::CaptureStdout();
    EXPECT_EQ(parsefile(out, in), kSuccess);
    std::string ones;
    for (int i = 0; i < 32; ++i) ones += "01";
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              " 06 0001 -> " + ones + "\n          * " + std::string(64, 'F') + " += 01\n-\n");
    EXPECT_EQ(std::ftell(out), 68);
    std::fclose(in);
    // Output may sit in the stream's buffer until it is closed, so this must come before the array
    // is validated.
    std::fclose(out);
    EXPECT_EQ(ValidateSFPBuffer(base::Bytes(written).first(68)), kSuccess);
    // 100 bytes are no whole number of 68-byte records.
    EXPECT_EQ(ValidateSFPBuffer(written), kEdcSizeInvalid);
    // Index 5 is the third data byte after the three head bytes; 01 becomes 02, and the stored sum
    // is one short.
    ++written[5];
    EXPECT_EQ(ValidateSFPBuffer(base::Bytes(written).first(68)), kEdcChecksumInvalid);
}

TEST_F(NvramCommands, ASavedTransceiverIsShownWithItsCalibration) {
    machine.only({"card4"});
    SDMDevice& fc = port(0);
    command.bSilent = false;
    base::transceiver::Image image{};
    ASSERT_EQ(SDGetSFPData(fc.DeviceHandle, 0, image.data(), 512), SDM_OK);
    // Padded to sixteen characters; the markup characters must come out escaped in the XML below.
    base::store_text(image, 20, "<A&B>           ");
    for (auto [offset, word] : {std::pair{352, 0x5500}, {344, 0}, {332, 0x0180}, {360, 300}})
        base::store_be16(image, offset, word);
    auto shown = [&](base::Bytes content, bool details, int status = kSuccess) {
        base::file::replace(file, content);
        testing::internal::CaptureStdout();
        EXPECT_EQ(DisplayOpticalTransDiagCurrentHBA(&fc, file.c_str(), details), status);
        return testing::internal::GetCapturedStdout();
    };
    auto holds = [](const std::string& page, const char* text) { return page.find(text) != page.npos; };

    EXPECT_PRED2(holds, shown(image, false),
                 "        Value      85.00         3.30       10.80      0.5600      0.0300\n"
                 "       Status    Warning       Normal      Normal      Normal       Fault\n");
    EXPECT_PRED2(holds, shown(base::Bytes(image).first(511), true, kFileSizeIncorrect),
                 "Invalid DMI buffer size");
    // With this byte cleared the page has no temperature, though the measured words are still in
    // the image.
    image[92] = 0;
    EXPECT_FALSE(holds(shown(image, false), "Temperature"));
    command.bXmlOutPut = true;
    for (bool details : {false, true}) EXPECT_PRED2(holds, shown(image, details), ">&lt;A&amp;B&gt; ");
}
