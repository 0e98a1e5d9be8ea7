// The installation directory and its files. The host program names it once, before the first command.
#pragma once
#include <string>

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
