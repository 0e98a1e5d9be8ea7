// What the engine's processor has kept of its last panic: registers, last words, and all counters at that
// time.
#pragma once
#include "core/board/device.h"

// The report is text, under -x too, where only the counters take their XML form.
int GetVestraPanicLog(SDMDevice& port);
int PrintPanicLogData(base::Bytes block);

// For host programs: hbacli/survey.h.
int DisplayVestraPanicLogData(SDMDevice& engine);
int PrintVestraPanicLogList(SDMDevice& engine);
