// A whole NVRAM image from a user's file. The port keeps its names, addresses and boot settings.
#pragma once
#include <functional>

#include "fc/nvram/images/definition.h"
#include "port/walk/all_ports.h"

// With `force`, also on a board that is not managed and from a file made for another board.
int UpdateAdapterNVRAMFromFile(SDMDevice& port, const std::string& file, bool force = false);
int DoRawNVRAMUpdateAll(const std::string& file);
Tally load_into_each(const NvramFile& file, const std::function<bool(const SDMDevice&)>& is_meant);
