#include "core/runtime/user_file.h"

#include <cerrno>
#include <cstdio>
#include <cstring>

#include "base/file.h"

namespace {
bool told(bool written, const std::string& path) {
    if (written) return true;
    const char* cause = std::strerror(errno);
    std::fflush(stdout);  // behind the line that announced the file
    std::fprintf(stderr, "Unable to write file '%s' (%s)!\n", path.c_str(), cause);
    return false;
}
}  // namespace

bool save_user_file(const std::string& path, base::Bytes content, u32 mode) {
    return told(base::file::replace(path, content, mode), path);
}

bool append_to_user_file(const std::string& path, base::Bytes content) {
    return told(base::file::append(path, content), path);
}
