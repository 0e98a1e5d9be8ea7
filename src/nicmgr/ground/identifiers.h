// Small numbers for adapters and ports, given in the order in which they are first asked for. They last as
// long as the process, through refreshes and loads. While the library is not loaded, all are 0.
#pragma once
#include <string>

#include "base/types.h"
#include "nicmgr/types.h"

u32 getAdapterID(const std::string& serial);
u32 getPortID(const std::string& serial, const CNA_MACADDR& address);  // among the ports of its adapter
