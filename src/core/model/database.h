// Builds the list of core/board/device.h: a record for each port that the FC library opens, with its
// properties, NVRAM images, targets and LUNs.
#pragma once

int CoreInitialize();         // the core's settings, and an empty list. 0
int CoreUninitialize();       // an empty list again. 0
int CoreInitializeDevices();  // adds to the list, which the caller has emptied. 0
void RemoveAllDevicesFromDeviceList();

// Builds it anew after a change and tells management hosts of it. Each port keeps its link-down state. 0
//
// The copies of the port list (core/model/ports.h) are left with closed handles and the old targets: a
// command that goes on with them calls BuildVTCXDevices() first.
int CoreReinitializeDevices(int event);
