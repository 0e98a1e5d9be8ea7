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
thread_local bool t_ends_process = false;

struct Writes {
    std::mutex under_way;  // others are held off before, so nobody waits for it but who ends the process
    std::atomic<bool> ending = false, exiting = false;

    const AtForks at_forks{this, [](void* writes) { static_cast<Writes*>(writes)->begin_anew(); }};
    void begin_anew() {
        new (&under_way) std::mutex;
        ending = exiting = t_ends_process = false;
        t_scopes = 0;
    }
} writes;

[[noreturn]] void stay() {
    for (;;) ::pause();
}
}  // namespace

AdaptersLock::AdaptersLock() {
    make_folder(folder());
    if (file::is_ours(folder())) lock_.emplace(locked_name());
    if (lock_ && lock_->descriptor() >= 0) host::keep_while_programs_run(lock_->descriptor());
}

AdaptersLock::~AdaptersLock() {
    if (lock_ && lock_->descriptor() >= 0) host::keep_while_programs_run(-1);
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

void UncutWrite::begin(const std::function<void()>& let_go) {
    [[maybe_unused]] static const int registered = std::atexit([] {
        writes.exiting = true;
        wait_for_writes();
    });
    if (t_scopes == 0 && !t_ends_process && (writes.ending || !writes.under_way.try_lock())) {
        let_go();
        stay();
    }
    ++t_scopes;
    has_begun_ = true;
}

UncutWrite::~UncutWrite() {
    if (!has_begun_ || t_scopes == 0 || --t_scopes > 0 || t_ends_process) return;
    writes.under_way.unlock();
    if (writes.exiting) stay();
}

void begin_no_more_writes() { writes.ending = true; }

void wait_for_writes() {
    writes.ending = true;
    if (!std::exchange(t_ends_process, true) && t_scopes == 0) writes.under_way.lock();  // for good
}

AdapterWrite::AdapterWrite() {
    alone_.emplace();
    if (!*alone_) return;
    signals_.emplace();
    uncut_.begin([&] { alone_.reset(); });
}

}  // namespace base
