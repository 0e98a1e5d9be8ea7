#include "base/adapter_writes.h"

#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

#include "base/host.h"

namespace base {

namespace {
std::string folder() { return host::path("/var/run/tessaroc"); }
std::string locked_name() { return folder() + "/adapters"; }

// A rescue system may have none of these folders yet.
void make_folder(const std::string& path) {
    if (path.empty() || ::mkdir(path.c_str(), 0755) == 0 || errno != ENOENT) return;
    make_folder(path.substr(0, path.rfind('/')));
    ::mkdir(path.c_str(), 0755);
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

std::string no_adapters_lock() { return "Unable to lock the adapters (" + locked_name() + ".lock)!"; }

AdapterWrite::AdapterWrite() {
    sigset_t ending;
    sigemptyset(&ending);
    for (int signal : {SIGHUP, SIGINT, SIGQUIT, SIGTERM}) sigaddset(&ending, signal);
    pthread_sigmask(SIG_BLOCK, &ending, &blocked_before_);
}

AdapterWrite::~AdapterWrite() { pthread_sigmask(SIG_SETMASK, &blocked_before_, nullptr); }

}  // namespace base
