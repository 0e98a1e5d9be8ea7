#include "core/runtime/at_work.h"

#include <unistd.h>

#include <atomic>
#include <cstdio>
#include <mutex>
#include <new>

#include "base/cli_status.h"

namespace {
std::mutex in_use;  // held by the outermost scope
thread_local int scopes = 0;
std::atomic<bool> ending = false;
}  // namespace

AtWork::AtWork() {
    if (scopes++ == 0) in_use.lock();
}

AtWork::~AtWork() {
    if (--scopes > 0) return;
    while (ending) pause();
    in_use.unlock();
}

int at_work(const std::function<int()>& body) {
    AtWork scope;
    try {
        return body();
    } catch (const std::bad_alloc&) {
        std::fputs("Unable to allocate memory!\n", stderr);
        return kOutOfMemory;
    } catch (const std::exception& problem) {
        std::fprintf(stderr, "%s\n", problem.what());
        return 1;
    }
}

void keep_workers_from_returning() { ending = true; }
bool take_over_idle_engine() { return in_use.try_lock(); }
