// The command `-i --pci`: where adapters sit on the PCI bus.
#pragma once
#include "core/device.h"

// The bare function number, for scripts; or an XML document. 0, or -1 without a port.
int DisplayAdapterPCIFunctionNumber(SDMDevice* port);

// The whole location of each port. 0, or 8 without any.
int DisplayAllAdaptersPCIFunction();
