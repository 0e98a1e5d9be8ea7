// The engine's logs. VTCXLogMessage() is the one for developers: it writes only while tracing is switched on.
// CoreLogMessage() reaches the console unless the installation silences it; use it for errors of the device
// model.
#pragma once
#include "base/types.h"

enum MessageLevel : int { kPlain = 0, kInfo = 1, kWarning = 2, kError = 3, kDebug = 100, kProfile = 200 };

void VTCXLogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
int CoreLogMessage(int level, const char* pattern, ...) __attribute__((format(printf, 2, 3)));
