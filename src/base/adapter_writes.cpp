#include "base/adapter_writes.h"

#include <unistd.h>

#include <cstdlib>
#include <utility>

#include "base/host.h"

namespace base {

namespace {
std::string folder() { return host::path("/var/run/tessaroc"); }
std::string locked_name() { return folder() + "/adapters"; }

thread_local int t_scopes = 0;
thread_local bool t_has_adapters = false;       // through this library
thread_local bool t_keeps_from_ending = false;  // by `under_way`
thread_local bool t_ends_process = false;

struct Writes {
    std::mutex under_way;  // taken with the adapters' lock, so it is free but for who ends the process
    std::atomic<bool> signalled = false, ending = false;

    const AtForks at_forks{this, [](void* writes) { static_cast<Writes*>(writes)->begin_anew(); }};
    void begin_anew() {
        new (&under_way) std::mutex;
        signalled = ending = false;
        t_scopes = 0;
        t_has_adapters = t_keeps_from_ending = t_ends_process = false;
        if (!host::is_starting_program()) host::keep_while_programs_run(-1);
    }
} writes;

[[noreturn]] void stay() {
    for (;;) ::pause();
}
}  // namespace

AdaptersLock::AdaptersLock(file::Turn turn) {
    file::make_folder(folder());
    if (file::is_ours(folder())) lock_.emplace(locked_name(), turn);
    if (!lock_ || lock_->descriptor() < 0) return;
    t_has_adapters = true;
    host::keep_while_programs_run(lock_->descriptor());
}

AdaptersLock::~AdaptersLock() {
    if (!lock_ || lock_->descriptor() < 0) return;
    host::keep_while_programs_run(-1);
    t_has_adapters = false;
}

bool AdaptersLock::is_held_here() { return file::Lock::is_held_here(locked_name()); }

std::string no_adapters_lock() { return "Unable to lock the adapters (" + locked_name() + ".lock)!"; }

bool UncutWrite::is_under_way() { return t_scopes > 0; }

UncutWrite::UncutWrite() {
    [[maybe_unused]] static const int registered = std::atexit(wait_for_writes);
    if (t_scopes == 0) {
        alone_.emplace();
        if (!*alone_) return;
        // As a part of another library's write it ends with that, whatever the process does.
        if (t_has_adapters) {
            writes.under_way.lock();
            if (writes.ending && !t_ends_process) {
                writes.under_way.unlock();
                alone_.reset();  // for who ends the process
                if (writes.signalled) stay();
                return;
            }
            t_keeps_from_ending = true;
        }
    }
    ++t_scopes;
    has_begun_ = true;
}

// The adapters' lock goes last, or the next writer would find `under_way` taken.
UncutWrite::~UncutWrite() {
    if (!has_begun_ || t_scopes == 0 || --t_scopes > 0) return;
    if (std::exchange(t_keeps_from_ending, false)) writes.under_way.unlock();
}

void begin_no_more_writes() { writes.signalled = writes.ending = true; }

void wait_for_writes() {
    writes.ending = true;
    t_ends_process = true;
    if (!t_keeps_from_ending) std::scoped_lock until_the_last_one_ends(writes.under_way);
}

}  // namespace base
