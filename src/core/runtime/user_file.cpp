#include "core/runtime/user_file.h"

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "base/file.h"

bool save_user_file(const std::string& path, base::Bytes content) {
    if (base::file::replace(path, content)) return true;
    const char* cause = std::strerror(errno);
    std::fflush(stdout);  // behind the line that announced the file
    std::fprintf(stderr, "Unable to write file '%s' (%s)!\n", path.c_str(), cause);
    return false;
}
