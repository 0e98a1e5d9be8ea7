#include "iscsimgr/targets/reading.h"

#include "base/outside/iscsi_network.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/entries.h"
#include "iscsimgr/route/mailbox.h"
#include "iscsimgr/route/tdr_library.h"
#include "iscsimgr/targets/flash_slots.h"

namespace iscsi {

namespace {
Status default_by_mailbox(const Slot& port, IscsiDdbEntry& entry, bool ipv6) {
    if (ipv6 && !has_ipv6(port.hbaModel))
        return FAIL(ISCSI_INVALID_PARAMETER, kChecks, "SDGetDefaultDDBEntry: v6 ddb flag without 7630.\n");
    std::array<u8, kEntrySize> block{};
    const MailboxReply reply = mailbox(port, {INT_MB_GET_DEFAULT_DDB, ipv6, 1}, {}, block);
    to_record(port.hbaModel, block, entry);
    const Status status = status_of(reply, {"SDGetDefaultDDBEntry: set passthru failed.\n",
                                            "SDGetDefaultDDBEntry: get passthru failed.\n"});
    return status ? ISCSI_FAILED : ISCSI_OK;
}

Status read_slot(Slot& port, u32 index, FlashSlot& slot) {
    if (slots_are_raw_flash(port)) {
        TRACE(kErrors, "SDGetInitialDDBEntry(), read Flash DDB via Raw Flash (new gen Std)\n");
        if (Status status = read_raw_slots(port, index, slot))
            return FAIL(status, kErrors, "Error Reading SDGetInitialDDBEntry() DDBs in Flash, status=0x%x\n",
                        status);
        return ISCSI_OK;
    }
    TRACE(kErrors, "SDGetInitialDDBEntry(), read Flash DDB via relative Flash (old CV7xxx Std)\n");
    if (Status status = read_item(port, PASSTHRU_DDB_FLASH, slot, index))
        return FAIL(status, kErrors, "SDGetInitialDDBEntry: get passthru failed.\n");
    return ISCSI_OK;
}

Status read_state_by_driver(const Slot& port, u16 id, u32& state) {
    DriverEntryRecord record{};
    const Request request = {.code = EXT_CC_GET_DATA,
                             .sub_code = EXT_SC_GET_DEVICE_ENTRY,
                             .out = room_of(record),
                             .instance = id,
                             .least = offsetof(DriverEntryRecord, bytes480)};
    const Answer answer = OSD_ioctl(port, request, "OSD_GetPhysicalDeviceIndex");
    state = record.state;
    if (answer.status == ISCSI_MINUS_ONE)
        return FAIL(answer.status, kErrors, "SDM: SDGetPhysicalDeviceIndex: ioctl failed: %x \n",
                    answer.status);
    if (answer.status)
        return FAIL(answer.status, kErrors, "SDM: SDGetPhysicalDeviceIndex: bad status: %x \n",
                    answer.header.Status);
    return ISCSI_OK;
}

Status read_state_by_library(const Slot& port, u16 id, u32& state) {
    if (tdr::is_masked(tdr::kReadEntries)) return ISCSI_NOT_SUPPORTED;  // each id would look free
    IscsiDdbEntry entry{};
    const Status status = get_entry(port, entry, id);
    state = entry.ddbState;
    return status;
}

// The entry of `id`, or the next one in the list that is in use.
const IscsiDdbEntry* find_in_use(std::span<const IscsiDdbEntry> list, u32& id) {
    for (std::size_t round = 0; round < list.size(); ++round) {
        const auto found = std::ranges::find(list, id, &IscsiDdbEntry::ddbIndex);
        if (found == list.end()) break;
        if (found->ddbState) return &*found;
        if (found + 1 == list.end()) {
            TRACE(
                kErrors,
                "SDGetInitialDDBEntryV2:*** RAM ddb entry for TID=%d, last entry available is UnAssigned.\n",
                id);
            return nullptr;
        }
        id = found[1].ddbIndex;
    }
    TRACE(kErrors, "SDGetInitialDDBEntryV2:*** Unable to find matching RAM ddb entry for TID=%d, try next.\n",
          id);
    return nullptr;
}
}  // namespace

Status get_entry(const Slot& port, IscsiDdbEntry& entry, u32 id) {
    constexpr u32 kBootEntries = 2;
    constexpr u16 kFirstKeptLink = 0xFFFE, kBootLink = 0xFFEE;
    u32 in_use = 0;
    if (Status status = cvutil_GetDDBEntryPassthru(port, entry, id, in_use))
        return FAIL(status, kDetails, "SDGetDDBEntry: cvutil_GetDDBEntryPassthru failed, rc = %#x\n", status);
    if (id < kBootEntries && entry.flashDdbLink < kFirstKeptLink) entry.flashDdbLink = kBootLink;
    return ISCSI_OK;
}

Status get_default_entry(const Slot& port, IscsiDdbEntry& entry, u32 ipv6) {
    return by_route(
        port, [&] { return default_by_mailbox(port, entry, ipv6); },
        [&] {
            RamDdbRecord record{};
            record.is_ipv6 = static_cast<u8>(ipv6);
            const Status status = tdr::GetDefaultDDB(port, &record);
            to_record(port.hbaModel, record.entry, entry);
            return status;
        });
}

Status get_initial_entry(Slot& port, IscsiDdbEntry& entry, u32 id) {
    if (Status status = get_entry(port, entry, id))
        return FAIL(status, kErrors, "SDGetInitialDDBEntry: get ddb entry failed, ret = %x.\n", status);
    if (!has_slot(port, id))
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "SDGetInitialDDBEntry: max ddbs exceeded.\n");
    if (library_reads_slots(port) && read_library_slot(port, id, entry) == ISCSI_OK) return ISCSI_OK;

    FlashSlot slot;
    if (Status status = read_slot(port, id, slot)) return status;
    if (!is_in_use(slot)) return ISCSI_OK;
    to_record(port.hbaModel, slot, entry);
    entry.ddbIndex = id;
    return ISCSI_OK;
}

Status initial_entry_from(const Slot& port, const EntryLists& lists, u32& id, IscsiDdbEntry& in_ram,
                          IscsiDdbEntry& initial) {
    const IscsiDdbEntry* found = find_in_use(lists.ram, id);
    IscsiDdbEntry entry = found ? *found : IscsiDdbEntry{};
    IscsiIpAddress& address = entry.targetAddress;
    if ((entry.options & ISCSI_ENTRY_IPV6) || address.addressType != ISCSI_IPV4)
        address.addressType = ISCSI_IPV6;
    else
        std::ranges::fill(std::span(address.address).subspan(4), 0);
    in_ram = initial = entry;
    if (!found) return ISCSI_DEVICE_NOT_FOUND;
    if (!has_slot(port, id))
        return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "SDGetInitialDDBEntryV2: max ddbs exceeded.\n");

    const auto stored = std::ranges::find(lists.flash, id, &IscsiDdbEntry::ddbIndex);
    if (stored != lists.flash.end()) mergeFlashAndRAMDDB(port.hbaModel, initial, *stored);
    return ISCSI_OK;
}

// Neither in RAM nor stored: a target that is logged out still has its slot.
u32 first_free_id(const Slot& port) {
    constexpr u16 kIds = 128;
    for (u16 id = 0; id < kIds; ++id) {
        u32 state = 0;
        if (Status status = by_route(
                port, [&] { return read_state_by_driver(port, id, state); },
                [&] { return read_state_by_library(port, id, state); }))
            return status;
        FlashSlot slot{};
        if (state == 0 && has_slot(port, id))
            if (Status status = cvutil_GetSpecifiedFLASHDDBs(port, slot, id)) return status;
        if (state == 0 && !is_in_use(slot)) return id;
    }
    return ISCSI_MINUS_ONE;
}

}  // namespace iscsi
