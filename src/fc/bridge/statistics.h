// Pages of the engine's counters, each read once.
#pragma once
#include "core/board/device.h"

// `lif`: of the logical interface, not of the port; `number`: 0 or 1.
int GetVestraStatisticsASIC(SDMDevice& port);
int GetVestraStatisticsCPU(SDMDevice& port);
int GetVestraStatisticsEthernet(SDMDevice& port, bool lif, int number);
int GetVestraStatisticsFC(SDMDevice& port, bool lif, int number);
int GetVestraStatisticsNSL(SDMDevice& port, int number);
