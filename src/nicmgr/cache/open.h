// Which back end serves a port, and whether a port or adapter is still there. Nothing here makes a handle.
#pragma once
#include "nicmgr/ground/handles.h"

// The first of them in a process gives the ports their identifiers, and fails when that does. The result is
// that of the last back end asked.
CNA_STATUS open_port_by_address(const CNA_MACADDR& address, Port& port);
CNA_STATUS open_port_by_interface(const std::string& ifname, Port& port);
CNA_STATUS open_port_by_wwn(const CNA_WWN& wwn, Port& port);
CNA_STATUS open_port_of_adapter(CNA_HANDLE adapter, u32 index, Port& port);

// Asks the device. A Kallor function that has moved is found again.
CNA_STATUS confirm(Port& port);
CNA_STATUS validatePortHandle(CNA_HANDLE handle, Port& port);
CNA_STATUS validateAdapterHandle(CNA_HANDLE handle, Adapter& adapter);
