// A file that is written piece by piece and takes the place of another only when it is whole: a full disk or
// a writer who is killed leaves the old one.
#pragma once
#include <optional>
#include <string>

#include "base/bytes.h"
#include "base/place.h"

namespace base::file {

class Replacement {
  public:
    // Who writes in turn, under a lock, uses one name beside the file: what a killed writer has left there
    // goes with the next replacement.
    enum class Writers { kAtAnyTime, kInTurn };

    // Mode and owner as told in file.h. A device or a pipe is simply written.
    Replacement(const std::string& path, u32 mode, Writers writers = Writers::kAtAnyTime);
    ~Replacement();  // without commit() nothing has changed
    Replacement(const Replacement&) = delete;
    Replacement& operator=(const Replacement&) = delete;

    explicit operator bool() const { return descriptor_ >= 0; }  // false after any failure

    bool write(Bytes data);
    bool commit();

    // For a dump whose source has failed: its beginning is better than no file, but not than an earlier one.
    void commit_if_first() {
        if (!old_) commit();
    }

  private:
    bool make_ready();
    std::optional<std::string> name_beside(auto make) const;

    Place target_;
    const Writers writers_;
    std::optional<std::string> beside_;  // its name meanwhile, if it has one
    std::optional<struct stat> old_;
    int descriptor_ = -1;
};

}  // namespace base::file
