// Texts: formatting, comparing, cutting, numbers.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/types.h"

namespace base {

// printf into a string of any length.
std::string format(const char* pattern, ...) __attribute__((format(printf, 1, 2)));
std::string vformat(const char* pattern, __builtin_va_list arguments) __attribute__((format(printf, 1, 0)));

// Kinds of characters, whatever the user's language.
constexpr bool is_space(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
constexpr bool is_digit(char c) { return c >= '0' && c <= '9'; }
constexpr int hex_digit(char c) {  // its value, or -1
    char lower = static_cast<char>(c | 0x20);
    return is_digit(c) ? c - '0' : lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

bool same_word(std::string_view a, std::string_view b);            // upper and lower case count as equal
bool contains_word(std::string_view text, std::string_view part);  // likewise
std::string upper(std::string_view text);
std::string lower(std::string_view text);

std::string_view trim_end(std::string_view text);  // blanks, tabs and line ends
std::string_view trim(std::string_view text);      // at both ends

std::vector<std::string> split(std::string_view text, char separator);
// The parts between any of the separators; empty parts are left out.
std::vector<std::string_view> tokens(std::string_view text, std::string_view separators);
// Lines with their line ends. A line longer than `most` characters comes in pieces, each a line of its own.
std::vector<std::string_view> lines(std::string_view text, std::size_t most = std::string_view::npos);

// A number that fills the whole text and fits the type; radix 16 accepts "0x" in front.
std::optional<u64> parse_number(std::string_view text, int radix = 10);

}  // namespace base
