#include "hbacli/runtime.h"

#include <unistd.h>

#include <cstdarg>
#include <cstring>
#include <filesystem>

#include "base/file.h"
#include "base/guard.h"
#include "base/host.h"
#include "core/runtime/console.h"
#include "core/runtime/gates.h"
#include "core/runtime/paths.h"
#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"
#include "core/runtime/trace_file.h"

namespace {
std::unique_ptr<std::FILE, int (*)(std::FILE*)> trace_file(nullptr, std::fclose);
}

int VTCXInitializeTraceFile(const char* mode) {
    if (!mode) return 1;
    trace_file.reset(base::file::open(g_TraceFileName.c_str(), mode));
    return trace_file ? 0 : 1;
}

void VTCXUnInitializeTraceFile() { trace_file.reset(); }

int kb_getc_w() {
    for (;;) {
        char key;
        ssize_t size = ::read(STDIN_FILENO, &key, 1);
        if (size == 1) return static_cast<unsigned char>(key);
        if (size < 0 || !isatty(STDIN_FILENO)) return 0;
        base::host::wait(std::chrono::milliseconds(20));
    }
}

int GetEnterKeystroke() {
    DKMO_GetEnterKeystroke();
    discard_typed_keys();
    return 0;
}

int OSD_ClearScreen() { return std::fputs("\033[H\033[2J", stdout) < 0 || std::fflush(stdout) != 0; }

int CV_Unicode_StdPrint(const char* pattern, ...) {
    va_list arguments;
    va_start(arguments, pattern);
    char text[512];
    std::vsnprintf(text, sizeof text, pattern, arguments);
    va_end(arguments);
    std::fputs(text, stdout);
    return static_cast<int>(std::strlen(text));
}
int CV_Unicode_DBGPrint() { return 0; }

int PrintCommandLineOptionStatus(int rows) {
    return base::guarded(-1, [&] {
        int row = 1;
        for (; row < std::min(rows, static_cast<int>(ParserConfig.size())); row++) {
            const CLParserConfig& gate = ParserConfig[static_cast<std::size_t>(row)];
            debugPrint(4, "Index: %d", row);
            debugPrint(4, "Names: %s", gate.CL_Name.c_str());
            debugPrint(4, "Default Value: %d", 0);  // no file has any
            debugPrint(4, "User Value: %d", gate.CL_UserValue);
        }
        return row;
    });
}

void InitPath() {
    installed_files = {};
    g_FlashVersionCfgFileName.clear();
}

int VTCXSetInstallationDir(const char* directory, int most) {
    return base::guarded(-1, [&] {
        if (!directory) return -1;
        installed_files.directory.assign(directory,
                                         strnlen(directory, static_cast<std::size_t>(std::max(most, 0))));
        return 0;
    });
}

int SetApplicationPath(char* buffer, int size) {
    return base::guarded(-1, [&] {
        if (!buffer || size < 1) return -1;
        installed_files.directory = default_directory();
        std::snprintf(buffer, static_cast<std::size_t>(size), "%s", installed_files.directory.c_str());
        return 0;
    });
}

const char* VTCXSetReferenceFile() {
    return base::guarded(nullptr, [&]() -> const char* {
        installed_files.preferences = installed_files.directory + kPreferencesFile;
        return installed_files.preferences.c_str();
    });
}

int GetAppInstallationDirectory(char* buffer, int size) {
    return base::guarded(-1, [&] {
        if (!buffer) return -1;
        installed_files.preferences = default_directory() + "/" + kPreferencesFile;
        std::error_code failed;
        std::string here = std::filesystem::current_path(failed);
        if (!failed) {
            installed_files.directory =
                base::file::is_ours(here + "/" + kPreferencesFile) ? here : default_directory();
            installed_files.preferences = installed_files.directory + "/" + kPreferencesFile;
        }
        std::snprintf(buffer, static_cast<std::size_t>(std::max(size, 0)), "%s",
                      installed_files.directory.c_str());
        return 0;
    });
}
