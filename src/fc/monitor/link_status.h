// The link errors of a port and its targets, live: `-ls`.
#pragma once
#include "core/board/device.h"

int CreateThreadForLinkStatus(SDMDevice& port);  // the monitor; 0, whatever it saw
int StartResetLinkStatus(SDMDevice& port);       // with its message
