#include "sim/machine/host/clock.h"

#include <atomic>
#include <ctime>

#include "sim/machine/machine.h"

namespace sim {

u64 now_us(bool monotonic) {
    timespec now{};
    clock_gettime(monotonic ? CLOCK_MONOTONIC : CLOCK_REALTIME, &now);
    u64 us = static_cast<u64>(now.tv_sec) * 1'000'000 + static_cast<u64>(now.tv_nsec) / 1000;
    Marks& marks = *Machine::in_use().marks;
    us += std::atomic_ref(marks.lead).load();
    return monotonic ? us : us + static_cast<u64>(marks.wall);
}

u64 real_length_us(u64 us) { return std::max<u64>(us / Machine::in_use().scale, 1); }

void have_waited(u64 since_us, u64 us) {
    std::atomic_ref lead(Machine::in_use().marks->lead);
    // Several waits may end at once; the clock follows the longest and does not add them up.
    for (u64 old = lead.load();;) {
        u64 now = now_us(true), due = since_us + us;
        if (now >= due || lead.compare_exchange_strong(old, old + (due - now))) return;
    }
}

}  // namespace sim
