// Dumps that the driver's udev script has saved. `host` is the port's SCSI host, "host3".
#pragma once
#include <string>

#include "iscsimgr/ground/status.h"

namespace iscsi {

Status OSD_CmdMiniDumpNoIoctl(const std::string& host);  // has one saved now

// Unpacks the newest into the file.
Status OSD_GetMiniDumpNoIoctl(const std::string& host, const char* path);

}  // namespace iscsi
