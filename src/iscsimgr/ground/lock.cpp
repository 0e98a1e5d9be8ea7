#include "iscsimgr/ground/lock.h"

#include <pthread.h>

#include "base/host.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
constexpr u32 g_AccessMutexKey = 0x11016565;
constexpr u32 kTimeout = 180000;  // half an hour
constinit base::AccessLock g_AccessMutexHandle{0644, 99};
}  // namespace

bool CreateiscsiMgrAccessMutex() {
    return g_AccessMutexHandle.id() || g_AccessMutexHandle.open(g_AccessMutexKey);
}

Access::Access() : Held(g_AccessMutexHandle, kTimeout) {}

bool pause_unlocked(std::chrono::milliseconds length) {
    g_AccessMutexHandle.release();
    base::host::wait(length);
    return g_AccessMutexHandle.take(kTimeout);
}

void free_mutexes_in_forks() {
    constexpr auto take = [] {
        g_AccessMutexHandle.guard().lock();
        trace::guard().lock();
    };
    constexpr auto free = [] {
        trace::guard().unlock();
        g_AccessMutexHandle.guard().unlock();
    };
    [[maybe_unused]] static const int registered = pthread_atfork(take, free, free);
}

}  // namespace iscsi
