#include "core/runtime/paths.h"

#include <unistd.h>

#include <algorithm>
#include <cstring>
#include <filesystem>

#include "base/cli_status.h"
#include "base/file.h"
#include "base/guard.h"
#include "base/host.h"
#include "core/runtime/console.h"
#include "core/runtime/gates.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"
#include "hbacli/commands.h"
#include "hbacli/runtime.h"

std::string g_FlashVersionCfgFileName;

namespace {
std::string g_InstallationDir, g_VTCXConfigFileName, g_MenuConfigFileName, g_GlobalAliasFileName,
    g_AliasFileName, g_VTCXExitCodesFileName;

constexpr char kAdaptersFile[] = "adapters_cna_provider.properties";
constexpr char kPreferencesFile[] = "dravo_cna_provider.properties";
constexpr char kAliasFile[] = "agent_cna_provider.properties";

std::string default_directory() { return base::host::path("/opt/Corvane_Corporation/TessarocCLI"); }

bool readable(const std::string& path) { return ::access(path.c_str(), R_OK) == 0; }

bool found_elsewhere = false;  // in /tmp or the working directory, where anybody may have put a file

int read_installation() {
    hold_standard_files();
    auto installed = [](const char* name) {
        std::string path = g_InstallationDir + "/" + name;
        return found_elsewhere && !base::file::is_ours(path) ? "" : path;
    };
    g_VTCXConfigFileName = installed(kPreferencesFile);
    g_MenuConfigFileName = installed("menu.properties");
    g_GlobalAliasFileName = base::host::path("/etc/" + std::string(kAliasFile));
    g_AliasFileName = installed(kAliasFile);
    g_VTCXExitCodesFileName = installed("dorvex-exitcodes.txt");
    g_FlashVersionCfgFileName = installed("flashcfg.properties");
    forget_preferences();
    return BuildAndParseMenuConfigFile(g_MenuConfigFileName);
}
}  // namespace

const std::string& VTCXGetInstallationDir() { return g_InstallationDir; }
std::string installed_folder(const std::string& name) {
    const std::string folder = g_InstallationDir + "/" + name;
    return found_elsewhere && !base::file::is_ours(folder) ? default_directory() + "/" + name : folder;
}

const std::string& VTCXGetConfigFileName() { return g_VTCXConfigFileName; }
const std::string& GetMenuConfigFileName() { return g_MenuConfigFileName; }
const std::string& VTCXGetAliasFileName() { return g_AliasFileName; }
const std::string& VTCXGetGlobalAliasFileName() { return g_GlobalAliasFileName; }
const std::string& VTCXGetExitCodesFileName() { return g_VTCXExitCodesFileName; }

void InitPath() {
    for (std::string* name :
         {&g_InstallationDir, &g_VTCXConfigFileName, &g_MenuConfigFileName, &g_GlobalAliasFileName,
          &g_AliasFileName, &g_VTCXExitCodesFileName, &g_FlashVersionCfgFileName})
        name->clear();
}

int VTCXSetInstallationDir(const char* directory, int most) {
    return base::guarded(-1, [&] {
        if (!directory) return -1;
        g_InstallationDir.assign(directory, strnlen(directory, static_cast<std::size_t>(std::max(most, 0))));
        return 0;
    });
}

int SetApplicationPath(char* buffer, int size) {
    return base::guarded(-1, [&] {
        if (!buffer || size < 1) return -1;
        g_InstallationDir = default_directory();
        std::snprintf(buffer, static_cast<std::size_t>(size), "%s", g_InstallationDir.c_str());
        return 0;
    });
}

const char* VTCXSetReferenceFile() {
    return base::guarded(nullptr, [&]() -> const char* {
        g_VTCXConfigFileName = g_InstallationDir + kPreferencesFile;
        return g_VTCXConfigFileName.c_str();
    });
}

int GetAppInstallationDirectory(char* buffer, int size) {
    return base::guarded(-1, [&] {
        if (!buffer) return -1;
        g_VTCXConfigFileName = default_directory() + "/" + kPreferencesFile;
        std::error_code failed;
        std::string here = std::filesystem::current_path(failed);
        if (!failed) {
            g_InstallationDir =
                base::file::is_ours(here + "/" + kPreferencesFile) ? here : default_directory();
            g_VTCXConfigFileName = g_InstallationDir + "/" + kPreferencesFile;
        }
        std::snprintf(buffer, static_cast<std::size_t>(std::max(size, 0)), "%s", g_InstallationDir.c_str());
        return 0;
    });
}

int CheckApplicationPath() {
    return base::guarded(kOutOfMemory, [&]() -> int {
        found_elsewhere = false;
        if (readable(g_InstallationDir + "/" + kAdaptersFile)) return 0;
        std::error_code failed;
        std::string here = std::filesystem::current_path(failed);
        for (const std::string& directory : {base::host::path("/tmp"), here}) {
            if (directory.empty()) return 0;
            VTCXLogMessage(kDebug, "CheckApplicationPath: Trying %s directory", directory.c_str());
            std::string file = directory + "/" + kAdaptersFile;
            if (!base::file::is_ours(file) || !readable(file)) continue;
            g_InstallationDir = directory;
            found_elsewhere = true;
            return 0;
        }
        VTCXLogMessage(kError, "Unable to open file '%s'!", (here + "/" + kAdaptersFile).c_str());
        g_InstallationDir = default_directory();
        return kInstallDirDefault;
    });
}

int SetVTCXPath() {
    return base::guarded(-1, [&] {
        found_elsewhere = false;
        g_InstallationDir = default_directory();
        return read_installation();
    });
}

int SetAppPath(const char* directory) {
    return base::guarded(kOutOfMemory, [&] {
        g_InstallationDir = directory ? directory : "";
        CheckApplicationPath();
        if (read_installation() < 0)
            VTCXLogMessage(kError, "Cannot open/read file (%s)!", g_MenuConfigFileName.c_str());
        return 0;
    });
}
