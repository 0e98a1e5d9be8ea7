/*
 * Answers questions about what has happened on a port: driver events, the firmware's dump, failed
 * connections and the ARP table. The contents come from the port's record, while the event switch
 * and the dump configuration are kept in state files. post_event adds to the queue only while
 * switch_events has it on, and tell_events takes out what it hands over.
 */
#include "sim/machine/iscsi/reports.h"

#include <sys/stat.h>

#include <fstream>

namespace sim::iscsi {

namespace {
// Zeros where the file has ended, or the port has none. True when more follows.
bool read_dump(const Port& port, u64 offset, base::MutableBytes data) {
    std::ranges::fill(data, 0);
    if (!port.record.has("dump")) return true;
    std::ifstream file(std::string(port.record.text("dump")), std::ios::binary);
    if (!file) give_up(port.record.name() + " names a dump that cannot be read");
    file.seekg(static_cast<std::streamoff>(offset));
    file.read(reinterpret_cast<char*>(data.data()), static_cast<std::streamsize>(data.size()));
    // A short read has already failed the stream; after a full one, peek finds out whether another
    // byte exists. A read that stops exactly at the end of the file therefore gives false.
    return file && file.peek() != EOF;
}

MiniDumpHeader dump_header(const Port& port) {
    MiniDumpHeader header{};
    struct stat facts {};
    if (::stat(std::string(port.record.text("dump")).c_str(), &facts) != 0) return header;
    std::memcpy(header.ValidCookie, "CRVN", sizeof header.ValidCookie);
    header.Timestamp = static_cast<u64>(facts.st_mtime);
    header.TotalImageSize = static_cast<u32>(facts.st_size);
    base::set_field(header.Driver, port.record.text("node"));
    return header;
}

void set_queue(Port& port, const std::vector<u64>& codes) {
    port.record.set("aen", codes);
    port.session.changed();
}
}  // namespace

void post_event(Port& port, u32 code) {
    // No file means that events were not switched on yet. A code that arrives while they are off
    // is dropped, not queued for later.
    if (const auto word = port.load("events"); !word || base::load_le32(*word, 0) != kEventsOn) return;
    std::vector<u64> codes = port.record.numbers("aen");
    codes.push_back(code);
    set_queue(port, codes);
}

u32 switch_events(Port& port, Exchange& exchange) {
    port.keep("events", base::bytes_of_record(base::load_le32(exchange.in, 0)));
    return EXT_STATUS_OK;
}

u32 tell_events(Port& port, Exchange& exchange) {
    std::vector<u64> codes = port.record.numbers("aen");
    // Only whole events are copied: with three queued and room for two, the third stays for the
    // next read.
    const std::size_t count = std::min(codes.size(), exchange.out.size() / sizeof(DriverEvent));
    for (std::size_t i = 0; i < count; ++i) {
        const DriverEvent event = {static_cast<u32>(codes[i]),
                                   {static_cast<u32>(port.record.number("instance"))}};
        base::store_bytes(exchange.out, i * sizeof event, base::bytes_of_record(event));
    }
    exchange.returned = static_cast<u32>(count * sizeof(DriverEvent));
    if (count) set_queue(port, {codes.begin() + static_cast<std::ptrdiff_t>(count), codes.end()});
    return EXT_STATUS_OK;
}

u32 tell_dump(Port& port, Exchange& exchange) {
    if (base::load_le32(exchange.in, 0) == 0) {
        if (exchange.out.size() < sizeof(MiniDumpHeader)) return EXT_STATUS_DUMP_HEADER_TOO_SMALL;
        return exchange.give_record(dump_header(port));
    }
    // Taken as a copy, because `in` and `out` may be the same bytes and the dump is read into
    // `out` before the block's own fields are written back.
    auto block = base::load_record<MiniDumpBlock>(exchange.in);
    const auto data = base::part(exchange.out, MiniDumpBlock::kData, block.DataLen);
    if (!data) return EXT_STATUS_BUFFER_TOO_SMALL;
    block.LastBlockFlag = !read_dump(port, block.Offset, *data);
    block.TotalMdLength = dump_header(port).TotalImageSize;
    base::store_bytes(exchange.out, 0, base::bytes_of_record(block));
    exchange.returned = MiniDumpBlock::kData + block.DataLen;
    return EXT_STATUS_OK;
}

u32 get_dump_configuration(Port& port, Exchange& exchange) {
    if (!port.converged()) return EXT_STATUS_UNSUPPORTED;
    return exchange.give(port.load("minidump").value_or(std::vector<u8>(16)));
}

u32 set_dump_configuration(Port& port, Exchange& exchange) {
    if (!port.converged()) return EXT_STATUS_UNSUPPORTED;
    port.keep("minidump", base::load_record<std::array<u8, 16>>(exchange.in));
    return EXT_STATUS_OK;
}

u32 read_crash_record(Port& port, u32, base::MutableBytes data) {
    if (!port.is_7610() || !port.record.has("dump")) return EXT_STATUS_MAILBOX;
    read_dump(port, 0, data);
    return EXT_STATUS_OK;
}

ConnErrorRing connection_errors(Port& port) {
    ConnErrorRing ring{};
    // `written` ends as the full count, not the number of slots. Error n goes to slot (n - 1)
    // modulo the ring's size, so later errors overwrite the oldest.
    for (; ring.written < port.record.number("errors"); ++ring.written)
        base::store_le32(ring.entries[ring.written % std::size(ring.entries)], 0, ring.written + 1);
    return ring;
}

u32 read_arp_rows(Port& port, u32 first, base::MutableBytes data) {
    const u32 count = static_cast<u32>(data.size() / sizeof(FwArpEntry));
    std::vector<FwArpEntry> rows(count);
    for (u64 row : port.record.numbers("arp")) {
        const u8 high = static_cast<u8>(row >> 8), low = static_cast<u8>(row);
        if (row >= first && row - first < count) {
            // The record's rows need not be in order. With first 0 and room for 2, row 5 may come
            // before row 1 and mark the last place; row 1 then fills that place and must keep the
            // mark.
            const u8 more = rows[row - first].flags;
            rows[row - first] = {{low, high, 0, 10}, {0xC4, 0xE5, 0x1A, 0, high, low}, FwArpEntry::kValid, 1};
            rows[row - first].flags |= more;
        } else if (row >= first && count) {
            rows.back().flags |= FwArpEntry::kMoreFollow;
        }
    }
    for (u32 i = 0; i < count; ++i)
        base::store_bytes(data, i * sizeof(FwArpEntry), base::bytes_of_record(rows[i]));
    return EXT_STATUS_OK;
}

}  // namespace sim::iscsi
