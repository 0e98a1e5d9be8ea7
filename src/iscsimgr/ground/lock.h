// The lock that lets one thread of all processes talk to the adapters. It nests.
#pragma once
#include <chrono>

#include "base/access_lock.h"

namespace iscsi {

bool CreateiscsiMgrAccessMutex();  // once it has succeeded, it does nothing

// For a scope: `Access access; if (!access) return ISCSI_NO_LOCK;`
struct Access : base::AccessLock::Held {
    Access();
};

// Lets others at the adapters during a long job. False when the lock could not be had back.
bool pause_unlocked(std::chrono::milliseconds length);

}  // namespace iscsi
