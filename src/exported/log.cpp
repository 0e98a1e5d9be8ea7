#include "hbacli/log.h"

#include <sys/stat.h>

#include <cerrno>
#include <cstdarg>
#include <cstring>
#include <vector>

#include "base/guard.h"
#include "base/host.h"
#include "base/text.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"

u32 gTraceLevel = 8;

namespace {
std::string time_of_day() {
    u64 now = base::host::wall_clock_us();
    std::time_t seconds = static_cast<std::time_t>(now / 1'000'000);
    std::tm parts{};
    localtime_r(&seconds, &parts);
    return base::format("%02d:%02d:%02d.%03d", parts.tm_hour, parts.tm_min, parts.tm_sec,
                        static_cast<int>(now / 1000 % 1000));
}

std::string time_and_place(const char* file, int line) {
    std::string prefix = time_of_day() + ":";
    if (!file) return prefix;
    std::string_view name = file;
    return prefix + std::string(name.substr(name.find_last_of('/') + 1)) + base::format("(%04d):", line);
}

void log_from(int level, const char* file, int line, const char* pattern, va_list arguments) {
    base::guarded([&] {
        if (messagesfile.empty()) return;
        OSSLogMessage2(level, time_and_place(file, line) + base::vformat(pattern, arguments));
    });
}
}  // namespace

#define LOG_FUNCTION(name, level, lets_through)                       \
    void name(const char* file, int line, const char* pattern, ...) { \
        if (!(lets_through)) return;                                  \
        va_list arguments;                                            \
        va_start(arguments, pattern);                                 \
        log_from(level, file, line, pattern, arguments);              \
        va_end(arguments);                                            \
    }
LOG_FUNCTION(LogError, kError, gTraceLevel & 4)
LOG_FUNCTION(LogWarning, kWarning, gTraceLevel & 2)
LOG_FUNCTION(LogInfo, kInfo, gTraceLevel & 1)
LOG_FUNCTION(LogDebug, kDebug, true)
#undef LOG_FUNCTION

void InitializeLogMessageFile() {
    base::guarded([&] {
        messagesfile = base::host::path("/var/log/vexil.log");
        oldmessagesfile = base::host::path("/var/log/vexil_prev.log");
    });
}

void OpenCoreMessagesFile() {
    if (std::FILE* file = std::fopen(messagesfile.c_str(), "we")) std::fclose(file);
}

int RenameLogFile(const char* current, const char* previous) {
    std::remove(previous);
    return std::rename(current, previous) == 0 || errno == ENOENT ? 0 : -1;
}

int LogMessage(int level, const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    base::guarded([&] { OSSLogMessage2(level, base::vformat(pattern, arguments)); });
    va_end(arguments);
    return 1;
}

char* vexilGetTimeStamp(char* buffer, int size) {
    return base::guarded(nullptr, [&]() -> char* {
        if (!buffer || size <= 0) return nullptr;
        std::string time = time_of_day();
        buffer[0] = '\0';
        if (static_cast<std::size_t>(size) > time.size()) std::strcpy(buffer, time.c_str());
        return buffer;
    });
}

char* vexilReFormat(const char* file, int line, const char* pattern) {
    return base::guarded(nullptr, [&]() -> char* {
        std::string whole;
        for (char c : time_and_place(file, line)) whole.append(c == '%' ? 2 : 1, c);
        return strdup((whole + pattern).c_str());
    });
}

int IsFileSizeWithinLimit(const char* path, long limit) {
    struct stat facts {};
    return !path || ::stat(path, &facts) != 0 || facts.st_size < limit;
}

namespace {
struct OpenFunction {
    std::string name;
    RTime start;
};
std::vector<OpenFunction> profiler_stack;

// Functions that were entered after this one and never left are dropped.
void leave_function(const char* name, const char* result) {
    for (bool complained = false; !profiler_stack.empty(); complained = true) {
        OpenFunction top = std::move(profiler_stack.back());
        profiler_stack.pop_back();
        if (top.name == name) {
            RTime now;
            cvRTime(&now);
            LogMessage(kProfile, "PROFILER EXIT FUNCTION %s %d ms%s", name, cvMSDiffRTime(&now, &top.start),
                       result);
            return;
        }
        if (!complained)
            LogMessage(kProfile, "PROFILER ERROR - %s expected at top of stack, %s found instead", name,
                       top.name.c_str());
    }
    LogMessage(kProfile, "PROFILER ERROR - %s not found in stack", name);
}
}  // namespace

void ProfilerEnterFunction(const char* name) {
    base::guarded([&] {
        LogMessage(kProfile, "PROFILER ENTER FUNCTION %s", name);
        RTime now;
        cvRTime(&now);
        profiler_stack.push_back({name, now});
    });
}
void ProfilerExitFunction(const char* name) { leave_function(name, ""); }
void ProfilerExitFunction2(const char* name, int status) {
    char result[32];
    std::snprintf(result, sizeof result, "  status=%d", status);
    leave_function(name, result);
}

void cvRTime(RTime* now) {
    u64 us = base::host::wall_clock_us();
    *now = {static_cast<i32>(us / 1'000'000), static_cast<i32>(us % 1'000'000 / 1000 * 1'000'000)};
}

void cvIncRTime(RTime* time, int milliseconds) {
    i64 total = time->nanoseconds / 1'000'000 + i64{milliseconds};
    i64 rest = total % 1000;
    time->seconds += static_cast<i32>(total / 1000 - (rest < 0));
    time->nanoseconds = static_cast<i32>((rest < 0 ? rest + 1000 : rest) * 1'000'000);
}

int cvCompRTime(const RTime* a, const RTime* b) {
    return a->seconds != b->seconds ? a->seconds - b->seconds : a->nanoseconds - b->nanoseconds;
}

int cvMSDiffRTime(const RTime* a, const RTime* b) {
    return (a->seconds - b->seconds) * 1000 + (a->nanoseconds - b->nanoseconds) / 1'000'000;
}

int cvmsleep(unsigned milliseconds) {
    const std::chrono::milliseconds length(milliseconds);
    const u64 since = base::host::now_us();
    const i64 real_us = base::host::real_length(length).count();
    const timespec real = {real_us / 1'000'000, real_us % 1'000'000 * 1000};
    if (::nanosleep(&real, nullptr) != 0) return -1;  // unlike all other waits, a signal cuts it short
    base::host::passed(since, length);
    return 0;
}
int msleep(unsigned milliseconds) {
    base::host::wait(std::chrono::milliseconds(milliseconds));
    return 1;
}
void OSSMSleep(unsigned milliseconds) { msleep(milliseconds); }
int OSSSleep(unsigned seconds) {
    base::host::wait(std::chrono::seconds(seconds));
    return 0;
}

void PrintTimeStamp() {
    base::guarded([&] {
        std::time_t now = base::host::wall_clock();
        char text[32];
        dkmoPrint(ctime_r(&now, text));
    });
}

int SetCoreEnableDebugMessage(int value) { return g_CoreEnableDebugMessage = value; }
