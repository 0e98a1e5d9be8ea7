#include "base/names.h"

#include "base/text.h"

namespace base {

std::string hex_pairs(Bytes bytes, std::string_view separator) {
    constexpr char kDigits[] = "0123456789ABCDEF";
    std::string text;
    for (u8 byte : bytes) {
        if (!text.empty()) text += separator;
        text += kDigits[byte >> 4];
        text += kDigits[byte & 15];
    }
    return text;
}

std::optional<std::string> parse_pairs(std::string_view text, std::size_t count) {
    if (count == 0) return std::nullopt;
    std::size_t step = text.size() == 2 * count ? 2 : 3;
    if (text.size() != step * count - (step - 2)) return std::nullopt;
    std::string bytes;
    for (std::size_t i = 0; i < count; ++i) {
        auto value = parse_number(text.substr(i * step, 2), 16);
        bool joined = step == 2 || i + 1 == count || text[i * step + 2] == '-' || text[i * step + 2] == ':';
        if (!value || !joined) return std::nullopt;
        bytes += static_cast<char>(*value);
    }
    return bytes;
}

}  // namespace base
