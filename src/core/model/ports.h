// The ports in the order that users see: adapters by serial number, each port followed by its virtual ports.
// Nearly every command walks this list.
#pragma once
#include "core/board/device.h"
#include "core/model/adapters.h"
#include "hbacli/ports.h"

// Copies of the core records. Their addresses stay until the next build.
DeviceList& GetMyDeviceList();

// Other than the look-ups of hbacli/ports.h, these find a port that told nothing about itself, too: it can be
// shown, but not changed.
SDMDevice* find_listed_port(u32 instance);
SDMDevice* find_listed_port(const base::Wwn& name);
SDMDevice* find_engine(SDMDevice* port);  // the bridge engine that has its instance; null without one
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const base::Wwn& name);
SDMDevice* FindSDMDeviceInSDMDeviceList(u32 instance);  // the core record

// Takes a port that is gone out of the list. 0, or -1 when it is not there.
int DeleteSDMDeviceFromSDMDeviceList(const SDMDevice* port);

// The serial number that all ports of a board share. GetSerialNo() reads it from the board.
std::string GetAdapterSerialNo(const SDMDevice* port);
std::string GetSerialNo(const SDMDevice* port);
std::string GetAdapterSerialNoFromAPIs(
    const SDMDevice* port);  // as the library tells it; "N/A" without a port

// Number on the board by library and PCI function, from 1; 0 when neither tells it, -1 without a port.
int GetAdapterPciPhysicalPortNumber(const SDMDevice* port);

void BuildVTCXDevices();  // port list and adapter list, from the core records
void FreeMyDeviceList();
