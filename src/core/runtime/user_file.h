// Files that a user has asked for.
#pragma once
#include <string>

#include "base/bytes.h"

// As base::file. The messages of most commands, which scripts know, blame something else for a failure: so
// its cause goes to standard error, where it disturbs no document.
bool save_user_file(const std::string& path, base::Bytes content, u32 mode = 0644);
bool append_to_user_file(const std::string& path, base::Bytes content);
