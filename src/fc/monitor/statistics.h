// A port's counters and the rates that follow from them, live: `-gs`.
#pragma once
#include "core/board/device.h"

struct HBAStatisticsResult {
    u32 port_errors = 0, device_errors = 0, resets = 0, interrupts = 0, io_count = 0;
    u32 iops = 0, bps = 0;  // operations and bytes a second, since the poll before
    i32 status = 0;         // else the library's, and the counters are the old ones
    char time[16] = {};
};

int CreateThreadForHBAStatistics(SDMDevice& port);  // the monitor; the last failure of the run
int StartResetHBAStatistics(SDMDevice& port);       // with its message; only chips before 4 Gb can

HBAStatisticsResult GetHBAStatistics(SDMDevice& port);  // waits when it was asked in this second already
u32 ResetHBAStatistics(SDMDevice& port);                // the library's status

// The port's record forgets the counters and the poll before.
void forget_statistics(SDMDevice& port);
