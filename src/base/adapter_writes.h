// The functions of a converged adapter share one flash, whose small regions share their sectors, and each of
// the three libraries writes it over a road of its own. So of all processes and libraries of a host only one
// writes to adapters at a time. libnicmgr and libiscsimgr read flash under the same lock.
#pragma once
#include <signal.h>

#include <optional>
#include <string>

#include "base/file.h"

namespace base {

// The lock itself, for a scope. It lies in a folder that only root can write, so nobody else can hold writers
// up or take their lock away. When it cannot be had, nothing may be written: two writers would undo each
// other.
class [[nodiscard]] AdaptersLock {
  public:
    AdaptersLock();
    ~AdaptersLock();
    AdaptersLock(const AdaptersLock&) = delete;
    AdaptersLock& operator=(const AdaptersLock&) = delete;
    explicit operator bool() const { return lock_ && *lock_; }

  private:
    std::optional<file::Lock> lock_;
};
std::string no_adapters_lock();  // why a change was refused, for the user

// The turn to write, from before the read of what is to be changed. It is taken after a library's own lock.
// A thread may nest it, through the other libraries, too.
//     const base::AdapterWrite turn;
//     if (!turn) return ...;
//
// The signals that ask a process to end wait for the end of the scope, as far as they come to this thread.
class [[nodiscard]] AdapterWrite {
  public:
    AdapterWrite();
    ~AdapterWrite();
    AdapterWrite(const AdapterWrite&) = delete;
    AdapterWrite& operator=(const AdapterWrite&) = delete;
    explicit operator bool() const { return static_cast<bool>(alone_); }

  private:
    const AdaptersLock alone_;
    sigset_t blocked_before_;
};

}  // namespace base
