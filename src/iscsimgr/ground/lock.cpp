#include "iscsimgr/ground/lock.h"

#include "base/host.h"

namespace iscsi {

namespace {
constexpr u32 g_AccessMutexKey = 0x11016565;
constexpr u32 kTimeout = 180000;  // half an hour
base::AccessLock g_AccessMutexHandle{99};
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

}  // namespace iscsi
