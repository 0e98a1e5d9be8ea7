// What the driver's statuses mean to the library, and what the trace calls its requests.
#pragma once
#include <string>

#include "base/outside/iscsi_driver.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status cvutil_SDXlateSDMErr(const EXT_IOCTL& header);
bool isDriverBusy(u32 driver_status);
bool isLibraryBusy(Status status);  // the low-level library has numbers of its own for the same conditions
bool isBusy(Status status);         // by either road

std::string translateIoctlCmds(u32 code, u16 sub_code);  // "Get Data / InitFW"

}  // namespace iscsi
