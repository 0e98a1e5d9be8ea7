// `-fwdump`: a port's firmware dump, added to the end of the user's file. Raw and text dumps are the same
// bytes.
#pragma once
#include "core/board/device.h"

int GetAdapterPortFirmwareDump(SDMDevice& port, const std::string& file);
int GetAdapterFirmwareDumpAll(SDMDevice& port, const std::string& file);  // of all ports of its board
int ForceAdapterFirmwareDump();                                           // says that it cannot; 0

// Without messages. 0 when the file holds the whole dump; else the library's status, or all ones.
u32 GetAdapterFirmwareDump(const SDMDevice& port, const std::string& file);
