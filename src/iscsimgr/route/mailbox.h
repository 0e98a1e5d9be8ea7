// Commands to the firmware: one request hands over the registers, a second one fetches the reply. The access
// lock keeps others from coming between the two.
#pragma once
#include "iscsimgr/route/items.h"

namespace iscsi {

using MailboxRegisters = std::array<u32, 8>;  // the command, then its parameters

struct MailboxReply {
    Status sent = ISCSI_OK;      // after a failure here no reply is fetched: it would be an older command's
    Status received = ISCSI_OK;  //
    i32 firmware = 0;            // its return code, when it did not complete the command
    MailboxRegisters out = {};   // the completion status, then the results

    bool good() const { return sent == ISCSI_OK && received == ISCSI_OK && firmware == 0; }
};

// `data` goes behind the registers; `answer` is what comes behind them, also when the firmware refuses.
MailboxReply mailbox(const Slot& port, const MailboxRegisters& command, base::Bytes data = {},
                     base::MutableBytes answer = {});

// 0 when the command completed or was accepted; else the return code, the completion status, or -1.
i32 cvutil_checkPassthruStatus(const MailboxPassthruBlock& block);

// How a caller tells a failed exchange. Its lines get the status or the firmware's code, then the completion
// status.
struct MailboxFailure {
    const char *not_sent, *not_done;
    Status refused = ISCSI_FAILED;  // by the firmware
    Status unread = ISCSI_OK;       // in place of the status of a failed fetch
};
Status status_of(const MailboxReply& reply, const MailboxFailure& failure);

}  // namespace iscsi
