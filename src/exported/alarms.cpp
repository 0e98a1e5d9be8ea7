#include "hbacli/alarms.h"

#include <algorithm>
#include <array>

#include "base/forks.h"
#include "core/runtime/alarm.h"

namespace {
base::Guard<> guard;
std::array<VEXIL_ALARM_CALLBACK, 32> slots{};

// Calls them in the order of their slots, on this thread.
int FC_GenerateHostNotificationAlarm(int instance, int type, u32 status, const char* text) {
    std::unique_lock lock(guard);
    auto callbacks = slots;
    lock.unlock();  // a callback may register and unregister
    for (VEXIL_ALARM_CALLBACK callback : callbacks)
        if (callback) callback(instance, type, status, text);
    return 0;
}
}  // namespace

int VEXIL_RegisterAlarmCallback(VEXIL_ALARM_CALLBACK callback) {
    std::lock_guard lock(guard);
    auto slot = std::find(slots.begin(), slots.end(), nullptr);
    if (!callback || slot == slots.end()) return -1;
    *slot = callback;
    alarm_receiver = FC_GenerateHostNotificationAlarm;
    return static_cast<int>(slot - slots.begin());
}

int VEXIL_UnregisterAlarmCallback(int slot) {
    std::lock_guard lock(guard);
    if (slot < 0 || slot >= static_cast<int>(slots.size()) || !slots[static_cast<std::size_t>(slot)])
        return -1;
    slots[static_cast<std::size_t>(slot)] = nullptr;
    return 0;
}
