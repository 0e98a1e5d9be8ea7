#include "hbacli/text.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/guard.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/text.h"
#include "hbacli/log.h"

void* CoreMalloc(std::size_t size) {
    if (size != 0) return std::malloc(size);
    CoreLogMessage(kWarning, "CoreMalloc: Attempted to allocate ZERO bytes - returning NULL...");
    return nullptr;
}

void* CoreZMalloc(std::size_t size) {
    void* block = CoreMalloc(size);
    return block ? std::memset(block, 0, size) : nullptr;
}

void* CoreRMalloc(void* block, std::size_t size) {
    void* resized = size ? std::realloc(block, size) : nullptr;  // a size of 0 would free the block
    if (resized) return std::memset(resized, 0, size);
    VTCXLogMessage(kDebug, "Unable to allocate memory!");
    return nullptr;
}

void CoreFree(void* block) {
    if (!block) CoreLogMessage(kWarning, "CoreFree: Attempted to free NULL pointer...");
    std::free(block);
}

int striscmp(const char* a, const char* b) {
    if (!a || !b) return -1;
    if (!*a) return -2;
    if (!*b) return -3;
    if (std::strlen(a) != std::strlen(b)) return -4;
    return base::same_word(a, b) ? 0 : -1;
}

char* strnistr(const char* text, const char* part, int case_sensitive) {
    return base::guarded(nullptr, [&]() -> char* {
        if (!text || !part) return nullptr;
        if (case_sensitive) return const_cast<char*>(std::strstr(text, part));
        std::size_t at = base::lower(std::string_view(text).substr(0, 255))
                             .find(base::lower(std::string_view(part).substr(0, 255)));
        return at == std::string::npos ? nullptr : const_cast<char*>(text + at);
    });
}

namespace {
char* store(char* text, const std::string& changed) {
    std::memcpy(text, changed.c_str(), changed.size() + 1);
    return text;
}

int cleaned(const char* text, char* out, std::string (*clean)(std::string_view)) {
    return base::guarded(-1, [&] {
        if (!text || !*text) return -1;
        store(out, clean(text));
        return 0;
    });
}

char* new_text(std::string_view text) {
    auto copy = static_cast<char*>(std::calloc(text.size() + 1, 1));
    if (copy) std::memcpy(copy, text.data(), text.size());
    return copy;
}
}  // namespace

char* strtolower(char* text) {
    for (char* c = text; *c; ++c)
        if (*c >= 'A' && *c <= 'Z') *c += 'a' - 'A';
    return text;
}
char* strtoupper(char* text) {
    for (char* c = text; *c; ++c)
        if (*c >= 'a' && *c <= 'z') *c -= 'a' - 'A';
    return text;
}
char* strtolwr(char* text) { return strtolower(text); }

int CleanStr(const char* text, char* out) { return cleaned(text, out, CleanStr); }
int CleanStr2(const char* text, char* out) { return cleaned(text, out, CleanStr); }
int CleanStr3(const char* text, char* out) { return cleaned(text, out, CleanStr3); }
int CleanDeviceStr(const char* text, char* out) {
    if (text) std::memset(out, 0, std::strlen(text));
    return cleaned(text, out, CleanDeviceStr);
}
int StripEndWhiteSpace(const char* text, char* out) { return cleaned(text, out, StripEndWhiteSpace); }

void RTrim(char* text) {
    std::string_view all = text;
    text[all.find_last_not_of(" \t") + 1] = '\0';
}

void LTrim(char* text) {
    const char* rest = text + std::strspn(text, " \t");
    std::memmove(text, rest, std::strlen(rest) + 1);
}

void Trim(char* text) {
    if (!text) return;
    RTrim(text);
    LTrim(text);
}

char* RTrimBuf(char* text, char c) {
    if (!text || !c) return text;
    for (std::size_t end = std::strlen(text); end > 1 && text[end - 1] == c;) text[--end] = '\0';
    return text;
}

char* LTrimBuf(char* text, char c) {
    if (text && c) *std::remove(text, text + std::strlen(text), c) = '\0';
    return text;
}

char* TrimBuf(char* text, char c) { return LTrimBuf(RTrimBuf(text, c), c); }

char* substring(const char* text, int start, int count) {
    i64 size = text ? static_cast<i64>(std::strlen(text)) : -1;
    if (start < 0 || count < 0 || i64{start} + count > size) return nullptr;
    return new_text({text + start, static_cast<std::size_t>(count)});
}

char* RightTrim(const char* text, int count) {
    if (!text) return nullptr;
    std::string_view all = text;
    return new_text(
        all.substr(all.size() - std::min(all.size(), static_cast<std::size_t>(std::max(count, 0)))));
}

namespace {
constexpr int kLongestPart = 1024;
using PartBuffer = char[kLongestPart + 1];

// A part that lies outside the text leaves the buffer as the previous call did.
char* keep_part(PartBuffer& buffer, const char* text, i64 start, int count) {
    if (count > kLongestPart) return nullptr;
    char* part = start < 0 ? nullptr : substring(text, static_cast<int>(start), count);
    if (part) std::strncpy(buffer, part, kLongestPart);
    std::free(part);
    return buffer;
}
}  // namespace

char* right(const char* text, int count) {
    static PartBuffer buffer;
    return keep_part(buffer, text, text ? static_cast<i64>(std::strlen(text)) - count : -1, count);
}

char* left(const char* text, int count) {
    static PartBuffer buffer;
    return keep_part(buffer, text, 0, count);
}

char* mid(const char* text, int start, int count) {
    static PartBuffer buffer;
    return keep_part(buffer, text, start, count);
}

int StrSafeCat(char* text, int size, const char* more) {
    if (!text || !more || size <= 0) return -1;
    std::size_t room = static_cast<std::size_t>(size) - 1, used = strnlen(text, room);
    std::size_t added = strnlen(more, room - used);
    std::memcpy(text + used, more, added);
    text[used + added] = '\0';
    return 0;
}

int CoreReplaceString(const char* source, const char* find, const char* replacement, char* out512) {
    return base::guarded(-1, [&] {
        constexpr std::size_t kRoom = 512;
        std::string text = source;
        std::string_view wanted = find, instead = replacement;
        bool fits = !text.empty() && !wanted.empty();
        for (std::size_t at = 0; fits && (at = text.find(wanted, at)) != text.npos; at += instead.size()) {
            text.replace(at, wanted.size(), instead);
            fits = text.size() < kRoom;
        }
        if (!fits || text.size() >= kRoom) {
            VTCXLogMessage(kDebug, "ReplaceString: search for string to strWanted %s\n", find);
            VTCXLogMessage(kDebug, "ReplaceString: strWanted with string %s\n", replacement);
            return -1;
        }
        store(out512, text);
        VTCXLogMessage(kDebug, "ReplaceString: newStr = %s\n", out512);
        return 0;
    });
}

char* GetFileExtension(const char* name, char* out) {
    return base::guarded(nullptr, [&]() -> char* {
        std::optional<std::string> extension = GetFileExtension(name);
        store(out, extension.value_or(""));
        return extension ? out : nullptr;
    });
}

int CheckFileExtension(const char* extension, const char* wanted) {
    constexpr int kOtherExtension = 140;  // no status of a command
    return striscmp(extension, wanted) == 0 ? 0 : kOtherExtension;
}

void DummyFunction() {}

int DummyUtilFunction() {
    ProfilerEnterFunction("DummyUtilFunction");
    ProfilerExitFunction("DummyUtilFunction");
    return 0;
}
