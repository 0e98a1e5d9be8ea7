// How long a busy adapter is waited for, whichever road leads to it.
#pragma once
#include <chrono>

#include "base/types.h"

namespace base {

//     Patience patience(10s);
//     do status = call();
//     while (is_busy(status) && patience.wait());
class Patience {
  public:
    explicit Patience(std::chrono::microseconds between_calls, int calls = 30);
    bool wait();  // false, and at once, when the adapter was asked often enough, or in slow calls for as long

  private:
    const std::chrono::microseconds between_calls_;
    const u64 end_us_;
    int calls_;
};

// For the scope of a write and of all that settles it. Once one of its calls has waited in vain, the others
// are still made, but wait no more. Scopes nest.
class [[nodiscard]] OneWait {
  public:
    OneWait();
    ~OneWait();
    OneWait(const OneWait&) = delete;
    OneWait& operator=(const OneWait&) = delete;
};

}  // namespace base
