// The low-level library's calls about targets: entries, discovery, SCSI.
#include "sim/machine/iscsi/isns.h"
#include "sim/machine/iscsi/portals.h"
#include "sim/machine/iscsi/sessions.h"
#include "sim/tdrapi/door.h"

using namespace tdr;
using namespace sim::iscsi;

namespace {
// Target entries live in two places, in RAM by index and in flash as slots of one item, and calls
// here read, write and free them in either. slot_word names a slot to read_item and write_item; a
// cookie in the entry tells whether the slot is in use. Discovery finds the portal that an entry
// leads to and gives its targets as records or as text. SCSI commands and iSNS requests are handed
// on through an Exchange.
constexpr u8 kSlotsItem = 0x8A;
constexpr u32 kSlotSize = 512;

RamDdbRecord& entry_at(void* record) { return *static_cast<RamDdbRecord*>(record); }
// Slot 2 gives 0x8A000400. From slot 32768 on the offset would run into the type byte.
u32 slot_word(u32 slot) { return u32{kSlotsItem} << 24 | slot * kSlotSize; }

// For a request that tells how much it gave.
u32 counted(const char* name, u32 handle, u16 sub_code, u32 size, u32* count, void* buffer) {
    return on_port({name, {}, {}, size}, handle, [&](Port& port) {
        Exchange exchange = {bytes_at(buffer, size), bytes_at(buffer, size)};
        // The returned size goes to *count even when this status is an error.
        const u32 status = serve_request(port, EXT_CC_GET_DATA, sub_code, exchange);
        *count = exchange.returned;
        return status;
    });
}

std::vector<u8> target_records(const Port& port, const sim::Record& portal) {
    std::vector<u8> records;
    // A target offered in two ways yields two records under one name, each with its own address,
    // port and tag.
    for (const auto [target, way] : offered_by(port, portal)) {
        const DriverAddress address = address_in(way->text("address"));
        // Zeroed, so that a short name or address leaves no stray bytes.
        SendTargetEntry record{};
        base::set_field(record.name, target->text("name"));
        record.portal_group_tag = static_cast<u16>(way->number("tag"));
        base::store_bytes(record.address, 0, address.bytes);
        record.address_type = address.type;
        record.port = static_cast<u16>(way->number("port"));
        std::ranges::copy(base::bytes_of_record(record), std::back_inserter(records));
    }
    return records;
}
}  // namespace

u32 TDRGetDefaultDDB(u32 handle, void* record) {
    return on_port({__func__}, handle, [&](Port& port) {
        // The caller's is_ipv6 is the question, read before the answer overwrites the record.
        const auto entry = default_entry(port, entry_at(record).is_ipv6);
        if (entry) entry_at(record) = *entry;
        return entry ? EXT_STATUS_OK : EXT_STATUS_INVALID_PARAM;
    });
}

u32 TDRSetRamDDB(u32 handle, u32 index, void* record) {
    return on_port({__func__, {}, sim::hex(index)}, handle, [&](Port& port) {
        write_entry(port, index, entry_at(record).entry);
        return EXT_STATUS_OK;
    });
}

u32 TDRGetPersistDDB(u32 handle, u32 slot, u32 mode, void* record) {
    return on_port({__func__, {}, sim::hex(slot), {}, mode}, handle, [&](Port& port) -> u32 {
        RamDdbRecord& stored = entry_at(record);
        stored.id = slot;
        if (u32 status = read_item(port, slot_word(slot), 0, stored.entry)) return status;
        // The slot's bytes are in the record by now even if it is unused; only the status tells
        // that it holds no entry.
        return base::load_le16(stored.entry, kCookie) == kInUse ? EXT_STATUS_OK : EXT_STATUS_DEV_NOT_FOUND;
    });
}

u32 TDRSetPersistDDB(u32 handle, u32 slot, u32 mode, void* record) {
    return on_port({__func__, {}, sim::hex(slot), {}, mode}, handle,
                   [&](Port& port) { return write_item(port, slot_word(slot), 3, entry_at(record).entry); });
}

u32 TDRDeleteDDB(u32 handle, void* record) {
    return on_port({__func__}, handle, [&](Port& port) -> u32 {
        const auto& order = *static_cast<const TdrDeleteRecord*>(record);
        // The entry in RAM is freed in any case; the flash slot is overwritten with 512 zero bytes
        // only if use_flash is set.
        free_entry(port, order.id);
        if (!order.use_flash) return EXT_STATUS_OK;
        return write_item(port, slot_word(order.id), 3, std::array<u8, kSlotSize>{});
    });
}

u32 TDRGetTargetList(u32 handle, void* record) {
    return on_port({__func__}, handle, [&](Port& port) {
        constexpr u8 kMap = 52, kInFlash = 0x01, kInRam = 0x04;
        // The record starts with the number of ids wanted and the map begins at byte 52, so a
        // count of 256 needs 308 bytes from the caller.
        const base::MutableBytes map = {static_cast<u8*>(record) + kMap,
                                        base::load_le32(bytes_at(record, kMap), 0)};
        const std::vector<u8> slots = port.chip.chip.read(*item_place(port, kSlotsItem));
        const Entries entries = entries_in_ram(port);
        for (u32 id = 0; id < map.size(); ++id) {
            const auto slot = base::part(slots, id * kSlotSize, kSlotSize);
            // An id in both places gets 5, in flash alone 1, in RAM alone 4. Ids past the last
            // slot can still be in RAM.
            map[id] = (slot && base::load_le16(*slot, kCookie) == kInUse ? kInFlash : 0) |
                      (entries.contains(id) ? kInRam : 0);
        }
        return EXT_STATUS_OK;
    });
}

u32 TDRLogOutDDB(u32 handle, void* record) {
    return request(__func__, handle, INT_CC_LOGOUT_ISCSI, 0, record, sizeof(DriverLogoutRecord));
}
u32 TDRGetCurrentDDBIP(u32 handle, u32 index, void* record) {
    return request(__func__, handle, EXT_CC_QUERY, EXT_SC_QUERY_DEVICE_CURRENT_IP, record, 32, index);
}
u32 TDRRefreshCHAP(u32 handle) {
    return on_port({__func__}, handle, [](Port&) { return EXT_STATUS_OK; });  // each login reads the flash
}

// It answers with records. A portal of the temper "text" or "garbage" has its text passed on instead.
u32 TDRSetInteractiveSendTarget(u32 handle, void* entry, u32 size, u32* bytes, u32* state, void* targets) {
    return on_port({__func__, {}, {}, size}, handle, [&](Port& port) {
        const sim::Record* portal = portal_admitting(port, entry_at(entry).entry);
        if (!portal) return EXT_STATUS_DEV_NOT_FOUND;
        const std::string_view temper = portal->text("temper");
        const bool as_text = temper == "text" || temper == "garbage";
        // These portals fail before any output is written, so *bytes and *state keep what the
        // caller put there.
        if (temper == "silent" || temper == "short" || temper == "endless") return EXT_STATUS_ERR;

        const std::string text = targets_text(port, *portal);
        const std::vector<u8> answer =
            as_text ? std::vector<u8>(text.begin(), text.end()) : target_records(port, *portal);
        *state = !as_text;
        *bytes = static_cast<u32>(answer.size());
        // *bytes tells the full length although the copy stops at size: an answer of 2000 bytes
        // for a buffer of 1024 tells 2000 and copies 1024. *state is 1 for records, 0 for text.
        std::copy_n(answer.begin(), std::min(size, *bytes), static_cast<u8*>(targets));
        return EXT_STATUS_OK;
    });
}

u32 TDRSendSCSIPassThru(u32 handle, void* record, u32 size, void* data, u32 length, u32* result) {
    return on_port({__func__, {}, {}, size}, handle, [&](Port& port) -> u32 {
        Exchange exchange = {bytes_at(record, size), bytes_at(record, size)};
        const u32 status = pass_scsi(port, exchange);
        // The data lies behind the record in the same buffer, so size has to cover both. pass_scsi
        // has run by the time this is checked.
        const auto answer = base::part(exchange.out, sizeof(ScsiPassThruRecord), length);
        if (!answer) return EXT_STATUS_INVALID_PARAM;
        base::store_bytes(bytes_at(data, length), 0, *answer);
        *result = exchange.detail;
        return status;
    });
}

u32 TDRGetISNSServer(u32 handle, void* record) {
    return request(__func__, handle, EXT_CC_GET_DATA, EXT_SC_GET_ISNS_SERVER, record,
                   sizeof(IsnsServerRecord));
}
u32 TDRSetISNSServer(u32 handle, void* record) {
    return request(__func__, handle, EXT_CC_SET_DATA, EXT_SC_SET_ISNS_SERVER, record,
                   sizeof(IsnsServerRecord));
}
u32 TDRGetISNSTargetBuffer(u32 handle, u32 size, u32* count, void* buffer) {
    return counted(__func__, handle, EXT_SC_GET_ISNS_ANSWER, size, count, buffer);
}
u32 TDRGetISNSDiscoveredTargetsV1(u32 handle, u32 size, u32* count, void* buffer) {
    // Only the sub code sets this apart from the call above, so a change in counted reaches both.
    return counted(__func__, handle, EXT_SC_GET_ISNS_TARGETS, size, count, buffer);
}
