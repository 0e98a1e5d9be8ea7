// One SCSI command through the adapter to a LUN.
#pragma once
#include "base/bytes.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/scsi.h"

namespace iscsi {

struct ScsiCommand {
    ScsiLunAddress address;
    base::Bytes cdb = {};
    base::MutableBytes data_in = {}, sense = {};
    base::Bytes data_out = {};
};

Status OSD_SDSendScsiPassThruiSCSI(const Slot& port, const ScsiCommand& command);

}  // namespace iscsi
