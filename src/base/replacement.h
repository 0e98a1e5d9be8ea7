// A file that is written piece by piece and takes the place of another only when it is whole: a full disk or
// a writer who is killed leaves the old one.
#pragma once
#include <sys/stat.h>

#include <optional>
#include <string>

#include "base/bytes.h"

namespace base::file {

class Replacement {
  public:
    // A file that exists keeps its mode and owner; a new one gets `mode` without the bits of the umask. A
    // device or a pipe is simply written.
    Replacement(const std::string& path, u32 mode);
    ~Replacement();  // without commit() nothing has changed
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;

    explicit operator bool() const { return descriptor_ >= 0; }  // false after any failure
    void keep_from_others();                                     // whoever could read the old one

    bool write(Bytes data);
    bool prepare();  // all that can fail for want of room; commit() then only gives the file its name
    bool commit();

    // For a dump whose source has failed: its beginning is better than no file, but not than an earlier one.
    void commit_if_first() {
        if (!old_) commit();
    }

  private:
    bool make_ready();

    std::string target_;                 // empty for a device
    std::optional<std::string> beside_;  // its name meanwhile, if it has one
    std::optional<struct stat> old_;
    int descriptor_ = -1;
};

}  // namespace base::file
