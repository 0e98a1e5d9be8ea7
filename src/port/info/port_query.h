// Single values of a port, asked from the library at the call.
#pragma once
#include <string>

#include "core/board/device.h"

// The value, or the library's status when it cannot be had.
u32 GetAdapterPortState(const SDMDevice& port);       // 1 up; 2, 3 down
u32 GetAdapterConnectionMode(const SDMDevice& port);  // 1 point to point, 2 loop

// As the port's record has it; else its id counts as one on a loop.
inline bool is_point_to_point(const SDMDevice& port) { return port.DevicePortProperty.ConnectionMode == 1; }

// The firmware in flash, "8.04.00" or "N/A". 0, or 135 when the adapter does not answer.
int GetAdapterFlashFirmwareVersion(const SDMDevice& port, std::string& version);
