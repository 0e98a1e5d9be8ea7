#include "base/text.h"

#include <locale.h>

#include <algorithm>
#include <charconv>
#include <cstdarg>
#include <cstdio>

namespace base {

namespace {
char to_lower(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c; }
char to_upper(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - 'a' + 'A') : c; }
bool same_letter(char a, char b) { return to_lower(a) == to_lower(b); }
constexpr std::string_view kBlanks = " \t\r\n\v\f";

// Numbers are written alike in every language, for scripts and for whoever reads them back.
class PlainNumbers {
  public:
    PlainNumbers() : before_(::uselocale(plain())) {}
    ~PlainNumbers() { ::uselocale(before_); }
    PlainNumbers(const PlainNumbers&) = delete;
    PlainNumbers& operator=(const PlainNumbers&) = delete;

  private:
    static locale_t plain() {
        static const locale_t made = ::newlocale(LC_ALL_MASK, "C", nullptr);
        return made;
    }
    const locale_t before_;
};
}  // namespace

std::string vformat(const char* pattern, va_list arguments) {
    const PlainNumbers numbers;
    va_list again;
    va_copy(again, arguments);
    int length = std::vsnprintf(nullptr, 0, pattern, arguments);
    std::string text(static_cast<std::size_t>(std::max(length, 0)), '\0');
    std::vsnprintf(text.data(), text.size() + 1, pattern, again);
    va_end(again);
    return text;
}

std::string format(const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    std::string text = vformat(pattern, arguments);
    va_end(arguments);
    return text;
}

bool same_word(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(), same_letter);
}
bool contains_word(std::string_view text, std::string_view part) {
    return std::search(text.begin(), text.end(), part.begin(), part.end(), same_letter) != text.end() ||
           part.empty();
}
std::string upper(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), to_upper);
    return result;
}
std::string lower(std::string_view text) {
    std::string result(text);
    std::transform(result.begin(), result.end(), result.begin(), to_lower);
    return result;
}

std::string_view trim_end(std::string_view text) {
    return text.substr(0, text.find_last_not_of(kBlanks) + 1);
}
std::string_view trim(std::string_view text) {
    text = trim_end(text);
    return text.substr(std::min(text.find_first_not_of(kBlanks), text.size()));
}

std::vector<std::string> split(std::string_view text, char separator) {
    std::vector<std::string> parts;
    for (;;) {
        std::size_t end = text.find(separator);
        parts.emplace_back(text.substr(0, end));
        if (end == text.npos) return parts;
        text.remove_prefix(end + 1);
    }
}

std::vector<std::string_view> tokens(std::string_view text, std::string_view separators) {
    std::vector<std::string_view> parts;
    for (std::size_t start = 0, end = 0; (start = text.find_first_not_of(separators, end)) != text.npos;) {
        end = std::min(text.find_first_of(separators, start), text.size());
        parts.push_back(text.substr(start, end - start));
    }
    return parts;
}

std::vector<std::string_view> lines(std::string_view text, std::size_t most) {
    std::vector<std::string_view> found;
    while (!text.empty()) {
        std::size_t end = std::min({text.find('\n'), text.size() - 1, most - 1}) + 1;
        found.push_back(text.substr(0, end));
        text.remove_prefix(end);
    }
    return found;
}

std::optional<u64> parse_number(std::string_view text, int radix) {
    if (radix == 16 && text.size() > 2 && text[0] == '0' && to_lower(text[1]) == 'x') text.remove_prefix(2);
    u64 value = 0;
    auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value, radix);
    if (error != std::errc() || end != text.data() + text.size()) return std::nullopt;
    return value;
}

}  // namespace base
