#include "iscsimgr/targets/send_targets.h"

#include "base/guard.h"
#include "base/host.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/route.h"
#include "iscsimgr/targets/logout.h"
#include "iscsimgr/targets/reading.h"
#include "iscsimgr/targets/target_text.h"
#include "iscsimgr/targets/text_exchange.h"
#include "iscsimgr/targets/writing.h"

namespace iscsi {

namespace {
// The temporary entry.
struct Session {
    u16 id = 0;
    IscsiDdbEntry entry = {};
};

Status not_ready(const char* what) {
    return FAIL(ISCSI_DEVICE_NOT_READY, kErrors, "SDSetSendTarget: %s\n", what);
}

bool uses_chap(const Slot& port, const PortalQuestion& question) {
    return question.chap_index != 0 && question.chap_index < port.maxCHAPEntries;
}

Status borrow_id(const Slot& port, u16& id) {
    constexpr u16 kCandidates = 5;
    const u16 end = port.converged() ? 512 : 256;
    for (id = end - 1; id >= end - kCandidates; --id) {
        IscsiDdbEntry entry{};
        if (get_entry(port, entry, id)) return not_ready("Get Default DDBEntry failed.");
        if (entry.ddbState == 0) return ISCSI_OK;
    }
    return not_ready("Temporary DDB slot is already taken.");
}

Status prepare(const Slot& port, const PortalQuestion& question, Session& session) {
    constexpr u16 kDiscoverySession = 0x0040;
    IscsiDdbEntry& entry = session.entry;
    if (Status status = borrow_id(port, session.id)) return status;
    if (get_default_entry(port, entry, question.portal.addressType == ISCSI_IPV6))
        return not_ready("Get Default DDBEntry failed.");
    entry.options |= kDiscoverySession;
    entry.ramOnlyFlag = 1;
    entry.ddbState = ISCSI_ENTRY_LOG_IN;
    entry.targetAddress = question.portal;
    if (uses_chap(port, question)) {
        entry.chapIndex = question.chap_index;
        entry.settings.iscsiOptions |=
            ISCSI_LOGIN_CHAP | (question.mutual_chap ? ISCSI_LOGIN_MUTUAL_CHAP : 0);
    }
    return ISCSI_OK;
}

Status take_text(const Slot& port, const PortalQuestion& question, const Session& session, base::Bytes text,
                 u32& count) {
    const IscsiDeviceSettings& settings = session.entry.settings;
    const DefaultPortal portal = {
        question.portal, question.portal.addressType == ISCSI_IPV6 ? settings.ipv6Port : settings.ipv4Port};
    u32 found = 0;
    const Status status = cvutil_ParseTextCommandPDU(text, portal, question.records, found);
    if (status == ISCSI_OK || status == ISCSI_BUFFER_TOO_SMALL) count = found;
    if (status != ISCSI_OK || !uses_chap(port, question)) return status;
    for (SendTargetsRecord& record : question.records.first(found)) {
        record.chapIndex = question.chap_index;
        record.bidirectionalChap = question.mutual_chap;
    }
    return ISCSI_OK;
}

Status await_login(const Slot& port, u16 id) {
    constexpr u32 kLooks = 100;
    for (u32 look = 0; look < kLooks; ++look) {
        IscsiDdbEntry entry{};
        if (get_entry(port, entry, id)) return not_ready("Get DDBEntry failed.");
        if (entry.ddbState == ISCSI_ENTRY_DISCOVERING) return ISCSI_OK;
        base::host::wait(std::chrono::milliseconds(200));
    }
    return not_ready("Login DDBEntry for temporary DDB failed.");
}

Status log_in_and_ask(Slot& port, const PortalQuestion& question, const Session& session, u32& count) {
    if (set_entry(port, session.entry, session.id)) return not_ready("Set DDBEntry failed.");
    if (Status status = await_login(port, session.id)) return status;
    std::vector<u8> text;
    if (Status status = ask_for_targets(port, session.id, text)) return status;
    if (text.empty()) return ISCSI_OK;
    TRACE(kDetails, "SDSetSendTarget: dump raw Send Targets Buffer\n");
    trace::dump(kDetails, text);
    return take_text(port, question, session, text, count);
}

// Whatever happens, the entry is given back: there are only five. Even a write that failed may have made it.
Status discover_by_driver(Slot& port, const PortalQuestion& question, const Session& session, u32& count) {
    const Status status = base::guarded(ISCSI_NO_MEMORY, ISCSI_FAILED,
                                        [&] { return log_in_and_ask(port, question, session, count); });
    log_out(port, session.id);
    return status;
}

// Those without an address are left out.
void take_records(std::span<const SendTargetsRecord> told, std::span<SendTargetsRecord> records) {
    constexpr u32 kBytesLookedAt = 6;
    for (u32 i = 0, kept = 0; i < told.size(); ++i) {
        const IscsiIpAddress& address = told[i].ipAddress;
        const u8* ip = address.address;
        TRACE(kChecks,
              "SDSetInteractiveSendTarget:  pDriverDiscoveredTgts[%d].iscsiname=%.256s, IP Type=%x, "
              "IP=%d.%d.%d.%d.%x.%x \n",
              i, told[i].targetName, address.addressType, ip[0], ip[1], ip[2], ip[3], ip[4], ip[5]);
        if (address.addressType > ISCSI_IPV6 || std::count(ip, ip + kBytesLookedAt, 0) == kBytesLookedAt) {
            TRACE(kChecks, "SDSetInteractiveSendTarget:  Bad Target Entry Skipped\n");
            continue;
        }
        records[kept] = told[i];
        records[kept++].targetName[sizeof told[i].targetName - 1] = '\0';
    }
}

// The library runs the session itself, and answers with records or with the portal's text.
Status discover_by_library(const Slot& port, const PortalQuestion& question, const Session& session,
                           u32& count) {
    constexpr u32 kDiscover = 3, kRecord = sizeof(SendTargetsRecord), kLongestText = 4 << 20;
    constexpr std::size_t kRoomToCount = 50, kLargestRoom = UINT32_MAX / kRecord;
    const std::size_t room = question.records.size();
    RamDdbRecord request = library_record(session.entry, session.id, slot_of(port, session.entry));
    request.state = kDiscover;
    request.is_ipv6 = question.portal.addressType == ISCSI_IPV6;

    std::vector<SendTargetsRecord> answer(room ? std::min(room, kLargestRoom) : kRoomToCount);
    u32 size = 0, bytes = 0, format = 0;
    auto ask_portal = [&] {
        size = static_cast<u32>(answer.size()) * kRecord;
        format = 0;
        return tdr::send_targets(port.TDRHandle, &request, size, &bytes, &format, answer.data());
    };
    Status status = ask_portal();
    if (status == ISCSI_OK && format != tdr::kTargetsAreEntries && bytes > size && bytes <= kLongestText) {
        answer.resize(bytes / kRecord + 1);  // only the whole text tells how much room the caller needs
        status = ask_portal();
    }
    if (format != tdr::kTargetsAreEntries) {
        if (status) return status;
        if (bytes > size) return ISCSI_BUFFER_TOO_SMALL;  // its start alone would pass for the whole
        return take_text(port, question, session, {reinterpret_cast<const u8*>(answer.data()), bytes}, count);
    }

    count = bytes / kRecord;
    const std::size_t taken = std::min<std::size_t>(count, room);
    TRACE(kChecks,
          "SDSetInteractiveSendTarget:  numTargetsOut=%d, bufferInputSizeTgts=%zu, buffCpy=%zu, "
          "bytesReturned=%d\n",
          count, room, taken, bytes);
    take_records(std::span(answer).first(taken), question.records);
    return count > room ? ISCSI_BUFFER_TOO_SMALL : status;
}
}  // namespace

Status discover_targets(Slot& port, const PortalQuestion& question, u32& count) {
    Session session;
    if (Status status = prepare(port, question, session)) return status;
    return port.isTDRAPIMode ? discover_by_library(port, question, session, count)
                             : discover_by_driver(port, question, session, count);
}

Status probe_discovery(const Slot& port) {
    if (port.isTDRAPIMode) {
        RamDdbRecord request{};
        u32 bytes = 0, format = tdr::kNoTargetsWanted, no_room = 0;
        return tdr::send_targets(port.TDRHandle, &request, 0, &bytes, &format, &no_room);
    }
    const Status status = driver_exchanges_text(port) ? ISCSI_OK : ISCSI_NOT_SUPPORTED;
    TRACE(kDetails, "SDSetSendTarget: Version check resulted in return: %d.\n", status);
    return status;
}

}  // namespace iscsi
