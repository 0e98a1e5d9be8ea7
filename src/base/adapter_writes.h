// The functions of a converged adapter share one flash, whose small regions share their sectors, and each of
// the three libraries writes it over a road of its own. So of all processes and libraries of a host only one
// writes to adapters at a time. libnicmgr and libiscsimgr read flash under the same lock.
//
// Locks have one order. Who holds one of them takes none that stands before it, and waits for no thread that
// may need what he holds:
//   1. the driver store's (core/driver/store_options.h)
//   2. the NPAR mutex (nicmgr/ground/access_mutex.h)
//   3. the adapters' lock, here
//   4. the access lock of libiscsimgr (iscsimgr/ground/lock.h)
//   5. the core's, and those of files
#pragma once
#include <optional>
#include <string>

#include "base/file.h"
#include "base/thread.h"

namespace base {

// The lock itself, for a scope. It lies in a folder that only root can write, so nobody else can hold writers
// up or take their lock away. When it cannot be had, nothing may be written: two writers would undo each
// other.
class [[nodiscard]] AdaptersLock {
  public:
    explicit AdaptersLock(file::Turn turn = file::Turn::Awaited);
    ~AdaptersLock();
    AdaptersLock(const AdaptersLock&) = delete;
    AdaptersLock& operator=(const AdaptersLock&) = delete;
    explicit operator bool() const { return lock_ && *lock_; }
    bool is_busy() const { return lock_ && lock_->is_busy(); }  // for Turn::OnlyIfFree
    static bool is_held_here();                                 // by this thread, through any library

  private:
    std::optional<file::Lock> lock_;
};
std::string no_adapters_lock();  // why a change was refused, for the user

// A write that the end of the process does not cut: whoever ends it waits for the end of the scope, unless he
// does so within it. Scopes nest.
class [[nodiscard]] UncutWrite {
  public:
    static bool is_under_way();  // on this thread

    // Waits for the adapters' lock. While the process ends, nothing is begun any more: after a signal this
    // does not return, and after exit() it is as if the lock could not be had.
    UncutWrite();
    ~UncutWrite();
    UncutWrite(const UncutWrite&) = delete;
    UncutWrite& operator=(const UncutWrite&) = delete;
    explicit operator bool() const { return has_begun_; }

  private:
    std::optional<AdaptersLock> alone_;
    bool has_begun_ = false;
};

// For whoever ends the process. The first may be called in a signal handler; the second returns when nobody
// writes, and nobody but its caller will.
void begin_no_more_writes();
void wait_for_writes();

// The turn to write, from before the read of what is to be changed. A thread may nest it, through the other
// libraries, too.
//     const base::AdapterWrite turn;
//     if (!turn) return ...;
//
// The signals that ask a process to end wait for the end of the scope, as far as they come to this thread.
class [[nodiscard]] AdapterWrite {
  public:
    explicit operator bool() const { return static_cast<bool>(uncut_); }

  private:
    UncutWrite uncut_;
    EndingSignalsWait signals_;  // not while it waits for its turn
};

}  // namespace base
