// The NVRAM regions in a converged adapter's flash, loaded and saved where adapters are built. An Orvell chip
// has one image for FC and one for FCoE. All that is said here is plain text, also with -x.
#pragma once
#include "core/board/device.h"
#include "port/regions/factory.h"

enum class NvramKind { Fc, Fcoe };

// A port of another family is answered with a status alone.
int XMFGUpdateNVRAMFromFileToHBAPort(SDMDevice& port, const FactoryRequest& request, NvramKind kind);
int XMFGUpdateNVRAMFromFileToAllHBAs(const FactoryRequest& request, NvramKind kind);

// Orvell alone. Files of all ports are named by model and instance.
int XMFGSaveAdapterNVRAMToFile(SDMDevice& port, const FactoryRequest& request, NvramKind kind);
int XMFGSaveAllAdapterNVRAMToFiles(const FactoryRequest& request, NvramKind kind);
