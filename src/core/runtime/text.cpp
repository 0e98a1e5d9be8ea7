#include "core/runtime/text.h"

#include <algorithm>
#include <clocale>

#include "base/forks.h"
#include "base/names.h"
#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"

namespace {
bool is_graph(char c) { return c > ' ' && c <= '~'; }

template <typename Keep>
std::string clean(std::string_view text, Keep keep) {
    if (!text.empty() && base::is_space(text[0])) text.remove_prefix(1);
    std::string kept;
    std::copy_if(text.begin(), text.end(), std::back_inserter(kept), keep);
    return kept;
}
}  // namespace

std::string CleanStr(std::string_view text) {
    return clean(text, [](char c) { return is_graph(c) || base::is_space(c); });
}

std::string CleanStr3(std::string_view text) {
    return clean(text, [](char c) { return base::is_digit(c) || c == '.'; });
}

std::string CleanDeviceStr(std::string_view text) {
    return clean(text, [](char c) {
        char lower = static_cast<char>(c | 0x20);
        return (lower >= 'a' && lower <= 'z') || base::is_digit(c) ||
               std::string_view("./-()").find(c) != std::string_view::npos;
    });
}

std::string StripEndWhiteSpace(std::string_view text) {
    std::string model = clean(text, is_graph);
    UpdateModelStringForBladeServer(model);
    return model;
}

int UpdateModelStringForBladeServer(std::string& model) {
    if (model.find("-6430") != model.npos) return 0;
    for (const char* marker : {"OXA", "OXA KV40", "OX4420", "OX4421"})
        if (model.find(marker) != model.npos) {
            model += "-6430";
            break;
        }
    return 0;
}

bool read_data_pattern(const std::string& text, std::span<u8> pattern) {
    VTCXLogMessage(kDebug, "User hex string=%s", text.c_str());
    VTCXLogMessage(kDebug, "User hex string len=%zu", text.size());
    const std::size_t step = text.find('-') == text.npos ? 2 : 3;
    std::vector<u8> bytes;
    for (std::size_t at = 0; at < text.size(); at += step) {
        const int high = base::hex_digit(text[at]), low = base::hex_digit(text[at + 1]);
        if (high < 0 || low < 0 || bytes.size() == pattern.size()) {
            VTCXLogMessage(kDebug, "*** %s is not in valid hex format.", text.c_str());
            return false;
        }
        bytes.push_back(static_cast<u8>(high << 4 | low));
    }
    std::ranges::copy(bytes, pattern.begin());
    return true;
}

std::optional<std::string> GetFileExtension(std::string_view path) {
    std::string_view name = path.substr(path.find_last_of('/') + 1);
    std::size_t dot = name.find_last_of('.');
    return dot == name.npos ? std::nullopt : std::optional<std::string>(name.substr(dot + 1));
}

std::string with_extension(std::string_view path, std::string_view extension) {
    if (auto own = GetFileExtension(path)) path.remove_suffix(own->size() + 1);
    return std::string(path) + "." + std::string(extension);
}

bool read_typed_name(const std::string& text, std::span<u8> name) {
    bool dashed = text.size() + 1 == name.size() * 3;
    if (!dashed && text.size() != name.size() * 2) {
        debugPrint(4, name.size() == 8 ? "*** WWN %s is missing characters." : "*** %s is invalid!",
                   text.c_str());
        return false;
    }
    std::size_t at = 0;
    for (u8& byte : name) {
        if (dashed && at > 0 && text[at++] != '-') {
            debugPrint(4, "*** %s character position %zu is not a hyphen.", text.c_str(), at - 1);
            return false;
        }
        const int high = base::hex_digit(text[at]), low = base::hex_digit(text[at + 1]);
        if (high < 0 || low < 0) {
            debugPrint(4, "*** %s is not in valid hex format.", text.c_str());
            return false;
        }
        byte = static_cast<u8>(high << 4 | low);
        at += 2;
    }
    return true;
}

std::string with_name_prefix(std::string path, std::string prefix) {
    std::ranges::replace(prefix, '/', '_');
    return path.insert(path.rfind('/') + 1, prefix);
}

void follow_users_language() {
    static base::Guard<> guard;  // the standard library's own lock would stay taken in a forked child
    std::scoped_lock held(guard);
    for (int category : {LC_CTYPE, LC_TIME, LC_MESSAGES}) std::setlocale(category, "");
}
