// The mutex that keeps processes apart while one of them partitions, flashes or surveys the adapters.
#pragma once
#include <optional>

#include "base/access_lock.h"
#include "base/adapter_writes.h"

void create_npar_mutex();  // at each load

// This thread holds the mutex, or the adapters' lock through any library. So it must not wait for a thread
// that may be waiting for an adapter.
bool keeps_others_from_adapters();

// What a call does. The functions of an adapter share flash and settings, so who reads or writes those waits
// for his turn; the driver itself may be asked, and told what it runs with (Sets), at any time.
enum class Use { Asks, Sets, Reads, Writes };
constexpr bool is_change(Use use) { return use == Use::Sets || use == Use::Writes; }

// The turn for a scope, which a thread may nest: the mutex, then the adapters' lock, for the other libraries
// do not know the mutex, and anybody may destroy it. Without them a reader goes on, and a writer must not:
//     const WriteLock lock;
//     if (!lock) return CNA_STATUS_MUTEX;
class [[nodiscard]] NparLock {
  public:
    explicit NparLock(Use use = Use::Reads);
    ~NparLock();
    NparLock(const NparLock&) = delete;
    NparLock& operator=(const NparLock&) = delete;
    explicit operator bool() const { return !writing_ || may_write_; }

  private:
    std::optional<base::StopsWait> stops_wait_;  // until others can have the mutex
    bool taken_ = false, may_write_ = false;
    std::optional<base::AdaptersLock> reading_;
    std::optional<base::AdapterWrite> writing_;
};
struct WriteLock : NparLock {
    WriteLock() : NparLock(Use::Writes) {}
};
