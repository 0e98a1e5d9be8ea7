// What the engine's processor has kept of its last panic: registers, last words, and all counters at that
// time.
#pragma once
#include "core/board/device.h"

// The report is text, under -x too, where only the counters take their XML form.
int GetVestraPanicLog(SDMDevice& port);
int PrintPanicLogData(base::Bytes block);

int DisplayVestraPanicLogData(SDMDevice& port);  // the same, but under -x only the adapter's empty element
void PrintVestraPanicLogList(const SDMDevice& port, base::Bytes block);  // type and length alone
