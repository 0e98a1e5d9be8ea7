#include "iscsimgr/targets/text_exchange.h"

#include "base/host.h"
#include "base/outside/iscsi_network.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/items.h"

namespace iscsi {

namespace {
using namespace std::chrono_literals;

// Places in a PDU's header, and its flags.
constexpr u32 kFlags = 1, kDataLength = 4, kTaskTag = 16, kTransferTag = 20, kHeader = 48;
constexpr u8 kImmediateTextRequest = 0x44, kFinal = 0x80, kContinue = 0x40;

// The lock is held all the while, and a portal may go on for ever.
constexpr u32 kMostPieces = 256;

struct Tags {
    u32 task = 0, transfer = UINT32_MAX;
    bool begin_request() const { return transfer == UINT32_MAX; }
};
Tags tags_of(base::Bytes pdu) { return {base::load_be32(pdu, kTaskTag), base::load_be32(pdu, kTransferTag)}; }

// Few portals set the continue bit: most send a piece of a long list with neither bit, and a tag by which
// they wait for the next request.
bool has_more(base::Bytes pdu) {
    return (pdu[kFlags] & kContinue) || (!(pdu[kFlags] & kFinal) && !tags_of(pdu).begin_request());
}

// Without the bytes that fill up the last word: they would end a text, or stand for an empty one.
base::Bytes data_of(base::Bytes pdu) {
    const u32 length = base::load_be32(pdu, kDataLength) & 0xFFFFFF;
    return pdu.subspan(kHeader, std::min<std::size_t>(length, pdu.size() - kHeader));
}

// Returns the PDU's length.
u32 cvutil_BuildTextCmdPdu(base::MutableBytes pdu, Tags tags) {
    constexpr char kQuestion[] = "SendTargets=All";
    const u32 data = tags.begin_request() ? sizeof kQuestion : 0;
    pdu[0] = kImmediateTextRequest;
    pdu[kFlags] = kFinal;
    base::store_be32(pdu, kDataLength, data);
    base::store_be32(pdu, kTaskTag, tags.task);
    base::store_be32(pdu, kTransferTag, tags.transfer);
    base::store_text(pdu, kHeader, {kQuestion, data});
    return kHeader + data;
}

void cvutil_buildPTIOCB(TextExchangeBlock& block, u16 id, u16 flags) {
    block.iocb.type = 0x52;
    block.iocb.count = 1;
    block.iocb.entry = id;
    block.iocb.handle = id | 0x300;
    block.iocb.flags = flags;
    block.iocb.timeout = 10;
    block.iocb.pdu_length = block.pdu_length;
    block.iocb.word46 = 15;
}

Status send_request(const Slot& port, u16 id, Tags tags) {
    constexpr u16 kNewRequest = 0x1200, kContinuation = 0x1208;
    constexpr u32 kSpare = 4;  // bytes that the driver wants behind the PDU
    TextExchangeBlock block{};
    block.item = PASSTHRU_IOCB;
    block.word8 = 1;
    block.pdu_length = cvutil_BuildTextCmdPdu(block.pdu, tags);
    cvutil_buildPTIOCB(block, id, tags.begin_request() ? kNewRequest : kContinuation);
    return write_item(port, PASSTHRU_IOCB,
                      room_of(block).first(offsetof(TextExchangeBlock, pdu) + block.pdu_length + kSpare));
}

// The length of the response, when one comes.
std::optional<u32> await_response(const Slot& port) {
    constexpr u32 kPolls = 100;
    base::host::wait(100ms);
    for (u32 poll = 0; poll < kPolls; ++poll) {
        MailboxPassthruBlock reply{};
        read_item(port, PASSTHRU_MAILBOX, room_of(reply));  // a failure leaves no completion status
        base::host::wait(100ms);
        const u32* out = reply.mailboxOut;
        if (out[0] == MailboxPassthruBlock::kComplete && out[1] == 1) return out[4];
        if (out[0] != MailboxPassthruBlock::kAccepted) break;
    }
    return std::nullopt;
}

Status fetch_response(const Slot& port, std::vector<u8>& pdu) {
    const auto length = await_response(port);
    if (!length) return FAIL(ISCSI_FAILED, kErrors, "SDSetSendTarget: Completion status never received.\n");
    if (*length < kHeader || *length > kLargestItem)
        return FAIL(ISCSI_FAILED, kErrors, "SDSetSendTarget: invalid PDU response of %u bytes\n", *length);
    pdu.resize(*length);
    if (Status status = read_item(port, PASSTHRU_IOCB, pdu))
        return FAIL(ISCSI_FAILED, kErrors, "SDSetSendTarget get passthru failed! statusRet: %x \n", status);
    return ISCSI_OK;
}
}  // namespace

bool driver_exchanges_text(const Slot& port) {
    TextExchangeBlock block{};
    block.item = PASSTHRU_IOCB;
    block.probe = TextExchangeBlock::kProbe;
    return write_item(port, PASSTHRU_IOCB, room_of(block).first(offsetof(TextExchangeBlock, iocb))) ==
           ISCSI_OK;
}

Status ask_for_targets(const Slot& port, u16 id, std::vector<u8>& text) {
    Tags tags;
    for (u32 piece = 0; piece < kMostPieces; ++piece) {
        if (Status status = send_request(port, id, tags))
            return FAIL(status, kErrors, "SDSetSendTarget: Set DDBEntry for temporary DDB failed.\n");
        std::vector<u8> pdu;
        if (Status status = fetch_response(port, pdu)) return status;
        const base::Bytes data = data_of(pdu);
        text.insert(text.end(), data.begin(), data.end());
        if (!has_more(pdu)) return ISCSI_OK;
        tags = tags_of(pdu);
    }
    return FAIL(ISCSI_FAILED, kErrors, "SDSetSendTarget: the response has no end after %u PDUs\n",
                kMostPieces);
}

}  // namespace iscsi
