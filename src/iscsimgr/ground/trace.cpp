#include "iscsimgr/ground/trace.h"

#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <cstdio>

#include "base/file.h"
#include "base/forks.h"
#include "base/host.h"
#include "base/text.h"

namespace iscsi::trace {

namespace {
constexpr u32 kThreshold = 0xFFFF;
constexpr std::size_t kLongestLine = 512, kLongestName = 256, kLongestSuffix = 78;

std::atomic<u32> g_DebugTraceFlags = 0;  // 0 whenever lines have nowhere to go
std::atomic<u32> g_TraceDevice = ISCSI_MINUS_ONE;

base::Guard<> g_guard;  // of all below
FILE* g_DebugTraceFd = nullptr;
char g_TraceFileName[kLongestName + 1];
char g_ArchiveName[kLongestName + kLongestSuffix + 1];  // empty: no roll-over
i32 g_FileSizeMax = 0;

void close_file() {
    if (g_DebugTraceFd) std::fclose(g_DebugTraceFd);
    g_DebugTraceFd = nullptr;
}

void checkArchive() {
    if (!g_DebugTraceFd || !g_ArchiveName[0] || g_FileSizeMax < 1) return;
    if (std::ftell(g_DebugTraceFd) <= g_FileSizeMax) return;
    close_file();
    const bool archived = std::rename(g_TraceFileName, g_ArchiveName) == 0;
    if (!archived) g_ArchiveName[0] = '\0';
    g_DebugTraceFd = base::file::open(g_TraceFileName, archived ? "w" : "a");
    if (!g_DebugTraceFd) g_DebugTraceFlags = 0;
}

// A line that cannot be written is lost: no call fails for its trace, and errno stays the call's.
int put(std::string_view text) {
    const int error = errno;
    std::scoped_lock guard(g_guard);
    checkArchive();
    const u32 flags = g_DebugTraceFlags;
    std::size_t written = 0;
    if (g_DebugTraceFd) {
        written = std::fwrite(text.data(), 1, text.size(), g_DebugTraceFd);
        if (!(flags & ISCSI_TRACE_NO_FLUSH)) std::fflush(g_DebugTraceFd);
    }
    if (flags & ISCSI_TRACE_ECHO) std::fwrite(text.data(), 1, text.size(), stdout);
    errno = error;
    return static_cast<int>(written);
}

std::array<char, 26> ctime_text(std::time_t seconds) {
    std::array<char, 26> text{};
    ctime_r(&seconds, text.data());
    return text;
}

// "[time:milliseconds]"
std::array<char, 40> stamp() {
    const u64 now_ms = base::host::wall_clock_us() / 1000;
    std::array<char, 40> text;
    std::snprintf(text.data(), text.size(), "[%.24s:%05d]",
                  ctime_text(static_cast<std::time_t>(now_ms / 1000)).data(),
                  static_cast<int>(now_ms % 1000));
    return text;
}

// Of a line that is too long the end is lost, but not the line end.
void add_to_line(char (&text)[kLongestLine], const char* format, va_list arguments) {
    const std::size_t used = std::strlen(text), room = sizeof text - used;
    if (std::vsnprintf(text + used, room, format, arguments) >= static_cast<int>(room))
        text[sizeof text - 2] = '\n';
}

std::string dump_row(base::Bytes row, std::size_t offset) {
    std::string numbers, characters;
    for (std::size_t i = 0; i < 16; ++i) {
        numbers += i < row.size() ? base::format(" %02x", row[i]) : "   ";
        characters += i >= row.size()                  ? ' '
                      : row[i] >= ' ' && row[i] <= '~' ? static_cast<char>(row[i])
                                                       : '.';
    }
    return base::format("  %04zx : ", offset) + numbers + "  :  " + characters + "\n";
}
}  // namespace

Status enable(const char* file, const char* archive_suffix, i32 largest, u32 flags) {
    std::scoped_lock guard(g_guard);
    close_file();
    g_DebugTraceFlags = 0;
    g_ArchiveName[0] = '\0';
    if (flags & ISCSI_TRACE_NO_FILE) {
        if (flags & ISCSI_TRACE_ECHO) g_DebugTraceFlags = flags;
        return ISCSI_OK;
    }
    if (flags == 0 || !file) return ISCSI_OK;

    g_DebugTraceFd = base::file::open(file, "a");
    if (!g_DebugTraceFd) return static_cast<Status>(errno);
    base::set_field(g_TraceFileName, file);
    if (archive_suffix && *archive_suffix)  // else the archive would take the place of the trace itself
        std::snprintf(g_ArchiveName, sizeof g_ArchiveName, "%s%.*s", g_TraceFileName, int{kLongestSuffix},
                      archive_suffix);
    g_FileSizeMax = largest;
    g_DebugTraceFlags = flags;
    return ISCSI_OK;
}

bool wanted(u32 level) {
    const u32 flags = g_DebugTraceFlags.load(std::memory_order_relaxed), threshold = flags & kThreshold;
    return level <= threshold && flags != 0 && (!(flags & ISCSI_TRACE_EXACT_LEVEL) || level == threshold);
}

int line(const char* source, int number, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int written = vline(source, number, format, arguments);
    va_end(arguments);
    return written;
}

int vline(const char* source, int number, const char* format, va_list arguments) {
    if (const char* backslash = std::strrchr(source, '\\')) source = backslash + 1;
    char text[kLongestLine];
    std::snprintf(text, sizeof text, "%s %s(%04d): ", stamp().data(), source, number);
    add_to_line(text, format, arguments);
    return put(text);
}

void vtext(const char* format, va_list arguments) {
    char text[kLongestLine] = "";
    add_to_line(text, format, arguments);
    put(text);
}

void dump(u32 level, base::Bytes data) {
    if (!wanted(level)) return;
    std::string text = base::format("Length Showing = %zu\n", data.size());
    for (std::size_t at = 0; at < data.size(); at += 16)
        text += dump_row(data.subspan(at, std::min<std::size_t>(16, data.size() - at)), at);
    put(text);
}

void short_dump(u32 level, const u8* data, i32 length) {
    constexpr u32 kMost = 768;
    if (!wanted(level)) return;
    if (static_cast<u32>(length) > kMost) put(base::format("Actual Buffer Length %d\n", length));
    dump(level, {data, std::min(static_cast<u32>(length), kMost)});
}

void set_device(u32 device) { g_TraceDevice.store(device, std::memory_order_relaxed); }
u32 device() { return g_TraceDevice.load(std::memory_order_relaxed); }

std::string local_time_text(std::time_t seconds) { return base::format("%.24s", ctime_text(seconds).data()); }
std::string getTimePidString() { return base::format("PID=%d;%s", getpid(), stamp().data()); }

}  // namespace iscsi::trace
