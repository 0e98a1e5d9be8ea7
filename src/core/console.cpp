/*
 * Sends the user's text to the log file while one is open, and to standard output otherwise.
 * SetLogFileName has to come before VTCXInitializeLogFile, which opens the file by the stored
 * name.
 */
#include "core/console.h"

#include <cstdio>
#include <memory>

#include "base/host.h"
#include "core/command.h"

namespace {
struct Close {
    void operator()(std::FILE* file) const { std::fclose(file); }
};
std::unique_ptr<std::FILE, Close> g_fp;
std::string g_LogFileName;

std::FILE* destination() { return g_fp ? g_fp.get() : stdout; }

std::string time_stamp() {
    std::time_t now = base::host::wall_clock();
    std::tm parts{};
    char text[64];
    return {text, std::strftime(text, sizeof text, "%b %d %H:%M:%S %p ", localtime_r(&now, &parts))};
}
}  // namespace

void dkmoPrint(const std::string& text) {
    if (!g_fp && command.bSilent) return;
    if (command.bSysLog)
        std::fprintf(destination(), "%s: %s\n", time_stamp().c_str(), text.c_str());
    else if (!command.bSilent)
        std::fprintf(destination(), "%s\n", text.c_str());
}

void dkmoDiagnosticsPrint(const std::string& text) {
    if (!g_fp && command.bSilent) return;
    // In a file or in the system log's style each text ends its line. On the console nothing is
    // added, so that later output can go on behind it.
    std::fprintf(destination(), g_fp || command.bSysLog ? "%s\n" : "%s", text.c_str());
}

std::size_t SetLogFileName(const std::string& name) {
    g_LogFileName = name.substr(0, 255);
    return g_LogFileName.size();
}

const std::string& GetLogFileName() { return g_LogFileName; }

int VTCXInitializeLogFile(const char* mode) {
    if (!mode) return 1;
    // The old file is closed first, so its text is written out before the same name is opened
    // again.
    g_fp.reset();
    g_fp.reset(std::fopen(g_LogFileName.c_str(), mode));
    return g_fp ? 0 : 1;
}

void VTCXUnInitializeLogFile() { g_fp.reset(); }
