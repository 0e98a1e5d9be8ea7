#include "base/access_lock.h"

#include <unistd.h>

#include <cerrno>

#include "base/host.h"
#include "base/host_ipc.h"

namespace base {

namespace {
enum Semaphore { kFree, kNesting, kSemaphores };
constexpr std::chrono::milliseconds kTry{100};
constexpr u32 kTimeoutPerTry = 10;  // so a time-out in "milliseconds" lasts ten times as long; callers know
}  // namespace

bool AccessLock::open(u32 key) {
    std::scoped_lock guard(guard_);
    int id = host::get_semaphores(key, kSemaphores, IPC_CREAT | IPC_EXCL | static_cast<int>(mode_));
    if (id < 0) {
        if (errno != EEXIST || (id = host::get_semaphores(key, 1, 0)) < 0) return false;
    } else if (host::set_semaphore(id, kNesting, idle_count_) != 0 ||
               host::set_semaphore(id, kFree, 1) != 0) {
        // kFree comes last, because others may be polling already. A set that never became free must not
        // stay.
        host::remove_semaphores(id);
        return false;
    }
    if (id_ != id) holder_ = 0;  // who held a set that has been removed does not hold its successor
    id_ = id;
    return true;
}

std::optional<int> AccessLock::id() const {
    std::scoped_lock guard(guard_);
    return id_;
}

bool AccessLock::take(u32 timeout) {
    std::unique_lock guard(guard_);
    if (!id_) return false;
    const int id = *id_;
    if (holder_ == gettid()) {
        if (host::change_semaphore(id, kNesting, -1) != 0) return false;
        ++depth_;
        return true;
    }
    guard.unlock();

    for (u32 tries = timeout / kTimeoutPerTry; tries > 0; --tries) {
        if (host::change_semaphore(id, kFree, -1, kTry) == 0) return begin_holding(id);
        if (errno == EINTR)
            host::wait(kTry);  // the try lasts as long as any other
        else if (errno != EAGAIN)
            return false;
    }
    return false;
}

bool AccessLock::begin_holding(int id) {
    std::scoped_lock guard(guard_);
    if (host::set_semaphore(id, kNesting, idle_count_) != 0 ||
        host::change_semaphore(id, kNesting, -1) != 0) {
        host::change_semaphore(id, kFree, +1);
        return false;
    }
    holder_ = gettid();
    depth_ = 1;
    return true;
}

AccessLock::Release AccessLock::release() {
    std::scoped_lock guard(guard_);
    if (holder_ != gettid()) return Release::NotHolder;
    bool done = host::change_semaphore(*id_, kNesting, +1) == 0;
    if (--depth_ == 0) {
        holder_ = 0;
        done = host::change_semaphore(*id_, kFree, +1) == 0;
    }
    return done ? Release::Done : Release::Failed;
}

bool AccessLock::remove() {
    std::scoped_lock guard(guard_);
    return id_ && host::remove_semaphores(*id_) == 0;
}

}  // namespace base
