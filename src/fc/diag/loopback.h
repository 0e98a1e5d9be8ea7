// `-kl`: test data through a port's own transmitter and receiver, as the user's diagnostics settings tell.
#pragma once
#include "core/board/device.h"

// With the checks of board, driver and settings. The code of the last iteration that failed, or why none ran.
int DiagnosticsLoopbackTest(SDMDevice& port);
int CreateLoopbackThreadTest(SDMDevice& port);  // without them

int CheckSupportedLoopbackType(const SDMDevice& port);  // of the settings: 0, or kDiagOptionInvalid
bool isVornPavrelCard(const SDMDevice& port);           // has no loopback
bool driver_can_loop_back(const SDMDevice& port);

void PrintWindowsDiagnosticsLoopbackHeader();  // the table's head on another platform
