// Which LUNs a target has, what they are and how large. Each command takes the lock for itself, so these
// know no port, only a way to send.
#pragma once
#include <functional>

#include "iscsimgr/targets/scsi.h"

namespace iscsi {

using SendScsi = std::function<Status(const ScsiCommand&)>;

// They add the CDB to a command that has its address and buffers.
Status inquire(const SendScsi& send, ScsiCommand command);
Status read_capacity_10(const SendScsi& send, ScsiCommand command);
Status read_capacity_16(const SendScsi& send, ScsiCommand command);
Status report_luns(const SendScsi& send, ScsiCommand command);

Status measure_lun(const SendScsi& send, ScsiLunAddress address, LunCapacity& capacity);

}  // namespace iscsi
