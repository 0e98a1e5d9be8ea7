#include "iscsimgr/dumps/logs.h"

#include "base/host.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/mailbox.h"
#include "iscsimgr/route/tdr_library.h"

namespace iscsi {

namespace {
Status get_connection_errors(const Slot& port, u32& count, ConnErrorEntry* entries) {
    ConnErrorRing ring{};
    constexpr u32 kRoom = std::extent_v<decltype(ring.entries)>;
    const Status status = by_route(
        port, [&] { return read_item(port, PASSTHRU_LOGS, room_of(ring)); },
        [&] {
            u32 written = 0;
            const Status answer = tdr::GetConnErrorTable(port, sizeof ring, &written, &ring);
            ring.written = written;
            return answer;
        });
    if (status != ISCSI_OK)
        return FAIL(status, kErrors, "SDGetLogs: get passthru failed, logtype = %d, statusRet = %x.\n",
                    ISCSI_LOG_CONNECTION_ERRORS, status);
    const u32 oldest = ring.written > kRoom ? ring.written % kRoom : 0;
    for (; count < std::min(ring.written, kRoom); ++count)
        copy_field(entries[count], ring.entries[(oldest + count) % kRoom]);
    return ISCSI_OK;
}

Status read_arp_rows(const Slot& port, u32 start, std::span<FwArpEntry> rows) {
    const base::MutableBytes bytes = {reinterpret_cast<u8*>(rows.data()), rows.size_bytes()};
    return by_route(
        port, [&] { return read_item(port, PASSTHRU_TYPE_89 + start, bytes); },
        [&] { return tdr::GetARPTable(port, start, static_cast<u32>(bytes.size()), bytes.data()); });
}

Status get_arp_table(const Slot& port, u32& count, ArpTableEntry* entries) {
    constexpr u32 kFirstRead = 150;
    const u32 total = static_cast<u32>(traits_of(port.hbaModel).arp_entries);
    for (u32 start = 0; start < total;) {
        std::vector<FwArpEntry> rows(start == 0 ? std::min(total, kFirstRead) : total - start);
        if (Status status = read_arp_rows(port, start, rows))
            return FAIL(status, kErrors, "SDGetLogs: get passthru failed, logtype = %d, ret = %x.\n",
                        ISCSI_LOG_ARP, status);
        for (const FwArpEntry& row : rows) {
            if (!(row.flags & FwArpEntry::kValid)) continue;
            ArpTableEntry& entry = entries[count++];
            std::ranges::reverse_copy(row.reversed_address, entry.address.address);
            entry.address.addressType = ISCSI_IPV4;
            copy_field(entry.mac, row.mac);
            entry.valid = 1;
            entry.state = row.state;
        }
        if (!(rows.back().flags & FwArpEntry::kMoreFollow)) break;
        start += static_cast<u32>(rows.size());
    }
    return ISCSI_OK;
}

Status read_uptime_ms(const Slot& port, u64& uptime) {
    return by_route(
        port,
        [&] {
            constexpr const char* kFailed =
                "SDGetFWBootTime: getpassthru get_fw_state failed, copy defaults, rc = %#x\n";
            const MailboxReply reply = mailbox(port, {INT_MB_GET_UPTIME});
            uptime = reply.out[5] * u64{1000} + reply.out[6];
            return status_of(reply, {.not_sent = kFailed, .not_done = kFailed, .unread = ISCSI_FAILED});
        },
        [&] {
            // The call itself would succeed, and the firmware would seem to have started just now.
            if (tdr::is_masked(tdr::kFirmwareDetail))
                return FAIL(ISCSI_LOW_LEVEL_NOT_SUPPORTED, kErrors,
                            "SDGetFWBootTime: the driver does not tell the uptime\n");
            INT_FW_DETAIL_INFO detail{};
            const Status status = tdr::GetFWDetailInfo(port, &detail);
            if (status)
                TRACE(kErrors, "INT_CC_GET_FW_DETAIL_INFO: ioctl or tdrapi call failed, rc = %#x\n", status);
            uptime = detail.uptime_seconds * u64{1000} + detail.uptime_milliseconds;
            return status;
        });
}
}  // namespace

Status get_log(const Slot& port, u16 type, u32& count, void* entries) {
    count = 0;
    if (type == ISCSI_LOG_CONNECTION_ERRORS)
        return get_connection_errors(port, count, static_cast<ConnErrorEntry*>(entries));
    if (type == ISCSI_LOG_ARP) return get_arp_table(port, count, static_cast<ArpTableEntry*>(entries));
    return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGetLogs: bad log type.\n");
}

Status get_firmware_boot_time(const Slot& port, FwBootTime& time) {
    u64 uptime = 0;
    if (Status status = read_uptime_ms(port, uptime)) return status;
    const u64 boot = base::host::wall_clock_us() / 1000 - uptime;
    time.seconds = static_cast<u32>(boot / 1000);
    time.milliseconds = static_cast<u16>(boot % 1000);
    return ISCSI_OK;
}

}  // namespace iscsi
