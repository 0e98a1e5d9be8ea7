#include "base/adapter_writes.h"

#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <memory>
#include <utility>

#include "base/host.h"

namespace base {

namespace {
std::string folder() { return host::path("/var/run/tessaroc"); }
std::string locked_name() { return folder() + "/adapters"; }
std::string undo_folder() { return host::path("/var/lib/tessaroc"); }  // outlives a restart of the host
constexpr std::string_view kUndo = ".undo";

// A rescue system may have none of these folders yet.
void make_folder(const std::string& path) {
    if (path.empty() || ::mkdir(path.c_str(), 0755) == 0 || errno != ENOENT) return;
    make_folder(path.substr(0, path.rfind('/')));
    ::mkdir(path.c_str(), 0755);
}

thread_local int t_scopes = 0;
thread_local bool t_has_adapters = false;       // through this library
thread_local bool t_keeps_from_ending = false;  // by `under_way`
thread_local bool t_ends_process = false;

struct Writes {
    std::mutex under_way;  // taken with the adapters' lock, so nobody waits for it but who ends the process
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
    make_folder(folder());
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

std::vector<std::string> cut_writes() {
    std::vector<std::string> names;
    const std::string folder = undo_folder();
    const std::unique_ptr<DIR, int (*)(DIR*)> listing(::opendir(folder.c_str()), ::closedir);
    if (!listing || !file::is_ours(folder)) return names;
    while (const dirent* entry = ::readdir(listing.get()))
        if (std::string_view(entry->d_name).ends_with(kUndo)) names.push_back(folder + "/" + entry->d_name);
    return names;
}

std::string name_for_undo(const std::string& adapter) {
    make_folder(undo_folder());
    return undo_folder() + "/" + adapter + std::string(kUndo);
}

bool UncutWrite::is_under_way() { return t_scopes > 0; }

UncutWrite::UncutWrite() {
    [[maybe_unused]] static const int registered = std::atexit(wait_for_writes);
    if (t_scopes == 0) {
        alone_.emplace();
        if (!*alone_) return;
        // As a part of another library's write it ends with that, whatever the process does.
        if (t_has_adapters && !t_ends_process) {
            t_keeps_from_ending = !writes.ending && writes.under_way.try_lock();
            if (!t_keeps_from_ending) {
                alone_.reset();  // for who ends the process
                if (writes.signalled) stay();
                return;
            }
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
    if (!std::exchange(t_ends_process, true) && !t_keeps_from_ending) writes.under_way.lock();  // for good
}

}  // namespace base
