// Loads for production lines (-xmfgoem): the bridging settings of R7V ports, and E-port parameters.
#pragma once
#include "core/board/device.h"
#include "port/regions/factory.h"

int XMFGUpdateDCBXParametersFromFileToR7VHBAPort(SDMDevice& port, const FactoryRequest& request);
int XMFGUpdateDCBXParametersFromFileToAllR7VHBAs(const FactoryRequest& request);  // both ports of each

// No adapter that is made today has the region. While its code is kRegionNone, these two are disabled.
extern u32 EportRegionCode;
int XMFGUpdateEportParamsFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request);
int XMFGUpdateEportParamsFromFileToAllHBAs(const FactoryRequest& request);
