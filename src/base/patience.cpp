#include "base/patience.h"

#include "base/host.h"

namespace base {

namespace {
thread_local int t_scopes = 0;
thread_local bool t_was_in_vain = false;  // within them
}  // namespace

Patience::Patience(std::chrono::microseconds between_calls, int calls)
    : between_calls_(between_calls),
      end_us_(host::now_us() + static_cast<u64>(between_calls.count() * calls)),
      calls_(calls) {}

bool Patience::wait() {
    if (--calls_ <= 0 || host::now_us() > end_us_ || t_was_in_vain) {
        t_was_in_vain = t_scopes > 0;
        return false;
    }
    host::wait(between_calls_);
    return true;
}

OneWait::OneWait() { ++t_scopes; }
OneWait::~OneWait() {
    if (--t_scopes == 0) t_was_in_vain = false;
}

}  // namespace base
