// The mutex that keeps processes apart while one of them partitions, flashes or surveys the adapters.
#pragma once
#include "base/access_lock.h"
#include "base/adapter_writes.h"

base::AccessLock& npar_mutex();  // created at the first use, and again when that has failed
void create_npar_mutex();        // at each load: somebody may have destroyed it

// Holds it for a scope, however long that takes.
class [[nodiscard]] NparLock : public base::AccessLock::Held {
  public:
    NparLock() : Held(npar_mutex(), ~u32{0}) {}
};

// The same for whoever writes to an adapter, who must not go on without it:
//     const WriteLock lock;
//     if (!lock) return CNA_STATUS_MUTEX;
class [[nodiscard]] WriteLock : public NparLock {
  public:
    explicit operator bool() const { return NparLock::operator bool() && turn_; }

  private:
    const base::AdapterWrite turn_;  // the other libraries do not know the mutex
};
