// The command `-i --pci`: where adapters sit on the PCI bus.
#pragma once
#include "core/board/device.h"

// The bare function number, for scripts; or an XML document. 0
int DisplayAdapterPCIFunctionNumber(SDMDevice& port);

// The whole location of each port. 0
int DisplayAllAdaptersPCIFunction();
