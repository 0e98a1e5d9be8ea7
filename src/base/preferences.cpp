#include "base/preferences.h"

#include "base/file.h"
#include "base/text.h"

namespace base {

std::vector<std::string_view> key_and_value(std::string_view line) {
    return tokens(line.substr(0, line.find('\0')), "=\n");
}

std::optional<std::string> find_preference(std::string_view text, std::string_view key) {
    for (std::string_view line : lines(text, kLongestPreferenceLine)) {
        auto parts = key_and_value(line);
        if (parts.empty() || parts[0] != key) continue;
        return parts.size() > 1 ? std::optional<std::string>(parts[1]) : std::nullopt;
    }
    return std::nullopt;
}

std::optional<std::string> read_secret(const std::string& directory, std::string_view key) {
    const std::string path = directory + "/secrets_cna_provider.properties";
    if (!file::is_ours(path, true)) return std::nullopt;
    const std::string text = file::read_text(path).value_or("");
    for (std::string_view line : tokens(text, "\n")) {
        const std::size_t end = line.find('=');
        if (line.substr(0, end) != key) continue;
        if (end == line.npos || end + 1 == line.size()) return std::nullopt;
        return std::string(line.substr(end + 1));
    }
    return std::nullopt;
}

}  // namespace base
