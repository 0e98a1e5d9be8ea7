#include "core/runtime/log.h"

#include <cstdarg>
#include <cstdio>

#include "base/text.h"
#include "hbacli/log.h"
#include "hbacli/runtime.h"

int g_bOperateInQuietMode = 0;
std::string messagesfile, oldmessagesfile;

namespace {
int g_CoreEnableDebugMessage = 0;

constexpr std::size_t kLongestLine = 511, kLongestDebugLine = 255;

std::string formatted(const char* pattern, va_list arguments, std::size_t most) {
    std::string text = base::vformat(pattern, arguments);
    if (text.size() > most) text.resize(most);
    return text;
}
}  // namespace

const char* VTCXTranslateMessageTypeToString(int level) {
    switch (level) {
        case kInfo:
            return "Info";
        case kWarning:
            return "Warning";
        case kError:
            return "Error";
        case kDebug:
            return "Debug";
        default:
            return "Unknown";
    }
}

int SetCoreEnableDebugMessage(int value) { return g_CoreEnableDebugMessage = value; }
int GetCoreEnableDebugMessage() { return g_CoreEnableDebugMessage; }

void VTCXLogMessage(int level, const char* pattern, ...) {
    if (!g_CoreEnableDebugMessage || messagesfile.empty()) return;
    va_list arguments;
    va_start(arguments, pattern);
    OSSLogMessage2(level, formatted(pattern, arguments, kLongestDebugLine));
    va_end(arguments);
}

int CoreLogMessage(int level, const char* pattern, ...) {
    if (g_bOperateInQuietMode) return 0;
    va_list arguments;
    va_start(arguments, pattern);
    OSSLogMessage(level, formatted(pattern, arguments, kLongestLine));
    va_end(arguments);
    return 0;
}

const char* TranslateMessageTypeToString(int level) {
    return level == kProfile ? "Profile" : VTCXTranslateMessageTypeToString(level);
}

int OSSLogMessage(int level, const std::string& text) {
    if (!g_bOperateInQuietMode)
        std::fprintf(level == kError ? stderr : stdout, "%s: %s\n", VTCXTranslateMessageTypeToString(level),
                     text.c_str());
    return 0;
}

// The file is opened for each line, so that whoever rotates it is followed at once.
int OSSLogMessage2(int level, const std::string& text) {
    if (messagesfile.empty()) return 1;
    if (std::FILE* file = std::fopen(messagesfile.c_str(), "ae")) {
        std::fprintf(file, "%s: %.*s\n", TranslateMessageTypeToString(level), static_cast<int>(kLongestLine),
                     text.c_str());
        std::fclose(file);
    }
    return 1;
}
