// The functions of a converged adapter share one flash, whose small regions share their sectors, and each of
// the three libraries writes it over a road of its own. So of all processes and libraries of a host only one
// writes to adapters at a time.
#pragma once
#include <signal.h>

#include <string>

#include "base/file.h"

namespace base {

// What a writer locks. A host that has no place for it (a rescue system) must still be able to mend its
// adapters, so nobody insists on the lock.
std::string adapter_writes_path();

// The turn to write, from before the read of what is to be changed. It is taken after a library's own lock,
// and nests within one library only.
//
// The signals that ask a process to end wait for the end of the scope, as far as they come to this thread.
class [[nodiscard]] AdapterWrite {
  public:
    AdapterWrite();
    ~AdapterWrite();
    AdapterWrite(const AdapterWrite&) = delete;
    AdapterWrite& operator=(const AdapterWrite&) = delete;

  private:
    const file::Lock alone_;
    sigset_t blocked_before_;
};

bool another_is_writing_adapters();  // a process or a thread; does not wait

}  // namespace base
