// Where the path of a file that is to be written leads. Links are followed, but none that another user has
// left in a folder that everybody can write, such as /tmp. The folder is held open: nobody can exchange it
// meanwhile.
#pragma once
#include <sys/stat.h>

#include <optional>
#include <string>

#include "base/descriptor.h"
#include "base/types.h"

namespace base::file {

class Place {
  public:
    explicit Place(const std::string& path);  // the file need not exist, its folder must
    explicit operator bool() const { return static_cast<bool>(folder_); }  // else errno has the cause

    int folder() const { return folder_.get(); }
    const std::string& name() const { return name_; }                    // in that folder, and no link
    const std::optional<struct stat>& old() const { return old_; }       // what is there now
    bool is_special() const { return old_ && !S_ISREG(old_->st_mode); }  // a device, a pipe, a folder

    bool is_planted() const;  // by another user, in a folder that everybody can write

    int open(int flags, u32 mode = 0) const;  // -1 with errno

  private:
    bool take_step(std::string& path, int& links);

    Descriptor folder_;
    std::string name_;
    std::optional<struct stat> old_;
    bool is_open_file_ = false;  // one of /proc/self/fd, which has no other name
};

// Whose links and files may decide what we read and write.
inline bool is_trusted(uid_t owner) { return owner == 0 || owner == ::geteuid(); }

}  // namespace base::file
