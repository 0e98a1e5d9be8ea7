// What the firmware has noted: failed connections, its ARP table, when it started.
#pragma once
#include "iscsimgr/dumps.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

Status get_log(const Slot& port, u16 type, u32& count, void* entries);
Status get_firmware_boot_time(const Slot& port, FwBootTime& time);

}  // namespace iscsi
