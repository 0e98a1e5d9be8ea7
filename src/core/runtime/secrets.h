// Logins and keys of this installation, in a file that only its owner can read.
#pragma once
#include <optional>
#include <string>

// Read from the file each time and kept nowhere. Nothing when it is missing or empty, or when the file
// belongs to somebody else or others can read it.
std::optional<std::string> read_secret(const std::string& key);
