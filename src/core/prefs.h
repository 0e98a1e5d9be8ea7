// Preference files (key=value lines) and the installation directory that holds them.
#pragma once
#include <optional>
#include <string>

// An integer of the preference file; 0 when the key or the file is missing.
int VTCXPreferenceGetKeyValue(const char* key);

const std::string& VTCXGetInstallationDir();

// Any preference file. The value of the first line with the key; nothing when there is none.
std::optional<std::string> read_preference(const std::string& path, const std::string& key);
// Sets a key, keeping every other line; 0, or 1 cannot open, 2 read error, 3 write error.
int VTCXPrefSetProperty(const std::string& path, const std::string& key, const std::string& value,
                        bool replace = true);
