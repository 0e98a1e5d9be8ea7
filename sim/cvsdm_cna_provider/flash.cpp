// Flash regions, and the updates that go on while the adapter works.
#include <cstring>

#include "base/flash_regions.h"
#include "sim/cvsdm_cna_provider/door.h"
#include "sim/machine/card/cards.h"

using namespace sdm;

namespace {
u32 read_flash(const Call& call, u32 handle, void* buffer, u32 size, auto place_of) {
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer) return SDM_INVALID_PARAMETER;
        sim::PortChip chip = chip_of(session, *port.physical);
        std::optional<sim::Place> place = place_of(chip);
        if (!place) return SDM_INVALID_PARAMETER;
        if (place->size == 0 && size != 0) return SDM_DATA_OVERRUN;
        place->size = std::min(place->size, size);
        fill(session, buffer, place->size, chip.chip.read(*place));
        return SDM_OK;
    });
}

u32 write_region(const Call& call, u32 handle, u32 region, bool noreset, const void* buffer, u32 size) {
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer) return SDM_INVALID_PARAMETER;
        sim::PortChip chip = chip_of(session, *port.physical);
        std::optional<sim::Place> place = region_of(chip.chip.facts, region);
        if (!place) return SDM_INVALID_PARAMETER;
        if (size > place->size) return SDM_DATA_OVERRUN;
        base::Bytes data(static_cast<const u8*>(buffer), size);
        if (auto right = sim::has_right_sum(region, data)) session.remark(*right ? "sum=ok" : "sum=bad");
        replace_flash(session, chip, place->offset, data);
        if (!noreset) {
            reset_chip(session, chip);
            return SDM_OK;
        }
        return port.card->number("noreset_status") ? SDM_WRITTEN_NOT_RESET : SDM_OK;
    });
}

}  // namespace

u32 SDGetOptionRomLayout(u32 handle, u16, SDM_OPT_ROM_LAYOUT* layout) {
    return on_port("SDGetOptionRomLayout", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!layout) return SDM_INVALID_PARAMETER;
        std::vector<sim::Region> regions = regions_of(chip_of(session, *port.physical).chip.facts);
        u32 room = layout->NoOfRegions;
        auto* rows = reinterpret_cast<u8*>(layout) + offsetof(SDM_OPT_ROM_LAYOUT, Region);
        for (u32 i = 0; i < std::min<u32>(room, static_cast<u32>(regions.size())); ++i) {
            const u32 row[2] = {regions[i].code, regions[i].size};
            std::memcpy(rows + i * sizeof(row), row, sizeof(row));
        }
        layout->NoOfRegions = static_cast<u32>(regions.size());
        layout->Size =
            static_cast<u32>(offsetof(SDM_OPT_ROM_LAYOUT, Region) + regions.size() * 2 * sizeof(u32));
        return SDM_OK;
    });
}

u32 SDGetOptionRomEx(u32 handle, u16, void* buffer, u32 size, u32 region) {
    return read_flash(Call("SDGetOptionRomEx", sim::hex(region), size), handle, buffer, size,
                      [&](const sim::PortChip& chip) { return region_of(chip.chip.facts, region); });
}

// The boot code of the oldest adapters: the first 128 KB.
u32 SDGetOptionRom(u32 handle, u16, void* buffer, u32 size) {
    return read_flash(Call("SDGetOptionRom", {}, size), handle, buffer, size, [&](const sim::PortChip& chip) {
        return region_of(chip.chip.facts, kRegionWholeFlash);
    });
}
u32 SDUpdateOptionRom(u32 handle, u16, void* buffer, u32 size) {
    return write_region(Call("SDUpdateOptionRom", {}, size), handle, kRegionWholeFlash, false, buffer, size);
}

u32 SDGetOptionRomOffset(u32 handle, u16, void* buffer, u32 size, u32 offset) {
    return read_flash(Call("SDGetOptionRomOffset", sim::hex(offset), size), handle, buffer, size,
                      [&](const sim::PortChip& chip) {
                          auto place = region_of(chip.chip.facts, kRegionWholeFlash);
                          bool fits = place && offset <= place->size && size <= place->size - offset;
                          return std::optional(sim::Place{offset, fits ? size : 0});
                      });
}

u32 SDUpdateOptionRomEx(u32 handle, u16 noreset, void* buffer, u32 size, u32 region) {
    return write_region(Call("SDUpdateOptionRomEx", sim::hex(region), size, noreset), handle, region,
                        noreset != 0, buffer, size);
}
u32 SDUpdateOptionRomEx2(u32 handle, u16 noreset, void* buffer, u32 size, u32 region) {
    return write_region(Call("SDUpdateOptionRomEx2", sim::hex(region), size, noreset), handle, region,
                        noreset != 0, buffer, size);
}

u32 SDGetFlashUpdateCapabilities(u32 handle, u16, u64* capabilities) {
    return on_port("SDGetFlashUpdateCapabilities", handle, [&](auto&, sim::Port port) -> u32 {
        if (!capabilities) return SDM_INVALID_PARAMETER;
        *capabilities = port.card->number("caps");
        return SDM_OK;
    });
}

// One session for each card.
u32 SDStartFlashUpdate(u32 handle, u16, u32* id) {
    return on_port("SDStartFlashUpdate", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!id) return SDM_INVALID_PARAMETER;
        auto [place, started] = session->flash_sessions.try_emplace(port.card->name(), handle);
        if (!started) return SDM_FLASH_SESSION_BUSY;
        *id = place->second;
        return SDM_OK;
    });
}
u32 SDSendFlashUpdateFWAttributes(u32 handle, u16, u64 attributes, u32 size) {
    Call call("SDSendFlashUpdateFWAttributes", {}, size, attributes);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        return session->flash_sessions.count(port.card->name()) ? SDM_OK : SDM_INVALID_REQUEST;
    });
}
u32 SDEndFlashUpdate(u32 handle, u16, u32 id) {
    return on_port(Call("SDEndFlashUpdate", {}, {}, id), handle,
                   [&](sim::Session& session, sim::Port port) -> u32 {
                       auto open = session->flash_sessions.find(port.card->name());
                       if (open == session->flash_sessions.end() || open->second != id)
                           return SDM_INVALID_PARAMETER;
                       session->flash_sessions.erase(open);
                       return SDM_OK;
                   });
}

// The set that was written becomes the running one, unless the card puts it off to the next reset.
u32 SDOnlineActivateFlashUpdate(u32 handle, u16) {
    return on_port("SDOnlineActivateFlashUpdate", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        u32 status = static_cast<u32>(port.card->number("activate"));
        if (status == SDM_OK) reset_chip(session, chip_of(session, *port.physical));
        return status;
    });
}
