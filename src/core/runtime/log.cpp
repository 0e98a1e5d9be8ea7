#include "core/runtime/log.h"

#include <cstdarg>
#include <cstdio>

#include "core/runtime/command.h"
#include "hbacli/runtime.h"

int g_bOperateInQuietMode = 0;
std::string messagesfile, oldmessagesfile;

std::atomic<int> g_CoreEnableDebugMessage = 0;

namespace {
std::atomic<bool> is_preferred_by_command = false;

constexpr std::size_t kLongestLine = 511, kLongestDebugLine = 255;

// Lines need no memory: they also tell that there is none.
void write_core_line(int level, const char* text) {
    if (g_bOperateInQuietMode) return;
    std::FILE* out = level == kError || command.xml() ? stderr : stdout;  // a document stays whole
    std::fprintf(out, "%s: %s\n", VTCXTranslateMessageTypeToString(level), text);
}

// The file is opened for each line, so that whoever rotates it is followed at once.
void write_api_line(int level, const char* text) {
    std::FILE* file = messagesfile.empty() ? nullptr : std::fopen(messagesfile.c_str(), "ae");
    if (!file) return;
    std::fprintf(file, "%s: %.*s\n", TranslateMessageTypeToString(level), static_cast<int>(kLongestLine),
                 text);
    std::fclose(file);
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

int GetCoreEnableDebugMessage() { return is_preferred_by_command ? 1 : g_CoreEnableDebugMessage.load(); }
void prefer_debug_messages(bool preferred) { is_preferred_by_command = preferred; }

void VTCXLogMessage(int level, const char* pattern, ...) {
    if (messagesfile.empty() || !GetCoreEnableDebugMessage()) return;
    va_list arguments;
    va_start(arguments, pattern);
    char text[kLongestDebugLine + 1];
    std::vsnprintf(text, sizeof text, pattern, arguments);
    va_end(arguments);
    write_api_line(level, text);
}

int CoreLogMessage(int level, const char* pattern, ...) {
    if (g_bOperateInQuietMode) return 0;
    va_list arguments;
    va_start(arguments, pattern);
    char text[kLongestLine + 1];
    std::vsnprintf(text, sizeof text, pattern, arguments);
    va_end(arguments);
    write_core_line(level, text);
    return 0;
}

const char* TranslateMessageTypeToString(int level) {
    return level == kProfile ? "Profile" : VTCXTranslateMessageTypeToString(level);
}

int OSSLogMessage(int level, const std::string& text) {
    write_core_line(level, text.c_str());
    return 0;
}

int OSSLogMessage2(int level, const std::string& text) {
    write_api_line(level, text.c_str());
    return 1;
}
