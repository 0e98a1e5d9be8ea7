// Items: pieces of the flash, and of the firmware's memory. A further one is a row in one of the two tables.
#include "base/flash_regions.h"
#include "base/text.h"
#include "sim/machine/iscsi/firmware.h"
#include "sim/machine/iscsi/identity.h"
#include "sim/machine/iscsi/portals.h"
#include "sim/machine/iscsi/reports.h"

namespace sim::iscsi {

namespace {
// On the first generation each has a row of the layout under its own type.
constexpr u32 kHalf = ~0u;
// The region and the share of the second port matter on converged chips. The first generation uses
// a row just to tell that the type lies in flash.
constexpr struct {
    u8 type;
    FlashRegionCode on_converged;
    // 0 means that both ports share the whole region, kHalf that each has half of it, and any
    // other value is the size in bytes of each port's part.
    u32 second_port = 0;  // where its part begins there
} kInFlash[] = {
    {0x00, kRegionIscsiBoot},           {0x01, kRegionNicFirmware}, {0x04, kRegionIscsiInitBlock, 0x8000},
    {0x06, kRegionIscsiChap, kHalf},    {0x07, kRegionNicFirmware}, {0x0D, kRegionIscsiBoot},
    {0x8A, kRegionIscsiTargets, kHalf},
};
// Each generation knows the entire flash under one of these: 0x8E on converged ports, 0x8C on the
// first generation.
constexpr u8 kWholeFlash = 0x8C, kRawFlash = 0x8E;

// The start of a record, as much as is asked for.
template <auto make>
u32 show(Port& port, u32, base::MutableBytes data) {
    const auto record = make(port);
    const base::Bytes bytes = base::bytes_of_record(record);
    // The offset isn't looked at. When the caller asks for more than the record holds, the bytes
    // behind it stay as they were.
    std::copy_n(bytes.begin(), std::min(bytes.size(), data.size()), data.begin());
    return EXT_STATUS_OK;
}

// A row without a write function can only be read; write_item answers that it is unsupported.
constexpr struct {
    u8 type;
    u32 (*read)(Port&, u32 offset, base::MutableBytes);
    u32 (*write)(Port&, u32 offset, base::Bytes) = nullptr;
} kInMemory[] = {
    {0x02, show<system_info>},
    {0x03, show<system_info>},
    {0x08, read_crash_record},
    {0x14, show<running_block>, write_running_block},
    {0x81, show<firmware_info>},
    {0x83, fetch_reply, start_command},
    {0x88, show<connection_errors>},
    {0x89, read_arp_rows},
    {0x8D, read_text_response, send_text_request},
};

// Relies on the last region in the list being the one that spans the flash.
u64 flash_size(const Port& port) { return regions_of(port.chip.chip.facts).back().size; }

u32 logged(Port& port, u32 word, u32 options, std::size_t size, const char* direction,
           const std::function<u32(u8 type, u32 offset)>& act) {
    // The top byte is the type and the lower 24 bits are the offset: 0x04000100 is item 0x04 at
    // offset 0x100.
    const u8 type = static_cast<u8>(word >> 24);
    const u32 offset = word & 0xFFFFFF;
    const std::string call = base::format("item:0x%02X", type);
    return port.session.serve({call, port.record.name(), hex(offset), size, options}, [&]() -> u32 {
        // Stands when the action leaves its view of the data: that exception ends here as a bad
        // parameter, and the remark is still made. Other exceptions pass through.
        u32 status = EXT_STATUS_INVALID_PARAM;
        try {
            status = act(type, offset);
        } catch (const base::OutOfView&) {
        }
        port.session.remark(direction);
        return status;
    });
}
}  // namespace

std::optional<Place> item_place(const Port& port, u8 type) {
    const ChipFacts& facts = port.chip.chip.facts;
    if (type == (port.converged() ? kRawFlash : kWholeFlash))
        return Place{0, static_cast<u32>(flash_size(port))};
    for (const auto& row : kInFlash) {
        if (row.type != type) continue;
        // Here the layout has a region for each type and port, so nothing needs to be divided.
        if (!port.converged()) return region_of(facts, type, port.number());
        auto region = region_of(facts, row.on_converged);
        // Chips without the newer firmware region may have the older one in its place.
        if (!region && row.on_converged == kRegionNicFirmware)
            region = region_of(facts, kRegionOldNicFirmware);
        if (!region || row.second_port == 0) return region;
        // For the init block, port 0 begins at the region's start and port 1 0x8000 further on,
        // each with a size of 0x8000. A halved region of 0x10000 bytes comes out the same way.
        const u32 share = row.second_port == kHalf ? region->size / 2 : row.second_port;
        return Place{region->offset + (port.number() ? share : 0), share};
    }
    return std::nullopt;
}

u32 read_item(Port& port, u32 word, u32 options, base::MutableBytes data) {
    return logged(port, word, options, data.size(), "read", [&](u8 type, u32 offset) -> u32 {
        // The flash is tried first; the table of memory items is reached only by types that have
        // no place there.
        if (const auto place = item_place(port, type)) {
            // The first generation reads on into whatever lies behind an item.
            const u64 room = port.converged() ? place->size : flash_size(port) - place->offset;
            if (offset + data.size() > room) return EXT_STATUS_INVALID_PARAM;
            base::store_bytes(data, 0,
                              port.chip.chip.read({place->offset + offset, static_cast<u32>(data.size())}));
            return EXT_STATUS_OK;
        }
        for (const auto& row : kInMemory)
            if (row.type == type) return row.read(port, offset, data);
        return EXT_STATUS_UNSUPPORTED;
    });
}

u32 write_item(Port& port, u32 word, u32 options, base::Bytes data) {
    return logged(port, word, options, data.size(), "write", [&](u8 type, u32 offset) -> u32 {
        if (const auto place = item_place(port, type)) {
            // Unlike a read, a write has to stay within the item on both generations, so it can't
            // run into the neighbour.
            if (offset + data.size() > place->size) return EXT_STATUS_INVALID_PARAM;
            replace_flash(port.session, port.chip, place->offset + offset, data);
            return EXT_STATUS_OK;
        }
        for (const auto& row : kInMemory)
            if (row.type == type && row.write) return row.write(port, offset, data);
        return EXT_STATUS_UNSUPPORTED;
    });
}

}  // namespace sim::iscsi
