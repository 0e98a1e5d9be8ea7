#include "base/vpd.h"

#include <gtest/gtest.h>

#include "base/checksum.h"

using namespace base;
using namespace std::string_literals;

namespace {
// The items of an image as "name=text", the identifier without a name.
std::string items(const std::string& image) {
    std::string found;
    VpdWalk walk(bytes_of(image));
    while (auto item = walk.next()) {
        EXPECT_EQ(item->data.data(), bytes_of(image).data() + item->offset);
        found += std::string(item->name) + "=" + text_at(item->data, 0, item->data.size()) + " ";
    }
    return found;
}
}  // namespace

TEST(Vpd, WalksItemsAndStopsInsideTheImage) {
    const std::string head = "\x82\4\0Card\x90\7\0"s, serial = "SN\4ABCD"s;
    const std::pair<std::string, std::string> cases[] = {
        {head + serial + "\x91\5\0RW\2zz\x78PN\1x"s, "=Card SN=ABCD RW=zz "},
        {head + serial + "\0\0\0PN\1x\x78"s, "=Card SN=ABCD PN=x "},
        {head + serial, "=Card SN=ABCD "},        // no end tag
        {head + "SN\5ABCD"s, "=Card "},           // a text that reaches beyond the image
        {head + "SN"s, "=Card "},                 //
        {"\x82\xFF\xFF"s + "Card" + serial, ""},  // likewise the identifier
        {std::string(512, '\0'), ""},             // blank
        {std::string(100, '\xFF'), ""},           //
        {"", ""},
    };
    for (const auto& [image, expected] : cases) EXPECT_EQ(items(image), expected);
}

TEST(Vpd, ASearchAlsoFindsWhatNoWalkLeadsTo) {
    const std::string image = "\x82\4\0Card\x90\x0D\0PN\3aSNSN\2z9\x78"s, damaged = "\x82\xFF\xFFSN\2z9"s;
    EXPECT_EQ(text_at(find_vpd_item(bytes_of(image), "SN")->data, 0, 2), "z9");
    EXPECT_EQ(search_vpd_text(bytes_of(image), "SN"), "N\2z9\x78");  // the letters inside the part number
    EXPECT_EQ(find_vpd_item(bytes_of(damaged), "SN"), std::nullopt);
    EXPECT_EQ(search_vpd_text(bytes_of(damaged), "SN"), "z9");
    EXPECT_EQ(search_vpd_text(bytes_of(damaged), "z9"), "");
    EXPECT_EQ(search_vpd_text(bytes_of(damaged), "PN"), std::nullopt);
}

TEST(Vpd, AnUpdatedKeywordKeepsItsLengthAndTheSumStaysRight) {
    const std::string head = "\x82\4\0Card\x90\x11\0SN\2RV"s,
                      version =
                          "V1\5"
                          "01.00"s,
                      sum = "RV\1?"s, end = "\x78";
    const struct {
        std::string image, text;
        int status;
        std::string stored;
    } cases[] = {
        {head + version + sum + end, "02.31", 0, "02.31"},
        {head + version + sum + end, "2.3", 0, "2.3\0\0"s},
        {head + version + sum + end, "102.310", 0, "102.3"},
        {head + sum + end, "02.31", 164, ""},
        {head + version + end, "02.31", 161, ""},
        {head + version + sum + "PN\x7F" + end, "02.31", 161, ""},
        {head + version + sum, "02.31", 160, ""},
    };
    for (const auto& c : cases) {
        std::vector<u8> image(c.image.begin(), c.image.end());
        EXPECT_EQ(UpdateVpdField(image, "V1", c.text), c.status) << c.text;
        const std::string after(image.begin(), image.end());
        if (c.status != 0) {
            EXPECT_EQ(after, c.image);
            continue;
        }
        EXPECT_EQ(after.substr(0, after.size() - 2), head + "V1\5" + c.stored + "RV\1");
        EXPECT_EQ(sum8(Bytes(image).first(image.size() - 1)), 0);
    }
}
