// The network interface that carries a port.
#pragma once
#include "nicmgr/ground/handles.h"
#include "nicmgr/interfaces.h"

// CNA_STATUS_NOT_FOUND also for a team, a VLAN, and an interface that is not the maker's.
CNA_STATUS getPortInterface(const Port& port, CNA_INTERFACE_ATTR& found, bool fresh);
