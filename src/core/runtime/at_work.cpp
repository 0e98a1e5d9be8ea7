#include "core/runtime/at_work.h"

#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <mutex>
#include <new>

#include "base/cli_status.h"
#include "base/guard.h"

namespace {
std::mutex in_use;  // held by the outermost scope
std::mutex turn;    // likewise, but not while it waits for the user
thread_local int scopes = 0;
std::atomic<bool> ending = false;
constexpr int kFailed = 1;  // for a reason that has no status
}  // namespace

AtWork::AtWork() {
    if (scopes++ > 0) return;
    in_use.lock();
    turn.lock();
}

AtWork::~AtWork() {
    if (--scopes > 0) return;
    while (ending) pause();
    turn.unlock();
    in_use.unlock();
}

WaitingForUser::WaitingForUser() {
    if (scopes > 0) turn.unlock();
}

WaitingForUser::~WaitingForUser() {
    if (scopes > 0) turn.lock();
}

BackgroundTurn::BackgroundTurn() {
    if (scopes++ == 0) turn.lock();
}

BackgroundTurn::BackgroundTurn(std::try_to_lock_t) : held_(scopes > 0 || turn.try_lock()) {
    if (held_) ++scopes;
}

BackgroundTurn::~BackgroundTurn() {
    if (held_ && --scopes == 0) turn.unlock();
}

int at_work(const base::Borrowed<int()>& body) {
    AtWork scope;
    return base::guarded(kFailed, [&]() -> int {
        try {
            return body();
        } catch (const std::bad_alloc&) {
            std::fputs("Unable to allocate memory!\n", stderr);
            return kOutOfMemory;
        } catch (const std::exception& problem) {
            std::fprintf(stderr, "%s\n", problem.what());
            return kFailed;
        }
    });
}

void keep_workers_from_returning() { ending = true; }

bool take_over_idle_engine() {
    if (!in_use.try_lock()) return false;
    turn.lock();
    ++scopes;  // the host's exit handlers run on this thread, and may call the engine
    return true;
}
