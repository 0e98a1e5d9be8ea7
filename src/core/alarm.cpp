#include "core/alarm.h"

AlarmReceiver alarm_receiver = nullptr;

int CoreGenerateHostNotificationAlarm(int instance, int type, u32 status, const char* text) {
    if (alarm_receiver) alarm_receiver(instance, type, status, text);
    return 0;
}
