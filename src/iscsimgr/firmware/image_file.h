// An image file that a caller names. It is read once, so that what was checked is what gets written.
#pragma once
#include <vector>

#include "base/file.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

// For a call that writes: it is read before the turn to write begins, because a pipe or a stalled mount may
// keep it waiting.
struct ImageFile {
    explicit ImageFile(const char* path)
        : path(path), content(path ? base::file::read(path) : std::nullopt) {}
    const char* const path;
    const std::optional<std::vector<u8>> content;  // nothing when it cannot be read
};

// Each call has a line and a status of its own for a file that cannot be read; the line is given the path.
inline Status read_image_file(const char* path, std::vector<u8>& content,
                              Status unreadable = ISCSI_BAD_FILE_NAME,
                              const char* line = "unable to open file [%s]\n", u32 level = kErrors) {
    auto file = base::file::read(path);
    if (!file) return FAIL(unreadable, level, line, path);
    content = std::move(*file);
    return ISCSI_OK;
}

}  // namespace iscsi
