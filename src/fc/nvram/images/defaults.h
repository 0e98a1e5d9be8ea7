// Back to the settings with which an adapter was sold. Its names and addresses stay.
#pragma once
#include <string>

#include "core/board/device.h"

// From the image in the adapter's boot code.
int RestoreDefaultNVRAM(SDMDevice& port);
int RestoreNVRAMDefaultAllHBAs();

// From the installation's definition file, which `path` then names. The outcome is not told.
int load_default_definition(SDMDevice& port, std::string& path);
