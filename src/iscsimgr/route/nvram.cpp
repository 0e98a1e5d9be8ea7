#include "iscsimgr/route/nvram.h"

#include "iscsimgr/ground/trace.h"

namespace iscsi {

namespace {
// Boards that left the factory under their working name.
void rename_early_board(BoardRecord& board) {
    constexpr u16 kMezzanine = 0x22;
    if (!base::field_text(board.BoardStr).starts_with("Ferrow")) return;
    if (board.BoardId == 0x25 || board.BoardId == 0x26)
        base::store_text(room_of(board.BoardStr), 0, "VKE9320");
    if (board.BoardId == kMezzanine) base::store_text(room_of(board.BoardStr), 0, "VKH9320");
}
}  // namespace

MailboxReply read_nvram(const Slot& port, u32 offset, base::MutableBytes data) {
    std::vector<u8> words((data.size() + 3) / 4 * 4);  // the firmware moves whole words
    const u32 length = static_cast<u32>(words.size());
    const MailboxReply reply = by_route(
        port,
        [&] {
            return mailbox(port, {INT_MB_READ_NVRAM, 1, 0, offset, length}, {}, words);
        },
        [&] {
            u32 returned = 0;
            const Status status = tdr::Get7xxxNVRamData(port, 0, offset, length, &returned, words.data());
            return MailboxReply{.received = !status && returned < length ? ISCSI_DATA_UNDERRUN : status};
        });
    if (reply.good()) std::copy_n(words.begin(), data.size(), data.begin());
    return reply;
}

MailboxReply write_nvram(const Slot& port, u32 offset, base::Bytes data) {
    std::vector<u8> words(data.begin(), data.end());
    words.resize(std::max<std::size_t>(words.size(), 4));
    return mailbox(port, {INT_MB_WRITE_NVRAM, 1, 0, offset, static_cast<u32>(data.size())}, words);
}

Status cvutil_GetHBA_NVRAM(const Slot& port, base::MutableBytes data, u32 offset) {
    if (port.converged() && offset != kNvramBoardText) return ISCSI_WRONG_MODEL;
    TRACE(kDetails, "Enter: cvutil_GetHBA_NVRAM\n");
    const MailboxReply reply = read_nvram(port, offset, data);
    const Status status =
        status_of(reply, {"Error: SDGetHBA_NVRAM, set passthru failed, statusRet = %#x\n",
                          "Error: SDGetHBA_NVRAM, get passthru failed, failureCode = %#x\n"});
    if (reply.sent) TRACE(kErrors, "SDM: Get NVRAM read mbx failed! statusRet: %x \n", reply.sent);
    TRACE(kDetails, "Exit: cvutil_GetHBA_NVRAM, rc=0x%x\n", status);
    return status;
}

Status cvutil_GetR7Params1(const Slot& port, BoardRecord& board) {
    TRACE(kDetails, "Enter: cvutil_GetR7Params1\n");
    TRACE(kDetails, "cvutil_GetR7Params1, calling %s, defSize=0x%zx, structSize=0x%zx\n",
          port.isTDRAPIMode ? "IFTDRHBAGetSysInfo()" : "GetHBA_NVRAM() for Gen2 special offset", sizeof board,
          sizeof board);
    board = {};
    const Status status = by_route(
        port, [&] { return cvutil_GetHBA_NVRAM(port, room_of(board), kNvramBoardText); },
        [&] { return tdr::HBAGetSysInfo(port, &board); });
    TRACE(kDetails,
          "cvutil_GetR7Params1, return from cvutil_GetHBA_NVRAM or simulated getNVRAM for sysinfo, rc=0x%x\n",
          status);
    if (status != ISCSI_OK) board = {};
    rename_early_board(board);
    board.BoardStr[15] = '\0';
    TRACE(kDetails,
          "cvutil_GetR7Params1: BoardStr=%s; BoardId=0x%x; BoardPortNum=%d; PCIFunction=%d; MAC_ADDR=%s, "
          "PhysPortCount=%d, NumIscsiPciFuncs=%d, SerialNumber=%.28s\n",
          board.BoardStr, board.BoardId, board.BoardPortNum, board.PCIFunction,
          base::hex_pairs(board.MAC_ADDR, ":").c_str(), board.PhysPortCount, board.NumIscsiPciFuncs,
          board.SerialNumber);
    return status;
}

Status is_first_port(const Slot& port, bool& first) {
    base::Mac mac;
    const Status status = cvutil_GetHBA_NVRAM(port, mac.bytes, nvram_places(port.hbaModel).first_mac);
    first = mac == port.mac_addr;
    return status;
}

Status learn_place_on_board(Slot& port) {
    BoardRecord board;
    if (Status status = cvutil_GetR7Params1(port, board)) return status;
    TRACE(kDetails, "SDGetHbaDeviceChipPropertyiSCSI - BoardID=0x%x\n", board.BoardId);
    port.physicalPortNum = board.BoardPortNum;
    port.pciFunctionNum = static_cast<i32>(board.PCIFunction);
    port.PhysPortCount = board.PhysPortCount;
    port.NumIscsiPciFuncs = static_cast<i32>(board.NumIscsiPciFuncs);
    return ISCSI_OK;
}

void learn_port_number(Slot& port) {
    if (port.physicalPortNum != -1) return;
    if (port.converged()) {
        learn_place_on_board(port);
    } else if (port.isTDRAPIMode) {
        DriverNodeRecord node{};
        if (tdr::GetISCSIHBANode(port, &node) == ISCSI_OK) port.physicalPortNum = node.port;
    }
}

}  // namespace iscsi
