// The text of an installation's preference files: lines of a key, "=" and a value. The first line with a key
// counts. Blanks belong to key and value, a value ends at the next "=", and there are no comments.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace base {

constexpr std::size_t kLongestPreferenceLine = 511;

std::vector<std::string_view> key_and_value(std::string_view line);
std::optional<std::string> find_preference(std::string_view text, std::string_view key);

// A login or key from the secrets file in a directory, read each time and kept nowhere. It may hold any
// character, and ends with its line. Nothing when it is missing or empty, or when the file belongs to
// somebody else or others can read it.
std::optional<std::string> read_secret(const std::string& directory, std::string_view key);

}  // namespace base
