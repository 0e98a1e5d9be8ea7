#include "core/runtime/writing.h"

#include <unistd.h>

#include <atomic>
#include <mutex>

#include "base/host.h"

namespace {
std::mutex being_written;  // held by the outermost scope
thread_local int scopes = 0;
std::atomic<bool> ending = false;
}  // namespace

WritingAdapter::WritingAdapter() {
    if (scopes++ > 0) return;
    // First, because a signal need not wait for another process. A host that has no place for the lock's file
    // (a rescue system) must still be able to mend its adapters.
    alone_.emplace(base::host::path("/var/lock/tessaroc-adapters"));
    being_written.lock();
    if (!ending) return;
    being_written.unlock();
    for (;;) pause();
}

WritingAdapter::~WritingAdapter() {
    if (--scopes == 0) being_written.unlock();
}

void begin_no_more_writes() { ending = true; }
void wait_for_writes() { std::lock_guard done(being_written); }
