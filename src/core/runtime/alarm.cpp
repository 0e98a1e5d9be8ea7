/*
 * Passes an alarm to the registered receiver, loaded once; without one it is dropped.
 */
#include "core/runtime/alarm.h"

std::atomic<AlarmReceiver> alarm_receiver = nullptr;

int CoreGenerateHostNotificationAlarm(int instance, int type, u32 status, const char* text) {
    if (AlarmReceiver receiver = alarm_receiver) receiver(instance, type, status, text);
    return 0;
}
