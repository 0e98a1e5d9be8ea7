// The 2048 bytes of parameters that a card keeps for all its ports: its NVRAM, or on a converged one the
// start of a flash region. Their 16-bit words sum to 0.
#pragma once
#include "iscsimgr/route/mailbox.h"

namespace iscsi {

using ParameterImage = std::array<u8, 2048>;

struct Parameter {
    u32 offset;
    base::Bytes value;
};

// The lines of a caller for what can fail; each is given the status.
struct ParameterLines {
    const char *not_sent, *not_done;  // the firmware is given the values one by one ...
    const char* not_read =
        "Error Reading iSCSI Parameters config in Flash, status=0x%x\n";  // ... or the whole image
    const char* not_written = "Error Writing iSCSI Params/Bootcode config in Flash or NVRAM, status=0x%x\n";
    const char* checksums = "iSCSI Params, Prior Cksum=0x%x, New Cksum=0x%x\n";
    Status unread = ISCSI_OK;  // see MailboxFailure
};

// Only the driver of a first-generation adapter takes single values, and offsets relative to the function.
inline bool takes_single_parameters(const Slot& port) { return !port.converged() && !port.isTDRAPIMode; }

// Tries all, and tells the first failure. No other byte changes but the checksum, which is right afterwards.
// An erased region of a converged card begins from zeros; erased NVRAM is ISCSI_INVALID_INIT_DATA.
Status store_parameters(Slot& port, std::span<const Parameter> parameters, const ParameterLines& lines);

u16 cvutil_bufferCheckSum(const ParameterImage& image);  // the one that it should have

}  // namespace iscsi
