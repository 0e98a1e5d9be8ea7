/*
 * Formats text for the user and sends it to the console or, while that is open, to the output
 * file. Most printing ends in put(), which makes this choice; VTCXMenuLogMessage() writes straight
 * to standard output. The switches in `command` decide beforehand whether a text is shown and in
 * which style. The file's name has to be set before the file is opened.
 */
#include "core/runtime/console.h"

#include <fcntl.h>
#include <poll.h>
#include <unistd.h>

#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <tuple>

#include "base/cli_status.h"
#include "base/guard.h"
#include "base/host.h"
#include "base/text.h"
#include "core/runtime/command.h"
#include "core/runtime/log.h"
#include "core/runtime/output_file.h"
#include "hbacli/numbers.h"

namespace {
OutputFile output_file;  // takes the place of the console while it is open

// An open file takes errors too, whichever stream the caller names.
void put(const std::string& text, std::FILE* console = stdout) {
    output_file ? output_file.add(text) : static_cast<void>(std::fputs(text.c_str(), console));
}

std::string time_stamp() { return base::host::time_text("%b %d %H:%M:%S %p "); }

std::string message(int level, const std::string& text) {
    return level == kPlain ? text : VTCXTranslateMessageTypeToString(level) + (": " + text);
}
}  // namespace

void hold_standard_files() {
    for (int number : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO})
        if (::fcntl(number, F_GETFD) < 0)  // open() takes the lowest free number
            std::ignore = ::open("/dev/null", number == STDIN_FILENO ? O_WRONLY : O_RDONLY);
}

bool has_reader(std::FILE* output) {
    // No events are requested, for poll() reports errors and hang-ups regardless; the timeout of 0
    // keeps it from waiting.
    pollfd reader = {.fd = fileno(output), .events = 0, .revents = 0};
    return ::poll(&reader, 1, 0) != 1 || !(reader.revents & (POLLERR | POLLHUP));
}

bool flush_console() {
    if (output_file) return output_file.write() && output_file.has_reader();
    // Flushing comes first, since buffered text can fail only when it is written; ferror() also
    // catches failures of earlier writes.
    return std::fflush(stdout) == 0 && !std::ferror(stdout) && has_reader(stdout);
}

void dkmoPrint(const std::string& text) {
    if (!output_file && command.bSilent) return;
    if (command.bSysLog)
        put(base::format("%s: %s\n", time_stamp().c_str(), text.c_str()));
    else if (!command.bSilent)
        put(base::format("%s\n", text.c_str()));
}

void dkmoDiagnosticsPrint(const std::string& text) {
    if (!output_file && command.bSilent) return;
    put(base::format(output_file || command.bSysLog ? "%s\n" : "%s", text.c_str()));
}

void HexDump(const u8* buffer, int length) {
    base::guarded([&] {
        dkmoDiagnosticsPrint(base::format("          %02x ", 0));
        for (int i = 1; i < 15; i++) dkmoDiagnosticsPrint(base::format("%02X ", i));
        // dkmoPrint() adds the line end that closes the heading.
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
        // The offset has advanced by whole rows: after 20 bytes it is 32, printed as 000020.
        dkmoDiagnosticsPrint(base::format("%06X  \n", offset));
    });
}

void VtcxPrint(int level, const char* pattern, ...) {
    // Plain text and errors still pass while XML is on; debug messages are never shown here.
    bool hidden = level == kDebug || (level != kPlain && level != kError && command.xml());
    if (hidden || (command.bSilent && !command.bSysLog)) return;
    va_list arguments;
    va_start(arguments, pattern);
    // The cut to 255 characters comes before the level's name is added, so the whole message may
    // be longer.
    put(message(level, base::vformat(pattern, arguments).substr(0, 255)), level == kError ? stderr : stdout);
    va_end(arguments);
}

void VTCXMenuLogMessage(int level, const char* pattern, ...) {
    if (level == kDebug && !GetCoreEnableDebugMessage()) return;
    va_list arguments;
    va_start(arguments, pattern);
    std::fputs(message(level, base::vformat(pattern, arguments).substr(0, 511)).c_str(), stdout);
    va_end(arguments);
}

void debugPrint(int level, const char* pattern, ...) {
    if (!pattern || level > 2 || command.bSilent) return;
    va_list arguments;
    va_start(arguments, pattern);
    put(time_stamp() + ": " + base::vformat(pattern, arguments).substr(0, 255) + "\n");
    va_end(arguments);
}

std::size_t SetLogFileName(const std::string& name) {
    // A name of 300 characters is stored as its first 255, and 255 is returned.
    output_file.name = name.substr(0, 255);
    return output_file.name.size();
}

const std::string& GetLogFileName() { return output_file.name; }

int VTCXInitializeLogFile(const char* mode) { return mode && output_file.open(mode) ? 0 : 1; }

int VTCXUnInitializeLogFile() { return output_file.close() ? 0 : kFileWriteFailed; }
