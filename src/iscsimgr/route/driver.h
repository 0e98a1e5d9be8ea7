// One request to the iSCSI driver, repeated while the driver is busy.
#pragma once
#include "base/outside/iscsi_driver.h"
#include "iscsimgr/ground/record.h"
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

struct Request {
    IoctlCommandCode code;
    u16 sub_code = 0;
    base::Bytes in = {};
    base::MutableBytes out = {};
    u16 instance = 0;  // a target or an entry
    u32 option = 0;
    u32 least = 0;  // a shorter answer is ISCSI_DATA_UNDERRUN; for whatever is changed and written back
};

// A record that goes to the driver and comes back filled.
template <typename Record>
Request both_ways(IoctlCommandCode code, u16 sub_code, Record& record, u32 option = 0) {
    return {code, sub_code, room_of(record), room_of(record), 0, option};
}

struct Answer {
    Status status = ISCSI_OK;  // overrun and underrun count as success; -1: the system call failed
    EXT_IOCTL header = {};     // as the driver left it: Status, DetailStatus, ResponseLen
};

// `caller` names the lines of the trace.
Answer OSD_ioctl(const Slot& port, const Request& request, const char* caller = "OSD_ioctl");
Answer ask_node(int descriptor, u16 driver_instance, const Request& request, const char* caller);

// The driver's own word on a failure, 10 to 13; else ISCSI_FAILED.
Status cvutil_CheckVendorSpecificStat(const EXT_IOCTL& header);

// By the kernel's release; nothing when that cannot be read.
std::optional<bool> is_kernel_before_2_5();

}  // namespace iscsi
