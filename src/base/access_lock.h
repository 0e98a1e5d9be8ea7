// A lock that all processes of a host share: one thread of one process holds it, and may take it again. The
// kernel gives it back when its holder dies.
//
// It is a System V set of two semaphores, which other programs read and change too: number 0 is 1 while the
// lock is free, number 1 counts down from `idle_count` with each take of the holder.
#pragma once
#include <sys/types.h>

#include <mutex>
#include <optional>

#include "base/types.h"

namespace base {

class AccessLock {
  public:
    constexpr AccessLock(u32 mode, int idle_count) : mode_(mode), idle_count_(idle_count) {}

    // Creates the set, or finds it and leaves it as it is.
    bool open(u32 key);
    std::optional<int> id() const;  // nothing before a good open(); 0 is an id like any other

    // Tries `timeout` / 10 times, for 100 ms each. Fails at once when there is no set, or it has been
    // removed.
    bool take(u32 timeout);

    enum class Release { Done, NotHolder, Failed };
    Release release();  // a thread that does not hold the lock changes nothing

    bool remove();  // for all processes

    // Only for the handlers of a fork: a child may not find it taken by a thread that it does not have.
    std::mutex& guard() { return guard_; }

    // The lock for a scope, if it could be had: `if (!held) return kNoMutex;`
    class [[nodiscard]] Held {
      public:
        Held(AccessLock& lock, u32 timeout) : lock_(lock), taken_(lock.take(timeout)) {}
        ~Held() {
            if (taken_) lock_.release();
        }
        Held(const Held&) = delete;
        Held& operator=(const Held&) = delete;
        explicit operator bool() const { return taken_; }

      private:
        AccessLock& lock_;
        const bool taken_;
    };

  private:
    bool begin_holding(int id);

    const u32 mode_;
    const int idle_count_;

    mutable std::mutex guard_;  // of all below; never held while waiting
    std::optional<int> id_;
    pid_t holder_ = 0;  // the kernel's number of the thread: a forked child does not inherit the lock
    int depth_ = 0;
};

}  // namespace base
