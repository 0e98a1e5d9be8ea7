/*
 * Runs the low-level VPD functions on one small image in memory: four printers with different
 * views of it, the parser that rewrites version texts in place, and the reader of the serial
 * number. Cut copies of the image show that a printer stops at the given size and not at the
 * lengths inside the data. A last test checks the checksum function against a simulated port.
 */
#include <gtest/gtest.h>

#include "hbacli/vpd.h"
#include "tests/support/ports.h"

using namespace std::string_literals;

namespace {
// The second length, 0x16, is 22: the keywords take 5 + 8 + 5 + 4 bytes. They start at offset 10,
// and the closing 0x78 is byte 32.
const std::string kImage = "\x82\4\0Card\x90\x16\0SN\2ABV1\5 2. 3V3\2 1RV\1\x42\x78"s;

std::string printed(void (*print)(const uint8_t*, int), const std::string& image) {
    testing::internal::CaptureStdout();
    print(base::bytes_of(image).data(), static_cast<int>(image.size()));
    return testing::internal::GetCapturedStdout();
}
}  // namespace

TEST(VpdTools, EachPrinterHasItsViewAndStaysInsideTheImage) {
    const std::string& image = kImage;
    EXPECT_EQ(printed(DumpVpd, image.substr(0, 17)),
              "82 04 00 43 61 72 64 90 16 00 53 4E 02 41 42 56\n31 \n");
    EXPECT_EQ(printed(printTags, image), " 0x82  0004\n 0x90  0016\n 0x78\n");
    EXPECT_EQ(
        printed(printVdp2, image),
        " 0x82  \"Card\"\n 0x90\n \"SN\"  \"AB\"\n \"V1\"  \" 2. 3\"\n \"V3\"  \" 1\"\n \"RV\"  42\n 0x78\n");
    // 25 bytes end between the name V3 and its length byte, so V3 is dropped although the 0x90 tag
    // still promises 22 bytes.
    EXPECT_EQ(printed(printVdp, image.substr(0, 25)),
              "Product Identifier             : Card\nSerial Number                  : AB\n"
              "EFI Driver Version             : 2. 3\n");
}

TEST(VpdTools, VersionsAreNormalisedWithinTheirLength) {
    std::vector<u8> image(kImage.begin(), kImage.end());
    const int size = static_cast<int>(image.size());
    EXPECT_EQ(parseVPD(image.data(), size), 0);
    // Blanks become zeros without a change of length: " 2. 3" turns into "02.03", " 1" into "01".
    // Octal escapes are written with three digits here because digits follow them.
    EXPECT_EQ(base::text_at(image, 15, 15), "V1\00502.03V3\00201RV");
    char serial[8] = "";
    EXPECT_EQ(getSerialNoFromVPD(image.data(), size, serial, sizeof serial), 0);
    EXPECT_STREQ(serial, "AB");
    image[10] = 'Z';
    EXPECT_EQ(parseVPD(image.data(), size), 160);
}

using VpdOfPorts = WithPorts;

TEST_F(VpdOfPorts, TheChecksumIsThatOfAFreshRead) {
    machine.only({"card4"});
    SDMDevice& fc = port(0);
    EXPECT_EQ(checkVpdCheckSum(&fc), 0);
    // The first check succeeded, so 164 can only come from reading the port again.
    machine.fault("SDGetVpd", "fc4", SDM_MAILBOX_FAILED);
    EXPECT_EQ(checkVpdCheckSum(&fc), 164);
}
