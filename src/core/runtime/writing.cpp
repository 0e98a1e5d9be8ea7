#include "core/runtime/writing.h"

#include <unistd.h>

#include <atomic>
#include <mutex>

#include "core/runtime/per_command.h"

namespace {
std::mutex being_written;  // held by the outermost scope
thread_local int scopes = 0;
std::atomic<bool> ending = false;
PerCommand<std::optional<std::string>> refused;
}  // namespace

const std::optional<std::string>& why_not_written() { return *refused; }

WritingAdapter::WritingAdapter() {
    if (scopes > 0) {
        ++scopes;
        return;
    }
    if (!alone_.emplace()) {  // first: a signal need not wait for another process
        const CannotHoldOthersOff refusal;
        *refused = refusal.what();
        throw refusal;
    }
    being_written.lock();
    ++scopes;
    if (!ending) return;
    being_written.unlock();
    for (;;) pause();
}

WritingAdapter::~WritingAdapter() {
    if (--scopes == 0) being_written.unlock();
}

void begin_no_more_writes() { ending = true; }
void wait_for_writes() { std::lock_guard done(being_written); }
