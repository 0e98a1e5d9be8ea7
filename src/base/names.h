// Names of ports and nodes on a network: world wide names, FC port ids, MAC addresses.
#pragma once
#include <array>
#include <compare>
#include <optional>
#include <string>
#include <string_view>

#include "base/bytes.h"

namespace base {

template <std::size_t N>
struct Name {
    std::array<u8, N> bytes{};

    Name() = default;
    explicit Name(const u8 (&raw)[N]) { std::copy(raw, raw + N, bytes.begin()); }

    void store(u8 (&raw)[N]) const { std::copy(bytes.begin(), bytes.end(), raw); }
    bool empty() const { return *this == Name(); }
    auto operator<=>(const Name&) const = default;
};
using Wwn = Name<8>;     // node or port
using PortId = Name<3>;  // domain, area, port
using Mac = Name<6>;

// Upper-case pairs, "21-00-B4-C0-4A-01-00-00"; without a separator "2100B4C04A010000".
std::string hex_pairs(Bytes bytes, std::string_view separator = "-");
template <std::size_t N>
std::string to_text(const Name<N>& name) {
    return hex_pairs(name.bytes);
}

// Accepts pairs joined by "-" or ":", or all digits in one run; anything else is refused.
std::optional<std::string> parse_pairs(std::string_view text, std::size_t count);
template <typename N>
std::optional<N> parse_name(std::string_view text) {
    N name;
    auto raw = parse_pairs(text, name.bytes.size());
    if (!raw) return std::nullopt;
    std::copy_n(raw->begin(), name.bytes.size(), name.bytes.begin());
    return name;
}

}  // namespace base
