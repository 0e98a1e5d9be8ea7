/*
 * Reads one target entry by its id, through a firmware mailbox or the low-level library, and joins
 * it with what the driver reports for the same id. read_ram_entry picks the route and leaves a raw
 * record; cvutil_GetDDBEntryPassthru converts that for callers, and the counting and discovery
 * functions build on it. The slot is just read here. Results go into the caller's records, which
 * can be partly filled when a later step fails.
 */
#include "iscsimgr/port/entries.h"

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/records/entry.h"
#include "iscsimgr/route/mailbox.h"

namespace iscsi {

namespace {
Status read_by_mailbox(const Slot& port, bool disabled, RamDdbRecord& record) {
    // The entry's bytes land directly in the record, while the counters and the state come back in
    // the mailbox's output words.
    const MailboxReply reply =
        mailbox(port, {INT_MB_GET_DDB, record.id, 1}, {}, std::span(record.entry).first(kEntrySize));
    if (reply.sent)
        return FAIL(ISCSI_FAILED, kErrors,
                    "cvutil_GetDDBEntryPassthru Get DDB[%d] mbx failed! statusRet: %x \n", record.id,
                    reply.sent);
    if (!reply.good()) {
        TRACE(kErrors,
              disabled
                  ? "cvutil_GetDDBEntryPassthru: Get Disabled DDB[%d] mbx failed! statusRet: %x mbx: %x\n"
                  : "cvutil_GetDDBEntryPassthru: Get DDB[%d] mbx failed! statusRet: %x mbx: %x\n",
              record.id, reply.received, reply.out[0]);
        // For a disabled entry the refusal is logged and the output words are still taken; the
        // result is then whatever `received` holds.
        if (!disabled) return ISCSI_FAILED;
    }
    record.entries_in_use = reply.out[2];
    record.next_id = reply.out[3];
    record.state = reply.out[4];
    return reply.received;
}

Status cvutil_GetDDBEntryIOCTL(const Slot& port, RamDdbRecord& record) {
    TRACE(kDetails, "Enter: cvutil_GetDDBEntryIOCTL\n");
    if (Status status = tdr::GetRamDDB(port, record.id, &record))
        return FAIL(status, kErrors, "INT_CC_GET_RAM_DDB: ioctl failed, rc = %#x\n", status);
    TRACE(kDetails, "Exit: cvutil_GetDDBEntryIOCTL: ret = %x\n", ISCSI_OK);
    return ISCSI_OK;
}
}  // namespace

Status read_ram_entry(const Slot& port, bool disabled, RamDdbRecord& record) {
    return by_route(
        port, [&] { return read_by_mailbox(port, disabled, record); },
        [&] { return cvutil_GetDDBEntryIOCTL(port, record); });
}

Status cvutil_GetDDBEntryPassthru(const Slot& port, IscsiDdbEntry& entry, u32 id, u32& in_use) {
    TRACE(kDetails, "Enter: cvutil_GetDDBEntryPassthru\n");
    RamDdbRecord record{};
    record.id = id;
    // `entry` is input as well as output: its options are looked at before to_record overwrites
    // them. A zeroed entry therefore asks for the strict reading. On failure neither `entry` nor
    // `in_use` is touched.
    if (Status status = read_ram_entry(port, entry.options & ISCSI_ENTRY_DISABLED, record)) return status;
    to_record(port.hbaModel, record.entry, entry);
    in_use = record.entries_in_use;
    entry.nextDdbIndex = record.next_id;
    entry.ddbState = record.state;
    entry.ddbIndex = record.id;
    TRACE(kDetails, "Exit: cvutil_GetDDBEntryPassthru: ret = %x\n", ISCSI_OK);
    return ISCSI_OK;
}

// Entry 0 is read for the sake of the counter that comes with it, and then dropped. The count
// stays 0 when the read fails.
Status count_entries(const Slot& port, u32& count) {
    IscsiDdbEntry scratch{};
    count = 0;
    const Status status = cvutil_GetDDBEntryPassthru(port, scratch, 0, count);
    TRACE(kDetails, "Exit: SDGetDDBEntryNum, NUMBER VALID DDB=%d  \n", count);
    return status;
}

Status get_discovered_portal(const Slot& port, u32 id, DiscPortalProperty& portal) {
    DriverDiscPortalRecord record{};
    if (Status status = ask(port, both_ways(EXT_CC_QUERY, EXT_SC_QUERY_DISC_ISCSI_PORTAL, record, id),
                            tdr::GetISCSIHBADiscPortal, id, &record))
        return FAIL(status, kErrors, "SDGetDiscPortalPropertyiSCSI: query disc portal failed, rc = %#x\n",
                    status);
    portal.address.addressType = record.address.type;
    copy_field(portal.driverBytes22, record.bytes22);
    portal.driverWord150 = record.word150;

    IscsiDdbEntry entry{};
    u32 in_use = 0;
    // A failure here is returned, but the fields below are filled all the same: the address from
    // the zeroed entry, the count from 0.
    const Status status = cvutil_GetDDBEntryPassthru(port, entry, id, in_use);
    if (status)
        TRACE(kErrors, "SDGetDiscPortalPropertyiSCSI: GetDDBEntrypassthru failed, rc = %#x\n", status);
    copy_field(portal.address.address, entry.targetAddress.address);
    portal.entryCount = static_cast<u16>(in_use);
    return status;
}

Status get_discovered_node(const Slot& port, u32 id, DiscNodeProperty& node) {
    DriverDiscNodeRecord record{};
    // Unlike in get_discovered_portal, a failing driver query does not end the function. The
    // firmware's answer alone decides the result.
    if (Status status = ask(port, both_ways(EXT_CC_QUERY, EXT_SC_QUERY_DISC_ISCSI_NODE, record, id),
                            tdr::GetISCSIDiscNode, id, &record))
        TRACE(kErrors, "SDGetDiscNodePropertyiSCSI: query disc node failed, rc = %#x\n", status);
    copy_field(node.driverWords0, record.words0);
    copy_field(node.scsiAddress, record.scsi_address);
    const u8* ip = record.address.bytes;
    TRACE(kErrors,
          "***Driver_DDB_SDGetDiscNodePropertyiSCSI::EXT_SC_QUERY_DISC_ISCSI_NODE: iSCSIName:%.256s "
          "IP=%02d.%02d.%02d.%02d\n",
          record.name, ip[0], ip[1], ip[2], ip[3]);

    IscsiDdbEntry entry{};
    u32 in_use = 0;
    const Status status = cvutil_GetDDBEntryPassthru(port, entry, id, in_use);
    if (status) TRACE(kErrors, "SDGetDiscNodePropertyiSCSI: GetDDBEntrypassthru failed, rc = %#x\n", status);
    ip = entry.targetAddress.address;
    TRACE(kErrors,
          "***FW_DDB_SDGetDiscNodePropertyiSCSI::cvutil_GetDDBEntryPassthru: iSCSIName:%s, "
          "IP=%02d.%02d.%02d.%02d\n",
          entry.iscsiName, ip[0], ip[1], ip[2], ip[3]);

    // Address, name and alias lie side by side in both records.
    constexpr std::size_t kFrom = offsetof(IscsiDdbEntry, targetAddress),
                          kTo = offsetof(IscsiDdbEntry, ddbIndex);
    // One copy moves all from targetAddress up to, but not including, ddbIndex. A field added
    // within that span to just one of the two records would shift what follows it.
    base::store_bytes(room_of(node), offsetof(DiscNodeProperty, address),
                      room_of(entry).subspan(kFrom, kTo - kFrom));
    // The driver's SCSI address is kept just for an entry that is enabled and logged in; otherwise
    // its words become 0xFFFF.
    if ((entry.options & ISCSI_ENTRY_DISABLED) || entry.ddbState != ISCSI_ENTRY_LOGGED_IN)
        std::ranges::fill(node.scsiAddress, 0xFFFF);
    return status;
}

}  // namespace iscsi
