// The lock that lets one thread of all processes talk to the adapters. It nests.
#pragma once
#include <chrono>
#include <functional>
#include <optional>

#include "base/access_lock.h"
#include "base/adapter_writes.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

bool CreateiscsiMgrAccessMutex();  // once it has succeeded, it does nothing

// For a scope: `Access access; if (!access) return ISCSI_NO_LOCK;`
struct Access : base::AccessLock::Held {
    Access();
};

// For a scope that reads flash, where what a writer is about to replace is erased first. The adapters' lock
// stands before ours, so nobody waits for it in here: an exception leaves the call, and with_access() begins
// it anew when the writer is done.
class [[nodiscard]] FlashReading {
  public:
    FlashReading();

  private:
    const base::AdaptersLock no_writer_;
};

// A whole call; nothing when the lock could not be had. What it has learned of the port may have changed when
// it begins anew, but not what the host has given: a count that is room and answer is written after reading.
std::optional<Status> with_access(const std::function<Status()>& work);

// This thread holds one of the two locks. So it must not wait for a thread that may want to have it.
bool keeps_others_waiting();

// Lets others at the adapters during a long job. False when the lock could not be had back. No pause while
// writers would wait all the same.
bool pause_unlocked(std::chrono::milliseconds length);

}  // namespace iscsi
