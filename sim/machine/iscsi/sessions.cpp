/*
 * Makes, describes and ends a port's sessions, and runs SCSI commands over them. The shared state
 * is the table of entries in the port's RAM: write_entry and free_entry load it, change one entry
 * and store it whole, and the firmware commands and driver requests here change it through these
 * two. The queries and pass_scsi look up one entry by its id and go by its state.
 */
#include "sim/machine/iscsi/sessions.h"

#include "sim/machine/disk/scsi.h"

namespace sim::iscsi {

void write_entry(Port& port, u32 id, base::Bytes bytes) {
    Entry entry = {ram_entry(port, id).id, kEntryFree, {}};  // which refuses an id beyond the table
    // Loading a fixed 464 bytes refuses shorter input, and does so before the login and the change
    // of the table.
    base::store_bytes(entry.slot, 0, base::load_record<std::array<u8, kEntrySize>>(bytes));
    // The outcome of the login becomes the entry's state, and the entry is stored whatever that
    // outcome is.
    entry.state = log_in(port, entry);
    Entries entries = entries_in_ram(port);
    entries[id] = entry;
    keep_entries(port, entries);
}

void free_entry(Port& port, u32 id) {
    Entries entries = entries_in_ram(port);
    entries.erase(ram_entry(port, id).id);
    keep_entries(port, entries);
}

std::optional<RamDdbRecord> default_entry(const Port& port, bool ipv6) {
    if (ipv6 && port.record.number("device") < 0x7630) return std::nullopt;
    RamDdbRecord record{};
    record.is_ipv6 = ipv6;
    base::store_le16(record.entry, 0, ipv6 ? kIpv6 : 0);
    // 3260 is the registered TCP port of iSCSI.
    base::store_le16(record.entry, kTcpPort, 3260);
    base::store_le16(record.entry, kFlashLink, 0xFFFF);
    return record;
}

u32 set_entry(Port& port, Command& command) {
    write_entry(port, command.registers.mailboxIn[1], command.data);
    return 0;
}

u32 tell_default_entry(Port& port, Command& command) {
    // Any value but 0 in the register asks for the IPv6 default.
    const auto record = default_entry(port, command.registers.mailboxIn[1]);
    if (!record) throw base::OutOfView();
    command.answer.assign(record->entry, record->entry + kEntrySize);
    return 0;
}

u32 end_session(Port& port, Command& command) {
    free_entry(port, command.registers.mailboxIn[1]);
    return 0;
}

u32 log_out(Port& port, Exchange& exchange) {
    free_entry(port, base::load_record<DriverLogoutRecord>(exchange.in).target);
    return EXT_STATUS_OK;
}

u32 tell_entry_state(Port& port, Exchange& exchange) {
    DriverEntryRecord record{};
    // A free entry is a valid answer here, whereas tell_session_address refuses it.
    record.state = ram_entry(port, exchange.instance).state;
    return exchange.give_record(record);
}

u32 tell_session_address(Port& port, Exchange& exchange) {
    const RamDdbRecord entry = ram_entry(port, exchange.instance);
    if (entry.state == kEntryFree) return EXT_STATUS_DEV_NOT_FOUND;
    std::array<u8, 32> record{};
    base::store_bytes(record, 0, base::bytes_of_record(address_of(entry.entry)));
    return exchange.give(record);
}

u32 pass_scsi(Port& port, Exchange& exchange) {
    constexpr u32 kHead = sizeof(ScsiPassThruRecord);
    auto head = base::load_record<ScsiPassThruRecord>(exchange.in);
    if (head.CdbLength > sizeof head.Cdb) return EXT_STATUS_INVALID_PARAM;
    const RamDdbRecord entry = ram_entry(port, head.Target);
    Record* target = entry.state == kEntryLoggedIn ? target_named_by(port, entry.entry) : nullptr;
    if (!target) return EXT_STATUS_DEV_NOT_FOUND;

    // load_record has already made sure that the head is there, so the subspan starts within the
    // input.
    const base::Bytes data_out = head.Direction == head.kDataOut ? exchange.in.subspan(kHead) : base::Bytes();
    ScsiAnswer answer =
        run_scsi(port.session, *target, head.Lun, std::span(head.Cdb).first(head.CdbLength), data_out);
    if (answer.status == ScsiStatus::NoAnswer) return EXT_STATUS_DEVICE_OFFLINE;
    base::store_bytes(head.SenseData, 0, answer.sense);
    const base::Bytes head_bytes = base::bytes_of_record(head);
    answer.data.insert(answer.data.begin(), head_bytes.begin(), head_bytes.end());
    // The answer takes the size of the request: 36 bytes of data for a request with room for 512
    // are followed by 476 zeros, and longer data is cut.
    answer.data.resize(exchange.in.size());
    if (u32 status = exchange.give(answer.data)) return status;
    // The buffer is filled before the status is judged, so the sense data reaches the caller with
    // EXT_STATUS_SCSI_STATUS as well.
    exchange.detail = static_cast<u32>(answer.status);
    return answer.status == ScsiStatus::Good ? EXT_STATUS_OK : EXT_STATUS_SCSI_STATUS;
}

}  // namespace sim::iscsi
