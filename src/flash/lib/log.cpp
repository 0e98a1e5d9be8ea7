#include "flash/lib/log.h"

#include <cstdarg>
#include <utility>

#include "flash/lib/host.h"

void (*g_cvfuLogMsg)(int, const char*) = nullptr;

namespace {

thread_local const flash::Logs* named_logs = nullptr;

void write_line(decltype(&flash::Logs::trace) log, int level, const char* pattern, va_list arguments) {
    constexpr int kSilent = 5;
    const auto logger = named_logs ? named_logs->*log : g_cvfuLogMsg;
    if (!logger || level == kSilent) return;
    char text[256];
    std::vsnprintf(text, sizeof text, pattern, arguments);
    logger(level, text);
}

}  // namespace

void cvfuLogMessage(int loglevel, const char* fmt, ...) {
    va_list arguments;
    va_start(arguments, fmt);
    write_line(&flash::Logs::trace, loglevel, fmt, arguments);
    va_end(arguments);
}

namespace flash {

LogScope::LogScope(const Logs& logs) : outer_(std::exchange(named_logs, &logs)) {}
LogScope::~LogScope() { named_logs = outer_; }

void trace(const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    write_line(&Logs::trace, kDebug, pattern, arguments);
    va_end(arguments);
}

void core_log(const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    write_line(&Logs::core, kDebug, pattern, arguments);
    va_end(arguments);
}

}  // namespace flash
