#include "base/preferences.h"

#include <algorithm>

#include "base/file.h"
#include "base/text.h"

namespace base {

namespace {
struct Entry {
    std::string_view key;
    std::optional<std::string_view> value;
};

// What stands last on a line is a value, though it may look like a key.
std::vector<Entry> entries(std::string_view line, const PreferenceRules& rules) {
    const auto words = tokens(line.substr(0, line.find('\0')), "=\n");
    if (words.size() == 1) return {{words[0], {}}};
    std::vector<Entry> found;
    for (std::size_t i = 0; i + 1 < words.size() && (i == 0 || rules.keys_anywhere); ++i) {
        const bool returns = rules.drop_return && words[i + 1].ends_with('\r');
        found.push_back({words[i], words[i + 1].substr(0, words[i + 1].size() - returns)});
    }
    return found;
}
}  // namespace

Preferences::Preferences(std::string text, PreferenceRules rules)
    : rules_(rules), open_(true), text_(std::move(text)) {
    for (std::string_view line : lines(text_, rules_.longest_line))
        for (const Entry& entry : entries(line, rules_))
            values_.try_emplace(std::string(entry.key), entry.value);
}

const std::string* Preferences::find(std::string_view key) const {
    auto found = values_.find(key);
    return found != values_.end() && found->second ? &*found->second : nullptr;
}

void Preferences::set(const PreferenceValues& values, bool replace) {
    std::string text;
    auto add = [&](std::string_view key, std::string_view value) {
        text.append(key).append("=").append(value).append("\n");
    };
    for (std::string_view line : lines(text_, rules_.longest_line)) {
        const auto found = entries(line, rules_);
        const auto own =
            std::ranges::find_if(found, [&](const Entry& entry) { return values.contains(entry.key); });
        if (own == found.end())
            text += line;
        else
            add(own->key, replace ? values.find(own->key)->second : own->value.value_or(""));
    }
    for (const auto& [key, value] : values) {
        if (has(key)) continue;
        if (!text.empty() && !text.ends_with('\n')) text += '\n';
        add(key, value);
    }
    *this = Preferences(std::move(text), rules_);
}

bool is_preference_value(std::string_view text) {
    return std::ranges::none_of(text, [](unsigned char c) { return c == '=' || c < ' ' || c == 0x7F; });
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
