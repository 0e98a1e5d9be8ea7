// -a: the light by which a port is found in the machine.
#pragma once
#include "cli/arguments.h"
#include "core/board/device.h"

Parsed parse_beacon();
int port_beacon(SDMDevice& port);
extern const char HBABeaconUsage[];
void DisplayFlashAdapterLEDUsage();
