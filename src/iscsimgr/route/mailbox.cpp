#include "iscsimgr/route/mailbox.h"

#include "iscsimgr/ground/trace.h"

namespace iscsi {

MailboxReply mailbox(const Slot& port, const MailboxRegisters& command, base::Bytes data,
                     base::MutableBytes answer) {
    constexpr std::size_t kRegisters = sizeof(MailboxPassthruBlock);
    MailboxReply reply;
    std::vector<u8> block(kRegisters + data.size());
    base::store_bytes(block, 0, base::bytes_of_record(command));
    base::store_bytes(block, kRegisters, data);
    reply.sent = write_item(port, PASSTHRU_MAILBOX, block);
    if (reply.sent != ISCSI_OK) return reply;

    block.assign(kRegisters + answer.size(), 0);
    reply.received = read_item(port, PASSTHRU_MAILBOX, block);
    if (reply.received != ISCSI_OK) return reply;

    const auto registers = base::load_record<MailboxPassthruBlock>(block);
    copy_field(reply.out, registers.mailboxOut);
    reply.firmware = cvutil_checkPassthruStatus(registers);
    base::store_bytes(answer, 0, std::span(block).subspan(kRegisters));
    return reply;
}

i32 cvutil_checkPassthruStatus(const MailboxPassthruBlock& block) {
    const u32 completion = block.mailboxOut[0], code = block.mailboxOut[1];
    if (completion == MailboxPassthruBlock::kComplete || completion == MailboxPassthruBlock::kAccepted)
        return 0;
    TRACE(kErrors, "Enter: cvutil_checkPassthruStatus, DataPassthru failed, fwReturnCode, retValue = %#x\n",
          completion);
    return code ? static_cast<i32>(code) : completion ? static_cast<i32>(completion) : -1;
}

Status status_of(const MailboxReply& reply, const MailboxFailure& failure) {
    if (reply.sent) return FAIL(reply.sent, kErrors, failure.not_sent, reply.sent, 0);
    if (reply.received)
        return FAIL(failure.unread ? failure.unread : reply.received, kErrors, failure.not_done,
                    reply.received, 0);
    if (reply.firmware) return FAIL(failure.refused, kErrors, failure.not_done, reply.firmware, reply.out[0]);
    return ISCSI_OK;
}

}  // namespace iscsi
