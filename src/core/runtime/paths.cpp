#include "core/runtime/paths.h"

#include <unistd.h>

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

InstalledFiles installed_files;
std::string g_FlashVersionCfgFileName;

namespace {
constexpr char kAdaptersFile[] = "adapters_cna_provider.properties";
constexpr char kAliasFile[] = "agent_cna_provider.properties";

bool readable(const std::string& path) { return ::access(path.c_str(), R_OK) == 0; }

bool found_elsewhere = false;  // in /tmp or the working directory, where anybody may have put a file

bool is_ours_throughout(const std::string& folder) {
    using namespace std::filesystem;
    std::error_code failed;
    bool ours = base::file::is_ours(folder);
    recursive_directory_iterator file(folder, directory_options::follow_directory_symlink, failed), end;
    for (; ours && !failed && file != end; file.increment(failed)) ours = base::file::is_ours(file->path());
    return ours && !failed;
}

int read_installation() {
    hold_standard_files();
    auto installed = [](const char* name) {
        std::string path = installed_files.directory + "/" + name;
        return found_elsewhere && !base::file::is_ours(path) ? "" : path;
    };
    installed_files.preferences = installed(kPreferencesFile);
    installed_files.gates = installed("menu.properties");
    installed_files.global_aliases = base::host::path("/etc/" + std::string(kAliasFile));
    installed_files.aliases = installed(kAliasFile);
    installed_files.exit_codes = installed("dorvex-exitcodes.txt");
    g_FlashVersionCfgFileName = installed("flashcfg.properties");
    forget_preferences();
    return BuildAndParseMenuConfigFile(installed_files.gates);
}
}  // namespace

std::string default_directory() { return base::host::path("/opt/Corvane_Corporation/TessarocCLI"); }

const std::string& VTCXGetInstallationDir() { return installed_files.directory; }
std::string installed_folder(const std::string& name) {
    const std::string folder = installed_files.directory + "/" + name;
    return found_elsewhere && !is_ours_throughout(folder) ? default_directory() + "/" + name : folder;
}

const std::string& VTCXGetConfigFileName() { return installed_files.preferences; }
const std::string& GetMenuConfigFileName() { return installed_files.gates; }
const std::string& VTCXGetAliasFileName() { return installed_files.aliases; }
const std::string& VTCXGetGlobalAliasFileName() { return installed_files.global_aliases; }
const std::string& VTCXGetExitCodesFileName() { return installed_files.exit_codes; }

int CheckApplicationPath() {
    return base::guarded(kOutOfMemory, [&]() -> int {
        found_elsewhere = false;
        if (readable(installed_files.directory + "/" + kAdaptersFile)) return 0;
        std::error_code failed;
        std::string here = std::filesystem::current_path(failed);
        for (const std::string& directory : {base::host::path("/tmp"), here}) {
            if (directory.empty()) return 0;
            VTCXLogMessage(kDebug, "CheckApplicationPath: Trying %s directory", directory.c_str());
            std::string file = directory + "/" + kAdaptersFile;
            if (!base::file::is_ours(file) || !readable(file)) continue;
            installed_files.directory = directory;
            found_elsewhere = true;
            return 0;
        }
        VTCXLogMessage(kError, "Unable to open file '%s'!", (here + "/" + kAdaptersFile).c_str());
        installed_files.directory = default_directory();
        return kInstallDirDefault;
    });
}

int SetVTCXPath() {
    return base::guarded(-1, [&] {
        found_elsewhere = false;
        installed_files.directory = default_directory();
        return read_installation();
    });
}

int SetAppPath(const char* directory) {
    return base::guarded(kOutOfMemory, [&] {
        installed_files.directory = directory ? directory : "";
        CheckApplicationPath();
        if (read_installation() < 0)
            VTCXLogMessage(kError, "Cannot open/read file (%s)!", installed_files.gates.c_str());
        return 0;
    });
}
