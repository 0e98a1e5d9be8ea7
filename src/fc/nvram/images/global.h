// The global NVRAM of 8 Gb adapters, from a user's file: 512 bytes at the start of a flash region.
#pragma once
#include <string>

#include "core/board/device.h"

int UpdateAdapterGlobalNVRAMFromFile(SDMDevice& port, const std::string& file);
int DoGlobalNVRAMUpdateAll(const std::string& file);  // through each port, a board's second one too
