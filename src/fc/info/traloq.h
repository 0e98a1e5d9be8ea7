// Traloq, a fabric feature that is one setting of the FC driver: `-ss`. The FC library has no call that reads
// or changes it, so every request ends with the reason why it cannot be served.
#pragma once
#include "core/board/device.h"

int GetTraloqStatusFC(SDMDevice& port);
int ConfigureTraloqFC(SDMDevice& port, bool enable);

// Through the first port whose chip has the feature.
int GetTraloqStatusFCAllAdapters();
int ConfigureTraloqFCAllAdapters(bool enable);
