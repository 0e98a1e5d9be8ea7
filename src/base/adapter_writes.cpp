#include "base/adapter_writes.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "base/host.h"

namespace base {

namespace {
thread_local int t_scopes = 0;
}

std::string adapter_writes_path() { return host::path("/var/lock/tessaroc-adapters"); }

AdapterWrite::AdapterWrite() : alone_(adapter_writes_path()) {
    sigset_t ending;
    sigemptyset(&ending);
    for (int signal : {SIGHUP, SIGINT, SIGQUIT, SIGTERM}) sigaddset(&ending, signal);
    pthread_sigmask(SIG_BLOCK, &ending, &blocked_before_);
    ++t_scopes;
}

AdapterWrite::~AdapterWrite() {
    --t_scopes;
    pthread_sigmask(SIG_SETMASK, &blocked_before_, nullptr);
}

bool another_is_writing_adapters() {
    if (t_scopes > 0) return false;
    const int file = ::open((adapter_writes_path() + ".lock").c_str(), O_RDONLY | O_NOFOLLOW | O_CLOEXEC);
    if (file < 0) return false;
    const bool locked = ::flock(file, LOCK_SH | LOCK_NB) != 0;
    ::close(file);
    return locked;
}

}  // namespace base
