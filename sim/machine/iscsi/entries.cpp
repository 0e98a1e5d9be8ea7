#include "sim/machine/iscsi/entries.h"

#include "sim/machine/iscsi/network.h"

namespace sim::iscsi {

namespace {
u32 ram_size(const Port& port) { return port.converged() || port.is_7610() ? 512 : 256; }
}  // namespace

u32 log_in(const Port& port, const Entry& entry) {
    const u16 options = base::load_le16(entry.slot, 0);
    if (options & kDisabled) return kEntryIdle;
    if (options & kDiscovery) return portal_admitting(port, entry.slot) ? kEntryDiscovering : kEntryFailed;
    return target_admitting(port, entry.slot) ? kEntryLoggedIn : kEntryFailed;
}

Entries entries_in_ram(const Port& port) {
    Entries entries;
    const std::vector<u8> file = port.load("entries").value();
    for (u64 at = 0; at < file.size(); at += sizeof(Entry)) {
        const auto entry = base::load_record<Entry>(file, at);
        entries[entry.id] = entry;
    }
    return entries;
}

void keep_entries(const Port& port, const Entries& entries) {
    std::vector<u8> file;
    for (const auto& [id, entry] : entries)
        std::ranges::copy(base::bytes_of_record(entry), std::back_inserter(file));
    port.keep("entries", file);
}

void load_stored_entries(Port& port) {
    const std::vector<u8> slots = port.chip.chip.read(*item_place(port, 0x8A));
    Entries entries;
    for (u32 id = 0; id < slots.size() / sizeof(Entry::slot); ++id) {
        Entry entry = {id, kEntryFree,
                       base::load_record<decltype(Entry::slot)>(slots, id * sizeof(Entry::slot))};
        if (base::load_le16(entry.slot, kCookie) != kInUse) continue;
        std::fill(entry.slot.begin() + kEntrySize, entry.slot.end(), 0);  // only the flash has these
        base::store_le16(entry.slot, kFlashLink, static_cast<u16>(id));
        entry.state = log_in(port, entry);
        entries[id] = entry;
    }
    keep_entries(port, entries);
}

RamDdbRecord ram_entry(const Port& port, u32 id) {
    if (id >= ram_size(port)) throw base::OutOfView();
    const Entries entries = entries_in_ram(port);
    RamDdbRecord record{};
    record.id = id;
    record.entries_in_use = static_cast<u32>(entries.size());
    if (auto next = entries.upper_bound(id); next != entries.end()) record.next_id = next->first;
    if (auto entry = entries.find(id); entry != entries.end()) {
        record.state = entry->second.state;
        base::store_bytes(record.entry, 0, entry->second.slot);
    }
    return record;
}

u32 read_entry(Port& port, Command& command) {
    const RamDdbRecord record = ram_entry(port, command.registers.mailboxIn[1]);
    u32* out = command.registers.mailboxOut;
    out[2] = record.entries_in_use;
    out[3] = record.next_id;
    out[4] = record.state;
    command.answer.assign(record.entry, record.entry + kEntrySize);
    return 0;
}

u32 tell_ram_entry(Port& port, Exchange& exchange) {
    return exchange.give_record(ram_entry(port, base::load_le32(exchange.in, 0)));
}

u32 tell_discovered_node(Port& port, Exchange& exchange) {
    const RamDdbRecord entry = ram_entry(port, exchange.option);
    if (entry.state == kEntryFree) return EXT_STATUS_DEV_NOT_FOUND;
    DriverDiscNodeRecord node{};
    node.words0[1] = 1;  // sessions
    node.address = address_of(entry.entry);
    base::set_field(node.name, base::text_at(entry.entry, kName, 224));
    base::set_field(node.alias, base::text_at(entry.entry, kAlias, 32));
    node.scsi_address[1] = static_cast<u16>(entry.id);
    return exchange.give_record(node);
}

u32 tell_discovered_portal(Port& port, Exchange& exchange) {
    const RamDdbRecord entry = ram_entry(port, exchange.option);
    if (entry.state == kEntryFree) return EXT_STATUS_DEV_NOT_FOUND;
    DriverDiscPortalRecord portal{};
    portal.address = address_of(entry.entry);
    portal.word150 = base::load_le16(entry.entry, kTcpPort);
    return exchange.give_record(portal);
}

}  // namespace sim::iscsi
