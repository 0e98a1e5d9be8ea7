#include "base/vpd.h"

#include <gtest/gtest.h>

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
