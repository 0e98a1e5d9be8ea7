// A lock that all processes of a host share: one thread of one process holds it, and may take it again. The
// kernel gives it back when its holder dies.
//
// It is a System V set of two semaphores, which other programs read and change too: number 0 is 1 while the
// lock is free, number 1 counts down from `idle_count` with each take of the holder.
#pragma once
#include <sys/types.h>

#include <optional>

#include "base/forks.h"
#include "base/thread.h"
#include "base/types.h"

namespace base {

class AccessLock {
  public:
    // Who may change the set. With one for all, any user can keep root's programs waiting.
    enum class For : u32 { Owner = 0644, All = 0666 };
    explicit AccessLock(int idle_count, For users = For::Owner) : idle_count_(idle_count), users_(users) {}

    // Creates the set, or finds it and leaves its values as they are. One for its owner that belongs to
    // another user than root or the caller is replaced.
    bool open(u32 key);
    std::optional<int> id() const;  // nothing before a good open(); 0 is an id like any other

    // Tries `timeout` / 10 times, for 100 ms each. Fails at once when there is no set, or it has been
    // removed.
    bool take(u32 timeout);

    bool is_held_here() const;  // by this thread
    enum class Release { Done, NotHolder, Failed };
    Release release();  // a thread that does not hold the lock changes nothing

    bool remove();  // for all processes

    // The lock for a scope, if it could be had: `if (!held) return kNoMutex;`
    class [[nodiscard]] Held {
      public:
        Held(AccessLock& lock, u32 timeout) : lock_(lock), taken_(lock.take(timeout)) {
            if (taken_) stops_wait_.emplace();
        }
        ~Held() {
            if (taken_) lock_.release();
        }
        Held(const Held&) = delete;
        Held& operator=(const Held&) = delete;
        explicit operator bool() const { return taken_; }

      private:
        std::optional<StopsWait> stops_wait_;  // until others can have the lock
        AccessLock& lock_;
        const bool taken_;
    };

  private:
    std::optional<int> find_or_create(u32 key) const;
    bool begin_holding(int id);

    const int idle_count_;
    const For users_;

    mutable Guard<> guard_;  // of all below; never held while waiting
    std::optional<int> id_;
    pid_t holder_ = 0;  // the kernel's number of the thread: a forked child does not inherit the lock
    int depth_ = 0;
};

}  // namespace base
