// Single readings of a port: board temperature (`-tr`), SerDes parameters (`-sd`), the event trace
// (`-trace`).
#pragma once
#include "core/board/device.h"

int DisplayAdapterBoardTemperatureInfo(SDMDevice& port);
int DisplayAdapterSerdesParams(SDMDevice& port);
int GetAdapterFCTrace(SDMDevice& port, const std::string& file);
