#include "iscsimgr/ground/lock.h"

#include <stdexcept>

#include "base/guard.h"
#include "base/host.h"

namespace iscsi {

namespace {
constexpr u32 g_AccessMutexKey = 0x11016565;
constexpr u32 kTimeout = 180000;  // half an hour
base::AccessLock g_AccessMutexHandle{99};
thread_local bool t_met_writer = false;
}  // namespace

bool CreateiscsiMgrAccessMutex() {
    return g_AccessMutexHandle.id() || g_AccessMutexHandle.open(g_AccessMutexKey);
}

Access::Access() : Held(g_AccessMutexHandle, kTimeout) {}

FlashReading::FlashReading() : no_writer_(base::file::Turn::OnlyIfFree) {
    if (!no_writer_.is_busy()) return;
    t_met_writer = true;
    throw std::runtime_error("somebody writes to an adapter");
}

std::optional<Status> with_access(const std::function<Status()>& work) {
    for (std::optional<base::AdaptersLock> no_writer;; no_writer.emplace()) {
        const Access access;
        if (!access) return std::nullopt;
        t_met_writer = false;
        const Status status = base::guarded(ISCSI_NO_MEMORY, ISCSI_FAILED, work);
        if (!t_met_writer) return status;
    }
}

bool keeps_others_waiting() {
    return g_AccessMutexHandle.is_held_here() || base::AdaptersLock::is_held_here();
}

bool pause_unlocked(std::chrono::milliseconds length) {
    if (base::AdaptersLock::is_held_here()) return true;
    g_AccessMutexHandle.release();
    base::host::wait(length);
    return g_AccessMutexHandle.take(kTimeout);
}

}  // namespace iscsi
