// The ports in the order that users see: adapters by serial number, each port followed by its virtual ports.
// Nearly every command walks this list.
#pragma once
#include "core/board/device.h"
#include "hbacli/ports.h"

// The core's records, and one more for each bridge engine. Their addresses stay until the next build.
std::vector<std::shared_ptr<SDMDevice>>& GetMyDeviceList();
// The build has met a converged adapter, a bridge engine. The page that offers them clears both.
extern bool bFoundFcoEDevice, bHasVestraDevice;

bool hides_oldest_boards();  // a preference leaves them out of the list

// Other than the look-ups of hbacli/ports.h, these find a port that told nothing about itself, too: it can be
// shown, but not changed.
SDMDevice* find_listed_port(u32 instance);
SDMDevice* find_listed_port(const base::Wwn& name);
// The bridge engine that has its instance, for a silent port that of its board; null without one.
SDMDevice* find_engine(SDMDevice* port);
SDMDevice* FindDeviceInDeviceListByDeviceWWPN(const base::Wwn& name);

// Finds a virtual port that was made since the build, too.
SDMDevice* FindAdapterInAdapterListByWWN(const base::Wwn& name);

// Takes a port that is gone out of the list. 0, or -1 when it is not there.
int DeleteSDMDeviceFromSDMDeviceList(const SDMDevice* port);

// Whether the installation's adapters file lets this board be managed, or any.
bool isAdapterSupported(const SDMDevice* port);
bool DetectSupportedAdapter();

// The serial number that all ports of a board share. GetSerialNo() reads it from the board.
std::string GetAdapterSerialNo(const SDMDevice* port);
std::string GetSerialNo(const SDMDevice* port);
std::string GetAdapterSerialNoFromAPIs(
    const SDMDevice* port);  // as the library tells it; "N/A" without a port

// Number on the board by library and PCI function, from 1; 0 when neither tells it, -1 without a port.
int GetAdapterPciPhysicalPortNumber(const SDMDevice* port);
int GetPortIndex(const SDMDevice* port);  // as the list was built with it; 1 for a port that is not listed

void BuildVTCXDevices();  // from the core records
void FreeMyDeviceList();
