// The installation directory and its files. The host program names it once, before the first command.
#pragma once
#include <string>

// Host programs may also set the names one by one (hbacli/runtime.h).
struct InstalledFiles {
    std::string directory, preferences, gates, aliases, global_aliases, exit_codes;
};
extern InstalledFiles installed_files;
std::string default_directory();
constexpr char kPreferencesFile[] = "dravo_cna_provider.properties";

const std::string& VTCXGetInstallationDir();

// A folder of files that are loaded into adapters. In a directory that was found by chance, anybody may have
// put one: then it is the default directory's.
std::string installed_folder(const std::string& name);

const std::string& VTCXGetConfigFileName();       // preferences of the command line
const std::string& GetMenuConfigFileName();       // gates of commands and menu rows
const std::string& VTCXGetAliasFileName();        // aliases, QoS and link speeds: this installation's copy
const std::string& VTCXGetGlobalAliasFileName();  // and the host's
const std::string& VTCXGetExitCodesFileName();
extern std::string g_FlashVersionCfgFileName;  // flash version control; a command can name another one
