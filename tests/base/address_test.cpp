/*
 * Checks the readers of IPv4 and IPv6 texts against tables, in which each row pairs a text with
 * the exact result, refusals included. The text is added to each failure message, so a broken row
 * can be found without a debugger. A new form or fault is best added as a row.
 */
#include "base/address.h"

#include <arpa/inet.h>
#include <gtest/gtest.h>

#include "base/names.h"

TEST(Address, ClassicFormsOfIpv4) {
    // Values are in host order, and {} means refused. The last part fills all bytes that are left:
    // 10.65536 is 0x0A and then 0x010000. A leading 0 means octal, so 010 is 8. The last text is
    // 2^64 + 1, which would pass as 1 if an overflow went unnoticed.
    const std::pair<const char*, std::optional<u32>> cases[] = {
        {"10.1.2.3", 0x0A010203}, {"0x0A.1.2.3", 0x0A010203}, {"010.1.2.3", 0x08010203},
        {"10.65536", 0x0A010000}, {"1.2.3.4 x", 0x01020304},  {"", 0},
        {"1..3", 0x01000003},     {"1.2.3.256", {}},          {"256.1", {}},
        {"1.2.3.4.5", {}},        {"1.2.3.4x", {}},           {"18446744073709551617", {}},
    };
    // The function returns network order, hence htonl on the expected value.
    for (auto [text, address] : cases)
        EXPECT_EQ(base::inet_aton1(text), address ? std::optional(htonl(*address)) : std::nullopt) << text;
    // Another rule than above: three parts are enough and a letter behind the last digit passes,
    // but two parts, or a last part without a digit, do not.
    for (auto text : {"10.1.2", "10.1.2.3x"}) EXPECT_TRUE(base::validate_ip(text)) << text;
    for (auto text : {"10.1.2.", "10.1", "1.2.3.x"}) EXPECT_FALSE(base::validate_ip(text)) << text;
}

TEST(Address, BothVersionsComeOutAsSixteenBytes) {
    // The types are 1 for dotted texts, 2 for those with colons and 0 for refused ones. Four parts
    // fill the first four bytes and leave the rest zero. A refused text gives zero bytes just as
    // "::" does, so only the type tells them apart.
    const struct {
        const char* text;
        int type;
        const char* bytes;
    } cases[] = {
        {"192.168.0.1", 1, "C0A80001000000000000000000000000"},
        {"1.2.3.4.5.6.7.8.9.10.11.12.13.14.15.16", 1, "0102030405060708090A0B0C0D0E0F10"},
        {"::", 2, "00000000000000000000000000000000"},
        {"::1", 2, "00000000000000000000000000000001"},
        {"fe80::1/64", 2, "FE800000000000000000000000000001"},
        {"1:2:3:4:5:6:7:8", 2, "00010002000300040005000600070008"},
        {"1:2::", 2, "00010002000000000000000000000000"},
        {"::ffff:1.2.3.4", 2, "00000000000000000000FFFF01020304"},
        {"1.2.3", 0, "00000000000000000000000000000000"},
        {"1.2..4", 0, "00000000000000000000000000000000"},
        {"1.2.3.+4", 0, "00000000000000000000000000000000"},
    };
    for (const auto& c : cases) {
        const base::Address address = base::parse_address(c.text);
        EXPECT_EQ(static_cast<int>(address.type), c.type) << c.text;
        EXPECT_EQ(base::hex_pairs(address.bytes, ""), c.bytes) << c.text;
    }
    // The second argument asks for one version; a text that is valid in the other is refused.
    EXPECT_EQ(base::parse_address("::1", 4).type, base::AddressType::None);
    EXPECT_EQ(base::parse_address("1.2.3.4", 6).message, "Unable to find : in IPv6 address string");
}

TEST(Address, EachFaultOfAnIpv6TextHasItsNumber) {
    // The number depends on the place too: the group 12345 gives 101 before the double colon and
    // 102 behind it.
    const std::pair<const char*, int> cases[] = {
        {"", 1},           {"g::1", 2},          {"1:2:3:4:5:6:7:8:9:a", 4},
        {":", 5},          {"1::2::3", 6},       {"1:::2", 6},
        {"::1.2", 7},      {"::1.2.3.4/8", 8},   {"::1.2.3.", 8},
        {"1:2:3", 15},     {"12345::1", 101},    {"1:2:3:4:5::6:7:8:9", 101},
        {"1::12345", 102}, {"::1.2.3.256", 102},
    };
    for (auto [text, error] : cases) EXPECT_EQ(base::parse_ipv6(text).error, error) << text;
}
