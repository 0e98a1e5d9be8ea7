#include "base/access_lock.h"

#include <unistd.h>

#include <cerrno>
#include <utility>

#include "base/host.h"
#include "base/host_ipc.h"

namespace base {

namespace {
enum Semaphore { kFree, kNesting, kSemaphores };
constexpr std::chrono::milliseconds kTry{100};
constexpr u32 kTimeoutPerTry = 10;  // so a time-out in "milliseconds" lasts ten times as long; callers know

// Owner and creator can give the set any mode, and take it away from its holder.
bool is_ours(const IpcRights& rights) {
    const auto trusted = [](uid_t user) { return user == 0 || user == ::geteuid(); };
    return trusted(rights.owner) && trusted(rights.creator);
}
}  // namespace

std::optional<int> AccessLock::find_or_create(u32 key) const {
    const auto mode = static_cast<u32>(users_);
    for (int tries = 0; tries < 100; ++tries) {  // others may remove and create it, too
        int id = host::get_semaphores(key, kSemaphores, IPC_CREAT | IPC_EXCL | static_cast<int>(mode));
        const bool is_new = id >= 0;
        if (!is_new && errno != EEXIST) return std::nullopt;
        if (!is_new) id = host::get_semaphores(key, 1, 0);
        IpcRights rights;
        if (id < 0 || host::semaphore_rights(id, rights) != 0) continue;
        if (users_ == For::All || is_ours(rights)) {
            if (std::exchange(rights.mode, mode) != mode)  // somebody may hold it: it stays
                host::set_semaphore_rights(id, rights);
            // Whoever made it may have been killed before he had filled it. Another program does that in
            // two steps, and is not disturbed at it.
            if (!is_new && host::semaphore_value(id, kNesting) == 0) host::wait(kTry);
            if (host::fill_semaphores(id, 1, idle_count_) == 0 || errno == EAGAIN) return id;
            continue;
        }
        if (host::remove_semaphores(id) != 0 && errno == EPERM) return std::nullopt;
    }
    return std::nullopt;
}

bool AccessLock::open(u32 key) {
    std::scoped_lock guard(guard_);
    const std::optional<int> id = find_or_create(key);
    if (!id) return false;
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

bool AccessLock::is_held_here() const {
    std::scoped_lock guard(guard_);
    return holder_ == gettid();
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
