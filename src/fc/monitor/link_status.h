// The link errors of a port and its targets, live: `-ls`.
#pragma once
#include "core/board/device.h"

int CreateThreadForLinkStatus(SDMDevice& port);  // the monitor; whatever it saw, 0 or its log file's status
int StartResetLinkStatus(SDMDevice& port);       // with its message
