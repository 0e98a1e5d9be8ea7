#include "iscsimgr/targets/logout.h"

#include "base/host.h"
#include "base/outside/iscsi_network.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/mailbox.h"
#include "iscsimgr/targets/reading.h"

namespace iscsi {

namespace {
using namespace std::chrono_literals;

constexpr u16 kUsualOption = 4;

DriverLogoutRecord record_of(const Slot& port, const LogoutRequest& request) {
    u16 option = kUsualOption;
    if (request.options == 0x8000) option = 2;
    if (request.options == 1 && !port.isTDRAPIMode) option = 1;
    return {request.targetId, request.connectionId, option, 0, request.word6};
}

// An entry that cannot be read may still have its session.
u32 state_of(const Slot& port, u32 id) {
    IscsiDdbEntry entry{};
    return get_entry(port, entry, id) == ISCSI_OK ? entry.ddbState : ISCSI_MINUS_ONE;
}

bool log_out_by_library(const Slot& port, const LogoutRequest& request) {
    const u32 id = request.targetId;
    DriverLogoutRecord record = record_of(port, request);
    const Status status = tdr::LogOutDDB(port, &record);
    TRACE(kDetails, "OSD_SendiSCSILogout-USE_XTDRAPI: IFTDRLogOutDDB() return Status=0x%x.\n", status);
    if (request.retries < 0) return status == ISCSI_OK;

    base::host::wait(200ms);
    u32 state = state_of(port, id);
    if (state == 0) return status == ISCSI_OK;
    for (int round = 1; state != 0 && round <= (request.retries ? request.retries : 5); ++round) {
        TRACE(kErrors, "SDM: %d Logout DDB[%d] not yet successful! %x State: %d \n", round, id, status,
              state);
        TRACE(kErrors,
              "***OSD_SendiSCSILogout: TDRAPI Mode Logout not yet successful, just wait ***, rc = %x\n",
              status);
        base::host::wait(2s);
        state = state_of(port, id);
    }
    if (state)
        TRACE(kErrors, "OSD_SendiSCSILogout: Wait for Logout[%d] failed! %d State: %d \n", id, 0, state);
    return state == 0;
}

void force_once(const Slot& port, const LogoutRequest& request) {
    const u32 id = request.targetId;
    const MailboxReply logout =
        mailbox(port, {INT_MB_LOGOUT, id, request.connectionId & 0xFFu, kUsualOption});
    if (!logout.good())
        TRACE(kErrors, "OSD_SendiSCSILogout: get passthru failed, rc = %x\n", logout.sent | logout.received);
    base::host::wait(3s);
    const MailboxReply freed = mailbox(port, {INT_MB_FREE_DDB, id});
    if (freed.out[0] != MailboxPassthruBlock::kComplete)
        TRACE(kErrors, "OSD_SendiSCSILogout: Free DDB mbx failed! Target ID: %x, statusRet: %x mbx: %x\n", id,
              freed.sent | freed.received, freed.out[0]);
}

bool log_out_by_driver(const Slot& port, const LogoutRequest& request) {
    const u32 id = request.targetId;
    DriverLogoutRecord record = record_of(port, request);
    const Answer answer = OSD_ioctl(port, {INT_CC_LOGOUT_ISCSI, 0, room_of(record)}, "OSD_SendiSCSILogout");
    const bool done = answer.status == ISCSI_OK && answer.header.Status == EXT_STATUS_OK;
    if (done || request.retries < 0) return done;

    u32 state = state_of(port, id);
    for (int round = 1; state != 0 && round <= (request.retries ? request.retries : 3); ++round) {
        force_once(port, request);
        state = state_of(port, id);
    }
    if (state) TRACE(kErrors, "OSD_SendiSCSILogout: Forced Logout[%d] failed! %d State: %d \n", id, 0, state);
    return state == 0;
}
}  // namespace

Status OSD_SendiSCSILogout(const Slot& port, const LogoutRequest& request) {
    const bool ended =
        port.isTDRAPIMode ? log_out_by_library(port, request) : log_out_by_driver(port, request);
    const Status status = ended ? ISCSI_OK : ISCSI_LOGOUT_ATTEMPT_FAILED;
    TRACE(kDetails, "Exit: OSD_SendiSCSILogout, rc = %x\n", status);
    return status;
}

Status log_out(const Slot& port, u32 id) {
    if (id > 0xFFFF) return ISCSI_LOGOUT_ATTEMPT_FAILED;  // cut to its field, it would name another session
    LogoutRequest request{};
    request.targetId = static_cast<u16>(id);
    return OSD_SendiSCSILogout(port, request);
}

}  // namespace iscsi
