#include "nicmgr/ground/trace.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <cstdio>

#include "base/bytes.h"
#include "base/host.h"
#include "base/place.h"
#include "base/text.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/state.h"

namespace {
constexpr std::size_t kLongestLine = 1023;
constexpr std::string_view kStandardError = "stderr";

std::atomic<int> gTraceLevel = 5;
std::atomic<bool> has_destination = false;
base::Guard<> destination_guard;  // lines are written without the process lock, and before the load
char gTraceFile[128];

std::string destination() {
    std::scoped_lock guard(destination_guard);
    return gTraceFile;
}

// One write, so that the lines of threads and processes stay whole.
bool append(const std::string& path, const std::string& text) {
    const base::file::Place place(path);
    const int file = place ? place.open(O_WRONLY | O_APPEND | O_CREAT, 0644) : -1;
    if (file < 0) return false;
    const bool written = ::write(file, text.data(), text.size()) == static_cast<ssize_t>(text.size());
    return ::close(file) == 0 && written;
}

// A line that cannot be made or written is lost, and its caller's errno stays.
template <typename MakeLine>
void cnaLogMsg(MakeLine make_line) {
    const int error = errno;
    base::guarded([&] {
        const std::string line = make_line().substr(0, kLongestLine) + "\n", path = destination();
        if (path == kStandardError)
            std::fputs(line.c_str(), stderr);
        else
            append(path, line);
    });
    errno = error;
}

void write_line(std::string_view file, int line, const char* pattern, va_list arguments) {
    cnaLogMsg([&] {
        const int milliseconds = static_cast<int>(base::host::wall_clock_us() / 1000 % 1000);
        return base::format("%s.%03d:%s(%04d):", base::host::time_text("%H:%M:%S").c_str(), milliseconds,
                            std::string(file.substr(file.rfind('/') + 1)).c_str(), line) +
               base::vformat(pattern, arguments);
    });
}

void bridge(const char* name, const char* name_for_odd_level, int level, const char* pattern,
            va_list arguments) {
    constexpr int kEngineDebug = 100;
    const bool same_number = level >= 1 && level <= 3;
    if (is_logged(same_number ? static_cast<LogLevel>(level) : LogLevel::Debug))
        write_line(same_number || level == kEngineDebug ? name : name_for_odd_level, level, pattern,
                   arguments);
}

// The frame of the four calls that change and tell the settings.
template <typename Work>
CNA_STATUS with_settings(bool arguments_given, Work work) {
    if (!arguments_given) return CNA_STATUS_BAD_PARAMETER;
    return exported([&] {
        ProcessLock lock;
        return lock ? work() : CNA_STATUS_MUTEX;
    });
}
}  // namespace

bool is_logged(LogLevel level) { return gTraceLevel <= static_cast<int>(level) && has_destination; }

void write_log(const char* file, int line, const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    write_line(file, line, pattern, arguments);
    va_end(arguments);
}

#define BRIDGE(name)                                          \
    void name(int level, const char* pattern, ...) {          \
        va_list arguments;                                    \
        va_start(arguments, pattern);                         \
        bridge(#name, #name " ?", level, pattern, arguments); \
        va_end(arguments);                                    \
    }
BRIDGE(VTCXLogMessage)
BRIDGE(CoreLogMessage)

Profile::Profile(const char* name) : name_(has_destination ? name : nullptr) {
    if (!name_) return;
    cnaLogMsg([&] { return base::format("PROFILER ENTER FUNCTION %s", name_); });
    since_us_ = base::host::now_us();
}

Profile::~Profile() {
    if (!name_) return;
    cnaLogMsg([&] {
        const int milliseconds = static_cast<int>((base::host::now_us() - since_us_) / 1000);
        return base::format("PROFILER EXIT FUNCTION %s %d ms", name_, milliseconds) +
               (has_status_ ? base::format("  status=%d", status_) : "");
    });
}

CNA_STATUS Profile::leave(CNA_STATUS status) {
    has_status_ = true;
    return status_ = status;
}

CNA_STATUS cnaSetEventLogFile(const char* pathname) {
    return with_settings(pathname, [&] {
        if (std::strlen(pathname) >= sizeof gTraceFile) return CNA_STATUS_BUFFER_TOO_SMALL;
        if (pathname != kStandardError &&
            !append(pathname, base::format("nicMgrAPI log file set to %s\n", pathname)))
            return CNA_STATUS_FILE_ACCESS;
        std::scoped_lock guard(destination_guard);
        base::set_field(gTraceFile, pathname);
        has_destination = true;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetEventLogFileName(char* pathname, CNA_UINT32 size) {
    return with_settings(pathname && size > 0, [&] {
        safeStrCpy(pathname, destination(), size);
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaSetEventLogFilter(CNA_UINT32 level) {
    return with_settings(true, [&] {
        gTraceLevel = static_cast<int>(level);
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetEventLogFilter(CNA_UINT32* level) {
    return with_settings(level, [&] {
        *level = static_cast<u32>(gTraceLevel.load());
        return CNA_STATUS_OK;
    });
}
