// The firmware's memory dump after a failure, as the FC library hands it over: in memory, or in a file.
#pragma once
#include <string>

#include "base/bytes.h"
#include "core/board/device.h"

// The library's status. 0 and SDM_BUFFER_TOO_SMALL: `size` bytes wait to be fetched. SDM_DUMP_IN_FILE: `file`
// is a private copy of the library's file, or that file where no copy could be made. SDM_NO_DUMP: none. Any
// other failure is all ones.
u32 CoreGetDumpDataSize(const SDMDevice* port, std::string& file, u32& size);
u32 CoreGetFirmwareDumpData(const SDMDevice* port, base::MutableBytes buffer);

std::string dump_copy_name();  // how the names of such copies begin
