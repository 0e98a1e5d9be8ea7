// Whether some process or thread keeps others from the adapters (base/adapter_writes.h); does not wait.
#pragma once
#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include "base/host.h"

inline bool adapters_are_locked() {
    const int file =
        ::open(base::host::path("/var/run/tessaroc/adapters.lock").c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return false;
    const bool locked = ::flock(file, LOCK_SH | LOCK_NB) != 0;
    ::close(file);
    return locked;
}
