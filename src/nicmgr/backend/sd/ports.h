// Kallor ports: finding their functions in the FC library, and finding them again when it has renumbered
// them.
#pragma once
#include "nicmgr/backend/access.h"

void sdInitPortIdentifiers();  // in the library's order

// CNA_STATUS_NOT_FOUND for none.
CNA_STATUS sdOpenPortByPhysMACAddr(const CNA_MACADDR& address, Port& port);
CNA_STATUS sdOpenPortByAdapter(Adapter& adapter, u32 index, Port& port);
CNA_STATUS sdOpenPortByPortWWN(const CNA_WWN& wwn, Port& port);

// After a success `port.device` has the port's serial number and address. It is checked once in a call.
CNA_STATUS sdGetPortDeviceHandle(Port& port);
CNA_STATUS sdGetAdapterDeviceHandle(Adapter& adapter);  // likewise, by the serial number
// The same for what belongs to the port's own function: flash is read through that of its neighbour, too.
CNA_STATUS sdGetOwnFunction(Port& port);

Getter<u32> sdGetPortNo;

// The different addresses in an adapter's flash, whether or not the library shows a function for each.
u32 count_physical_ports(const std::string& serial);
