// Changes on the adapters that a management host hears of.
#pragma once
#include <atomic>

#include "base/types.h"

enum AlarmType : int {
    kPortStatusChanged = 0,
    kDatabaseRebuilt = 1,
    kPathBecameCurrent = 5,  // the text names target, port and LUN
    kNodeAliasChanged = 13,  // the text is the alias
    kPortAliasChanged = 14,
};

// Tells every host that has registered; text may be null. 0.
int CoreGenerateHostNotificationAlarm(int instance, int type, u32 status, const char* text);

// Set by the interface for management hosts as soon as one registers.
using AlarmReceiver = int (*)(int instance, int type, u32 status, const char* text);
extern std::atomic<AlarmReceiver> alarm_receiver;
