#include <gtest/gtest.h>

#include "base/names.h"
#include "port/templates/writer.h"

namespace {
constexpr KeyWords kKeys[] = {{"checksum", FieldKey::Checksum}, {"serial number", FieldKey::SerialNumber}};
constexpr Dialect kDecimal{Dialect::Radix::Decimal, kKeys}, kHex{Dialect::Radix::Hexadecimal, kKeys};

std::string image_of(const std::string& text, const Dialect& dialect) {
    const Template file(text, dialect);
    std::vector<u8> image(std::min<u64>(file.image_size(), 8), 0xEE);
    return file.fill(image) ? base::hex_pairs(image, " ") : "refused";
}
}  // namespace

TEST(Template, FieldsFollowEachOtherLowestBitFirst) {
    const struct {
        const Dialect& dialect;
        std::string text, image;
    } cases[] = {
        {kDecimal, "Hard loop [0-1] = 1\nReserved [0-127] = 0\r\n Frame size [0-65535] = 2048", "01 00 08"},
        {kDecimal, "; Option [0-255] = 1\n\n[0-255]=1\nno bracket = 12\nNo width [7] = 3\n", ""},
        {kDecimal, "Option [0-255] = 300\nOption [0-255] = -2 ; two 3\n", "2C FE"},
        {kDecimal, "Text [\"3\"] = \"ABC\"\nText [\"4\"] = \"ABC\"\n", "41 42 43 00 00 00 00"},
        {kDecimal, "Text [\"3\"] = \"A;B\" ; \"ABC\"\n", "41 3B 42"},
        {kDecimal, "Option [0-255] = \n", "refused"},
        {kDecimal, "Option [0-255] = on1\n", "refused"},
        {kDecimal, "Size [0-65535] = 1024; was 2,048\r\nSize [0-65535] = +2\tor 2O\r\n", "00 04 02 00"},
        {kDecimal, "Size [0-65535] = 0x800\n", "refused"},
        {kDecimal, "Size [0-65535] = 2,048\n", "refused"},
        {kDecimal, "Size [0-65535] = 2O48\n", "refused"},
        {kDecimal, "Text [\"9\"] = \"too long!\"\n", "refused"},
        {kHex, "Low [0-Fh] = 1F1\nHigh [0-8] = 2\nByte [0-FFH] = 0xABh\n", "21 AB"},
        {kHex, "Low [0-Fh] = 1\nWord [0-FFFFFFFFh] = CABA 3821\nHigh [0-Fh] = 5\nOpen [0-1] = 1\n",
         "11 82 A3 AB 5C"},
        {kHex, "; " + std::string(300, '.') + " [0-FFh] = 1\n", ""},
        {kHex, "Nothing [0-0] = 0\n", "refused"},
        {kHex, "Typing [0-FFh] = 1G2\n", "refused"},
        {kHex, "Remark [0-FFh] = 5 ; reserved\nRemark [0-FFh] = 6h;=7\n", "05 06"},
        {kHex, "Remark [0-FFh] = ; reserved\n", "refused"},
    };
    for (const auto& c : cases) EXPECT_EQ(image_of(c.text, c.dialect), c.image) << c.text;
}

TEST(Template, OnlyNvramFilesMindTheCaseOfKeys) {
    const std::string text = "Filler [0-255] = 0\nCHECKSUM of serial number [0-255] = 0\n";
    EXPECT_EQ(Template(text, kDecimal).find(FieldKey::Checksum), nullptr);
    const Template hex(text, kHex);
    ASSERT_NE(hex.find(FieldKey::Checksum), nullptr);
    EXPECT_EQ(hex.find(FieldKey::Checksum)->offset, 1u);
}

TEST(Template, AFieldHasItsKeyByItsNameAlone) {
    for (const char* other :
         {"Size [0-65535] = 1024 ; serial number 5\n", "Size [0-65535] = 1024 serial number\n",
          "Model [\"16\"] = \"A; serial number\"\n"}) {
        const Template file(std::string(other) + "A serial number [0-255] = 7 ; checksum\n", kDecimal);
        EXPECT_EQ(file.find(FieldKey::SerialNumber), &file.lines()[1]) << other;
    }
}

TEST(Template, TheWriterFillsInWhatTheImageHolds) {
    const std::vector<u8> image = {0x21, 0x38, 0xBA, 0xCA, 'A', 7, 'B', 0, 'C'};
    const std::string text =
        "  ; head\n\n Low [0-15]=0 ; x\nRest [0-268435455] = 0\nA [\"3\"] = \"\"\nB [\"2\"] = \"\"\n";
    EXPECT_EQ(text_of({text, kDecimal}, image).text,
              "  ; head\n\n Low [0-15]= 1\r\nRest [0-268435455] = 212575106\r\nA [\"3\"] = \"A B\"\r\nB "
              "[\"2\"] = \"  \"\r\n");
    EXPECT_EQ(text_of({" ; head\nSignature [0-FFFFFFFFh] = 0\n", kHex}, image).text,
              "; head\nSignature [0-FFFFFFFFh] = CABA3821\r\n");

    for (const char* line :
         {"Bounds [5-5] = 0\n", "Value [0-FFh] =\n", "no field at all\n", "Long [\"10\"] = \"\"\n"})
        EXPECT_NE(text_of({line, kHex}, image).invalid, nullptr) << line;
}
