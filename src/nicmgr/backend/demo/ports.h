// Demo mode: ports are found in the property file.
#pragma once
#include "nicmgr/ground/handles.h"

CNA_STATUS demoInitPortIdentifiers();  // in the order of the file

// CNA_STATUS_NOT_FOUND for none.
CNA_STATUS demoOpenPortByPhysMACAddr(const CNA_MACADDR& address, Port& port);
CNA_STATUS demoOpenPortByAdapter(Adapter& adapter, u32 index, Port& port);
CNA_STATUS demoOpenPortByPortWWN(const CNA_WWN& wwn, Port& port);
