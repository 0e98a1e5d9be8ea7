// The ports in the order that users see: adapters by serial number, each port followed by its virtual ports.
// Nearly every command walks this list.
#pragma once
#include "core/device.h"

DeviceList& GetMyDeviceList();

SDMDevice* FindDeviceInDeviceListByDeviceNumber(u32 instance);
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const base::Wwn& name);

int GetPortIndex(const SDMDevice* port);  // number of the port on its board, from 1
