// A whole NVRAM image from a user's file. The port keeps its names, addresses and boot settings.
#pragma once
#include <string>

#include "core/board/device.h"

// With `force`, also on a board that is not managed and from a file made for another board.
int UpdateAdapterNVRAMFromFile(SDMDevice& port, const std::string& file, bool force = false);
int DoRawNVRAMUpdateAll(const std::string& file);
