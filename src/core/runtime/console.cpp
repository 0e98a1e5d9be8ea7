#include "core/runtime/console.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <memory>
#include <tuple>

#include "base/cli_status.h"
#include "base/guard.h"
#include "base/host.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "hbacli/numbers.h"

namespace {
struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
std::unique_ptr<std::FILE, Close> g_fp;
std::string g_LogFileName;

std::FILE* destination() { return g_fp ? g_fp.get() : stdout; }

std::string time_stamp() { return base::host::time_text("%b %d %H:%M:%S %p "); }

void print_message(std::FILE* out, int level, const std::string& text) {
    if (level == kPlain)
        std::fputs(text.c_str(), out);
    else
        std::fprintf(out, "%s: %s", VTCXTranslateMessageTypeToString(level), text.c_str());
}
}  // namespace

void hold_standard_files() {
    for (int number : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        if (::fcntl(number, F_GETFD) < 0)  // open() takes the lowest free number
            std::ignore = ::open("/dev/null", number == STDIN_FILENO ? O_WRONLY : O_RDONLY);
}

bool has_reader(std::FILE* output) {
    pollfd reader = {.fd = fileno(output), .events = 0, .revents = 0};
    return ::poll(&reader, 1, 0) != 1 || !(reader.revents & (POLLERR | POLLHUP));
}

bool flush_console() {
    std::FILE* const output = destination();
    return std::fflush(output) == 0 && !std::ferror(output) && has_reader(output);
}

void dkmoPrint(const std::string& text) {
    if (!g_fp && command.bSilent) return;
    if (command.bSysLog)
        std::fprintf(destination(), "%s: %s\n", time_stamp().c_str(), text.c_str());
    else if (!command.bSilent)
        std::fprintf(destination(), "%s\n", text.c_str());
}

void dkmoDiagnosticsPrint(const std::string& text) {
    if (!g_fp && command.bSilent) return;
    std::fprintf(destination(), g_fp || command.bSysLog ? "%s\n" : "%s", text.c_str());
}

void HexDump(const u8* buffer, int length) {
    base::guarded([&] {
        dkmoDiagnosticsPrint(base::format("          %02x ", 0));
        for (int i = 1; i < 15; i++) dkmoDiagnosticsPrint(base::format("%02X ", i));
        dkmoPrint("0F ");
        int offset = 0;
        for (; offset < length; offset += 16) {
            int count = std::min(length - offset, 16);
            std::string row = base::format("%08x  ", offset), characters;
            for (int i = 0; i < count; i++) {
                u8 byte = buffer[offset + i];
                row += base::format("%02X ", byte);
                characters += byte >= 32 && byte <= 127 ? static_cast<char>(byte) : '.';
            }
            dkmoDiagnosticsPrint(row + std::string(static_cast<std::size_t>(17 - count), ' ') + characters +
                                 "\n");
        }
        dkmoDiagnosticsPrint(base::format("%06X  \n", offset));
    });
}

void VtcxPrint(int level, const char* pattern, ...) {
    bool hidden = level == kDebug || (level != kPlain && level != kError && command.xml());
    if (hidden || (command.bSilent && !command.bSysLog)) return;
    va_list arguments;
    va_start(arguments, pattern);
    print_message(g_fp              ? g_fp.get()
                  : level == kError ? stderr
                                    : stdout,
                  level, base::vformat(pattern, arguments).substr(0, 255));
    va_end(arguments);
}

void VTCXMenuLogMessage(int level, const char* pattern, ...) {
    if (level == kDebug && !GetCoreEnableDebugMessage()) return;
    va_list arguments;
    va_start(arguments, pattern);
    print_message(stdout, level, base::vformat(pattern, arguments).substr(0, 511));
    va_end(arguments);
}

void debugPrint(int level, const char* pattern, ...) {
    if (!pattern || level > 2 || command.bSilent) return;
    va_list arguments;
    va_start(arguments, pattern);
    std::fprintf(destination(), "%s: %s\n", time_stamp().c_str(),
                 base::vformat(pattern, arguments).substr(0, 255).c_str());
    va_end(arguments);
}

std::size_t SetLogFileName(const std::string& name) {
    g_LogFileName = name.substr(0, 255);
    return g_LogFileName.size();
}

const std::string& GetLogFileName() { return g_LogFileName; }

int VTCXInitializeLogFile(const char* mode) {
    if (!mode) return 1;
    g_fp.reset();
    g_fp.reset(std::fopen(g_LogFileName.c_str(), mode));
    return g_fp ? 0 : 1;
}

int VTCXUnInitializeLogFile() {
    if (!g_fp) return 0;
    // Written while it is still among the open files: a signal that ends the process now flushes only these.
    bool failed = std::fflush(g_fp.get()) != 0 || std::ferror(g_fp.get());
    failed |= std::fclose(g_fp.release()) != 0;
    return failed ? kFileWriteFailed : 0;
}
