// Preference files: lines of a key, "=" and a value. The first line with a key counts. Blanks belong to key
// and value, a value ends at the next "=", and there are no comments.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace base {

using PreferenceValues = std::map<std::string, std::string, std::less<>>;

struct PreferenceRules {
    std::size_t longest_line = 511;  // a longer one counts as several
    bool keys_anywhere = false;      // a value is also the key of what follows it; else a line has one key
    bool drop_return = false;        // a carriage return at the end is no part of a value
};

// The text of such a file, as it was when it was read.
class Preferences {
  public:
    Preferences() = default;  // of a file that did not open
    explicit Preferences(std::string text, PreferenceRules rules = {});
    explicit operator bool() const { return open_; }

    bool has(std::string_view key) const { return values_.contains(key); }  // with or without a value
    const std::string* find(std::string_view key) const;
    // Sets all lines with the key, or adds one. Without `replace`, lines that are there keep their values.
    void set(const std::string& key, const std::string& value, bool replace = true) {
        set({{key, value}}, replace);
    }
    void set(const PreferenceValues& values, bool replace = true);
    const std::string& text() const { return text_; }

  private:
    PreferenceRules rules_;
    bool open_ = false;
    std::string text_;
    std::map<std::string, std::optional<std::string>, std::less<>> values_;
};

// Whether a text reads back as it was written, and adds no keys of its own.
bool is_preference_value(std::string_view text);

// A login or key from the secrets file in a directory, read each time and kept nowhere. It may hold any
// character, and ends with its line. Nothing when it is missing or empty, or when the file belongs to
// somebody else or others can read it.
std::optional<std::string> read_secret(const std::string& directory, std::string_view key);

}  // namespace base
