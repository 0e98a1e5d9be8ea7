// An FC device-management library that lives in memory and answers at once, so that what is left is the
// engine's own time. Any number of ports, each seeing its own targets with LUNs.
#pragma once
#include "base/types.h"

struct Host {
    u32 ports = 0, targets = 0, luns = 0;  // targets of each port, LUNs of each target
};
extern Host host;
extern u64 library_calls;
