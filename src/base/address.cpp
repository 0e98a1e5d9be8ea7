#include "base/address.h"

#include <arpa/inet.h>

#include <algorithm>

#include "base/bytes.h"
#include "base/text.h"

namespace base {

namespace {
constexpr std::size_t kLongestIpv4 = 255, kLongestIpv6 = 127;
constexpr std::string_view kSeparators = ":./";

// Takes a number from the front of a text. One that is too large stays above 32 bits.
u64 take_number(std::string_view& text) {
    u64 radix = 10, value = 0;
    if (text.starts_with("0x") || text.starts_with("0X")) {
        radix = 16;
        text.remove_prefix(2);
    } else if (text.starts_with('0')) {
        radix = 8;
    }
    for (; !text.empty() && (radix == 16 ? hex_digit(text[0]) >= 0 : is_digit(text[0]));
         text.remove_prefix(1))
        value = std::min(value * radix + static_cast<u64>(hex_digit(text[0])), u64{1} << 32);
    return value;
}

int occurrences(std::string_view text, std::string_view pattern) {
    int count = 0;
    for (auto at = text.find(pattern); at != text.npos; at = text.find(pattern, at + pattern.size())) ++count;
    return count;
}

Ipv6Text refused(int error, std::string message) { return {{}, error, std::move(message)}; }

// The bytes of the groups on one side of "::"; `bad` receives the group that has none.
std::optional<std::vector<u8>> group_bytes(std::string_view half, std::string& bad) {
    std::vector<u8> bytes;
    for (std::string_view group : tokens(half, kSeparators)) {
        bad = group;
        auto value = group.size() <= 4 ? parse_number(group, 16) : std::nullopt;
        if (!value) return std::nullopt;
        bytes.insert(bytes.end(), {static_cast<u8>(*value >> 8), static_cast<u8>(*value)});
    }
    return bytes;
}

// Separators and their number, in a text of allowed characters.
Ipv6Text check_form(std::string_view text) {
    const int count = static_cast<int>(tokens(text, kSeparators).size()), gaps = occurrences(text, "::"),
              prefixes = occurrences(text, "/"), points = occurrences(text, ".");
    if (count > 9)
        return refused(4,
                       format("Suspected number %d of tokens of IPv6 address string; expecting 0-9", count));
    if (count == 0 && gaps > 0) return {};
    if (count == 0)
        return refused(5,
                       format("Suspected number %d of tokens of IPv6 address string; expecting 1-9", count));
    if (!occurrences(text, ":")) return refused(15, "Unable to find : in IPv6 address string");
    constexpr const char* kNever[] = {"..", ":::", ":.", ".:"};
    if (gaps > 1 || prefixes > 1 || std::ranges::any_of(kNever, [&](auto s) { return occurrences(text, s); }))
        return refused(6, "Suspected IPv6 address string; Unexpected pattern of tokenizing characters");
    if (gaps == 0 && count != 8 + prefixes)
        return refused(15, format("Suspected number of tokens %d for IPv6 address string; Expecting %d",
                                  count, 8 + prefixes));
    if (points != 0 && points != 3)
        return refused(7,
                       format("Suspected number of dots %d IPv6 address string; Expecting 0 or 3", points));
    return {};
}
}  // namespace

std::optional<u32> inet_aton1(std::string_view text) {
    u64 address = 0;
    int bits_left = 32;
    for (;; text.remove_prefix(1)) {
        const u64 part = take_number(text);
        if (!text.starts_with('.')) {
            if ((!text.empty() && !is_space(text[0])) || part >> bits_left) return std::nullopt;
            return htonl(static_cast<u32>(address | part));
        }
        if (bits_left == 8 || part > 0xFF) return std::nullopt;
        bits_left -= 8;
        address |= part << bits_left;
    }
}

bool validate_ip(std::string_view text) {
    int points = 0;
    for (std::size_t i = 0; i < text.size(); ++i)
        if (text[i] == '.' && ++points == 3) return i + 1 < text.size() && is_digit(text[i + 1]);
    return points == 2;
}

std::optional<AddressBytes> IPv4addStrToUint(std::string_view text) {
    const std::vector<std::string> parts = split(text, '.');
    if (text.size() > kLongestIpv4 || (parts.size() != 4 && parts.size() != 16)) return std::nullopt;
    AddressBytes bytes{};
    for (std::size_t i = 0; i < parts.size(); ++i) {
        auto value = parse_number(parts[i]);
        if (!value || *value > 0xFF) return std::nullopt;
        bytes[i] = static_cast<u8>(*value);
    }
    return bytes;
}

Ipv6Text tokenize_ipv6_addr(std::string_view text) {
    if (text.size() > kLongestIpv6)
        return refused(2, format("IPv6 address string %ld chars is too long; str=\"%s\"",
                                 static_cast<long>(text.size()), std::string(text).c_str()));
    text = text.substr(0, text.find('/'));
    const std::size_t gap = text.find("::");
    std::string bad(text.substr(text.rfind(':') + 1));
    auto refuse_group = [&](bool before_gap) {
        return before_gap
                   ? refused(101, format("Suspected token \"%s\" for IPv6 address string; Maybe problem "
                                         "with mixed notation",
                                         bad.c_str()))
                   : refused(102, format("Suspected token \"%s\" for IPv6 address string", bad.c_str()));
    };

    std::optional<AddressBytes> tail;  // an IPv4 address as the last four bytes
    if (tokens(bad, ".").size() == 4) {
        if (!(tail = IPv4addStrToUint(bad))) return refuse_group(gap == text.npos);
        text.remove_suffix(bad.size());
    }
    auto front = group_bytes(text.substr(0, gap), bad);
    if (!front) return refuse_group(true);
    auto back = group_bytes(gap == text.npos ? "" : text.substr(gap), bad);
    if (!back) return refuse_group(false);
    if (tail) back->insert(back->end(), tail->begin(), tail->begin() + 4);

    Ipv6Text address;
    if (front->size() + back->size() > address.bytes.size()) return refuse_group(true);
    store_bytes(address.bytes, 0, *front);
    store_bytes(address.bytes, address.bytes.size() - back->size(), *back);
    return address;
}

Ipv6Text parse_ipv6(std::string_view text) {
    if (text.empty()) return refused(1, "String NULL of IPv6 address string");
    if (text.size() > kLongestIpv6)
        return refused(1, format("String of IPv6 address string is too long (%ld>%ld",
                                 static_cast<long>(text.size()), static_cast<long>(kLongestIpv6)));
    for (char c : text)
        if (hex_digit(c) < 0 && kSeparators.find(c) == text.npos)
            return refused(2, format("Unexpected char %c (0x%02x) as part of IPv6 address string", c,
                                     static_cast<u8>(c)));
    if (Ipv6Text form = check_form(text); form.error) return form;
    Ipv6Text address = tokenize_ipv6_addr(text);
    const std::size_t point = text.find('.');
    if (!address.error && point != text.npos &&
        (occurrences(text, "/") || text.find(':', point) != text.npos || text.ends_with('.')))
        return refused(8, "Suspected location of dots for IPv6 address string");
    return address;
}

Address parse_address(std::string_view text, int version) {
    if (auto bytes = version != 6 ? IPv4addStrToUint(text) : std::nullopt)
        return {AddressType::Ipv4, *bytes, ""};
    if (version == 4) return {};
    Ipv6Text address = parse_ipv6(text);
    return {address.error ? AddressType::None : AddressType::Ipv6, address.bytes, address.message};
}

}  // namespace base
