// IP addresses as text. Addresses come out in the order in which they are written.
#pragma once
#include <array>
#include <optional>
#include <string>
#include <string_view>

#include "base/types.h"

namespace base {

// The classic forms of an IPv4 address: one to four numbers, decimal, octal or hexadecimal; an empty one is
// 0, and what follows a blank is not looked at. The result is in network byte order.
std::optional<u32> inet_aton1(std::string_view text);

// A first look at what a user typed: two points, or three with a digit behind the third.
bool validate_ip(std::string_view text);

using AddressBytes = std::array<u8, 16>;  // an IPv4 address fills the first four

// Four or sixteen decimal bytes between points.
std::optional<AddressBytes> IPv4addStrToUint(std::string_view text);

struct Ipv6Text {
    AddressBytes bytes{};
    int error = 0;  // host programs know the numbers
    std::string message;
};
Ipv6Text parse_ipv6(std::string_view text);          // a prefix length may follow; it is dropped
Ipv6Text tokenize_ipv6_addr(std::string_view text);  // the conversion alone, without the checks of form

enum class AddressType : u8 { None = 0, Ipv4 = 1, Ipv6 = 2 };
struct Address {
    AddressType type = AddressType::None;
    AddressBytes bytes{};
    std::string message;  // why it is no IPv6 address
};
// `version`: 4 or 6; any other number accepts both.
Address parse_address(std::string_view text, int version = 0);

}  // namespace base
