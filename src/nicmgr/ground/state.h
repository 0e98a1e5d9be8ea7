// What the library knows of itself, the lock inside the process, and the frame of an exported call.
#pragma once
#include <atomic>
#include <memory>

#include "base/forks.h"
#include "base/guard.h"
#include "base/types.h"
#include "nicmgr/library.h"

inline std::atomic<bool> gLibLoaded = false;
inline std::atomic<bool> gDemoEnabled = false;  // the property file answers in place of the adapters
inline std::atomic<bool> gNPAREnabled = false;  // at the load some adapter had a management function

bool has_feature(u32 bit);

// Guards handles, identifiers and the status of tests, for a scope; a thread may nest it. It is false while
// the library is not loaded, and callers then answer CNA_STATUS_MUTEX. It holds all the same, because a port
// test may outlive the load. Whoever holds it asks no adapter.
class [[nodiscard]] ProcessLock {
  public:
    ProcessLock();
    ~ProcessLock();
    ProcessLock(const ProcessLock&) = delete;
    ProcessLock& operator=(const ProcessLock&) = delete;
    explicit operator bool() const { return loaded_; }

  private:
    bool loaded_;
};

// A value that is only ever replaced whole: whoever reads keeps the one that it got.
template <typename T>
class Shared {
  public:
    std::shared_ptr<const T> get() const {
        std::scoped_lock guard(guard_);
        return value_;
    }
    void set(std::shared_ptr<const T> value) {
        std::scoped_lock guard(guard_);
        value_.swap(value);
    }

  private:
    mutable base::Guard<> guard_;
    std::shared_ptr<const T> value_;
};

// The work of an exported call: no exception leaves it.
template <typename Work>
CNA_STATUS exported(Work work) {
    return base::guarded<Work, CNA_STATUS>(CNA_STATUS_NO_MEMORY, CNA_STATUS_SYSTEM_CALL, work);
}

// The same behind the two checks that most calls begin with.
template <typename Work>
CNA_STATUS when_loaded(bool arguments_given, Work work) {
    if (!gLibLoaded) return CNA_STATUS_NOT_LOADED;
    return arguments_given ? exported(work) : CNA_STATUS_BAD_PARAMETER;
}
