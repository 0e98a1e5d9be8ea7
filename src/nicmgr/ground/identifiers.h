// Small numbers for adapters and ports, given in the order in which they are first asked for. They last as
// long as the process, through refreshes and loads. While the library is not loaded, all are 0.
#pragma once
#include "nicmgr/ground/handles.h"

u32 getAdapterID(const std::string& serial);
// Among the ports of its adapter, by the permanent address, or else the interface.
u32 getPortID(const cna_port_data& port);
