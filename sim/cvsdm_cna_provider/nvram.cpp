// NVRAM images, their variables, and vital product data.
#include "base/vpd.h"
#include "sim/cvsdm_cna_provider/door.h"
#include "sim/machine/card/cards.h"

using namespace sdm;

u32 SDGetNVRam(u32 handle, u16, i32 type, u8* buffer, u32 size) {
    Call call("SDGetNVRam", {}, size, type);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer || (type != 1 && type != 2)) return SDM_INVALID_PARAMETER;
        sim::PortChip chip = chip_of(session, *port.physical);
        fill(session, buffer, size,
             chip.chip.read(type == 1 ? chip.places.nvram : chip.places.initial_nvram));
        return SDM_OK;
    });
}

u32 SDUpdateNVRam(u32 handle, u16 noreset, i32, u8* image, u32 size) {
    Call call("SDUpdateNVRam", {}, size, noreset);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        sim::PortChip chip = chip_of(session, *port.physical);
        if (!image || size < chip.places.nvram.size) return SDM_INVALID_PARAMETER;
        base::Bytes data(image, chip.places.nvram.size);
        session.remark(sim::has_right_checksum(data) ? "sum=ok" : "sum=bad");
        replace_flash(session, chip, chip.places.nvram.offset, data);
        if (!noreset) reset_chip(session, chip);
        return SDM_OK;
    });
}

// Variables live in the caller's image. The machine only tells how long the port's images are.
static Call variable_call(const char* name, u32 id, std::optional<u64> value = {}) {
    Call call(name, sim::hex(id), {}, value);
    call.frequent = true;
    return call;
}

u32 SDGetVariableValue(u32 handle, const void* image, u32 id) {
    sim::Session session;
    if (!image || !port_behind(session, handle)) return 0;  // a value, not a status
    return on_port(variable_call("SDGetVariableValue", id), handle, [&](sim::Session&, sim::Port port) {
        const u32 size = chip_of(session, *port.physical).places.nvram.size;
        return sim::variable({static_cast<const u8*>(image), size}, id);
    });
}

u32 SDSetVariableValue(u32 handle, void* image, u32 id, u32 value) {
    return on_port(variable_call("SDSetVariableValue", id, value), handle,
                   [&](sim::Session& session, sim::Port port) -> u32 {
                       if (!image) return SDM_INVALID_PARAMETER;
                       const u32 size = chip_of(session, *port.physical).places.nvram.size;
                       sim::set_variable({static_cast<u8*>(image), size}, id, value);
                       return SDM_OK;
                   });
}

// Up to the end tag; what the flash holds behind it is nobody's.
static std::size_t vpd_length(base::Bytes region) {
    std::size_t end = 0;
    base::VpdWalk walk(region);
    while (auto item = walk.next()) end = item->offset + item->data.size();
    return end < region.size() && region[end] == base::kVpdEnd ? end + 1 : region.size();
}

u32 SDGetVpd(u32 handle, u16, u8* buffer, u32* size) {
    Call call("SDGetVpd", {}, size ? std::optional<u64>(*size) : std::nullopt);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!buffer || !size) return SDM_INVALID_PARAMETER;
        sim::PortChip chip = chip_of(session, *port.physical);
        std::vector<u8> region = chip.chip.read(chip.places.vpd);
        *size = fill(session, buffer, *size, base::Bytes(region).first(vpd_length(region)));
        return SDM_OK;
    });
}
