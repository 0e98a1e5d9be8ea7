// The callbacks of management hosts.
#pragma once
#include "base/types.h"

// Calls them in the order of their slots, on this thread. 0.
int FC_GenerateHostNotificationAlarm(int instance, int type, u32 status, const char* text);
