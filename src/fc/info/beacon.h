// The command `-a`: switches the beacon of a port over, or tells its state.
#pragma once
#include "core/board/device.h"

int SetAdapterBeacon(SDMDevice& port);
int DisplayBeaconStatusOfSingleHBA(SDMDevice& port);
