// Preference files (base/preferences.h). A file is parsed once and then answered from memory, until it
// changes.
#pragma once
#include <optional>
#include <string>

#include "base/preferences.h"
#include "core/runtime/paths.h"

// An integer of the preference file; 0 when the key or the file is missing.
int VTCXPreferenceGetKeyValue(const char* key);

// Any preference file. The value of the first line with the key; nothing when there is none.
std::optional<std::string> read_preference(const std::string& path, const std::string& key);
// Sets a key, keeping every other line; 0, or 1 cannot open, 2 read error, 3 write error.
int VTCXPrefSetProperty(const std::string& path, const std::string& key, const std::string& value,
                        bool replace = true);
int set_preferences(const std::string& path, const base::PreferenceValues& values, bool replace = true);

// The host's alias file, which also keeps QoS and link speeds. The installation has a copy of it, which
// follows every change and stands in where the file is missing. Results as above.
std::optional<std::string> read_host_property(const std::string& key);
int set_host_property(const std::string& key, const std::string& value);
int set_host_properties(const base::PreferenceValues& values);

// The key that ends a running test: a character below 128, 10 for Enter.
int GetAsciiAbortConfigKey();

// Reads the files anew; for the start of a command.
void forget_preferences();
