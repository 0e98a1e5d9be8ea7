// Virtual ports, virtual fabrics, and link speeds of single targets.
#include <algorithm>

#include "base/text.h"
#include "sim/cvsdm_cna_provider/door.h"

using namespace sdm;

namespace {
constexpr u32 kMost = 125;  // virtual ports of a port; virtual fabrics likewise

// The records of a kind on the physical port behind `port`, by id.
std::vector<sim::Record*> on_same_port(sim::Session& session, const sim::Port& port, std::string_view kind) {
    std::vector<sim::Record*> found;
    for (sim::Record* record : session->description.all(kind))
        if (record->text("on") == port.physical->name()) found.push_back(record);
    std::sort(found.begin(), found.end(),
              [](sim::Record* a, sim::Record* b) { return a->number("id") < b->number("id"); });
    return found;
}

sim::Record* with_id(const std::vector<sim::Record*>& records, u32 id) {
    for (sim::Record* record : records)
        if (record->number("id") == id) return record;
    return nullptr;
}

// A new record with the smallest free id; null when all are taken.
sim::Record* create(sim::Session& session, const sim::Port& port, const char* kind, char letter) {
    std::vector<sim::Record*> others = on_same_port(session, port, kind);
    u32 id = 1;
    while (with_id(others, id)) ++id;
    if (id > kMost) return nullptr;
    std::string name = base::format("%s%c%u", port.physical->name().c_str(), letter, id);
    sim::Record& record = session->description.records.emplace_back(kind, name);
    record.set("on", port.physical->name());
    record.set("id", std::to_string(id));
    session.changed();
    return &record;
}

u32 remove(const Call& call, u32 handle, u32 id, const char* kind) {
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        const sim::Record* record = with_id(on_same_port(session, port, kind), id);
        if (!record) return SDM_NOT_FOUND;
        for (auto& [open, name] : session->fc.ports)
            if (name == record->name()) name.clear();  // it stays open, also when the name is used again
        session->description.remove(*record);
        session->renumber();
        session.changed();
        return SDM_OK;
    });
}

u32 bind(const Call& call, u32 handle, u32 fabric, u32 vport, bool bound) {
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        sim::Record* record = with_id(on_same_port(session, port, "vport"), vport);
        if (!record || !with_id(on_same_port(session, port, "vsan"), fabric)) return SDM_NOT_FOUND;
        if (!bound && record->number("fabric") != fabric) return SDM_NOT_FOUND;
        record->set("fabric", bound ? std::to_string(fabric) : "");
        session.changed();
        return SDM_OK;
    });
}
}  // namespace

u32 SDCreateVport(u32 handle, const u8* wwnn, const u8* wwpn, u32 options, u32* id) {
    return on_port(Call("SDCreateVport", {}, {}, options), handle,
                   [&](sim::Session& session, sim::Port port) -> u32 {
                       if (!wwnn || !wwpn || !id) return SDM_INVALID_PARAMETER;
                       const std::string node = base::hex_pairs({wwnn, 8}), name = base::hex_pairs({wwpn, 8});
                       for (const sim::Port& other : session->ports)
                           if (to_text(other.port_name()) == name) return SDM_INVALID_PARAMETER;
                       sim::Record* record = create(session, port, "vport", 'v');
                       if (!record) return SDM_DRIVER_MEMORY;
                       record->set("wwnn", node);
                       record->set("wwpn", name);
                       *id = static_cast<u32>(record->number("id"));
                       session->renumber();
                       return SDM_OK;
                   });
}

u32 SDDeleteVport(u32 handle, u32 id) {
    return remove(Call("SDDeleteVport", sim::hex(id)), handle, id, "vport");
}

u32 SDVportGetinfo(u32 handle, u32 index, VPORT_INFO* info) {
    return on_port(Call("SDVportGetinfo", sim::hex(index)), handle,
                   [&](sim::Session& session, sim::Port port) -> u32 {
                       if (!info) return SDM_INVALID_PARAMETER;
                       std::vector<sim::Record*> vports = on_same_port(session, port, "vport");
                       if (index >= vports.size()) return SDM_NOT_FOUND;
                       *info = {};
                       info->used = static_cast<u32>(vports.size());
                       info->free = kMost - info->used;
                       info->id = static_cast<u32>(vports[index]->number("id"));
                       info->state = 1;
                       info->bound = static_cast<u32>(vports[index]->number("fabric"));
                       vports[index]->named<base::Wwn>("wwnn").store(info->wwnn);
                       vports[index]->named<base::Wwn>("wwpn").store(info->wwpn);
                       return SDM_OK;
                   });
}

u32 SDVsanCreate(u32 handle, u32* id) {
    return on_port("SDVsanCreate", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!id) return SDM_INVALID_PARAMETER;
        sim::Record* record = create(session, port, "vsan", 'f');
        if (!record) return SDM_DRIVER_MEMORY;
        *id = static_cast<u32>(record->number("id"));
        return SDM_OK;
    });
}

u32 SDVsanDelete(u32 handle, u32 id) {
    return remove(Call("SDVsanDelete", sim::hex(id)), handle, id, "vsan");
}

u32 SDVsanBind(u32 handle, u32 fabric, u32 vport) {
    return bind(Call("SDVsanBind", sim::hex(fabric), {}, vport), handle, fabric, vport, true);
}
u32 SDVsanUnbind(u32 handle, u32 fabric, u32 vport) {
    return bind(Call("SDVsanUnbind", sim::hex(fabric), {}, vport), handle, fabric, vport, false);
}

u32 SDVsanGetinfo(u32 handle, u32 slot, VSAN_INFO* info) {
    return on_port(Call("SDVsanGetinfo", sim::hex(slot)), handle,
                   [&](sim::Session& session, sim::Port port) -> u32 {
                       if (!info) return SDM_INVALID_PARAMETER;
                       std::vector<sim::Record*> fabrics = on_same_port(session, port, "vsan");
                       if (slot >= fabrics.size()) return SDM_NOT_FOUND;
                       *info = {};
                       info->used = static_cast<u32>(fabrics.size());
                       info->free = kMost - info->used;
                       info->handle = slot;
                       info->id = static_cast<u32>(fabrics[slot]->number("id"));
                       for (const sim::Record* vport : on_same_port(session, port, "vport"))
                           if (vport->number("fabric") == info->id)
                               info->vp_id[info->vp_count++] = static_cast<u32>(vport->number("id"));
                       return SDM_OK;
                   });
}

// A target lists the ports that have set a speed (port:code). The others use its `speed`, or else their own.
u32 SDGetTargetIDMALinkSpeed(u32 handle, u16, DESTINATIONADDRESS* address, u32* code) {
    return on_port("SDGetTargetIDMALinkSpeed", handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!address || !code) return SDM_INVALID_PARAMETER;
        auto target = find_target(session->description, port, *address);
        if (!target) return SDM_NOT_FOUND;
        const sim::Record& record = *target->record;
        *code = static_cast<u32>((record.has("speed") ? record : *port.physical).number("speed"));
        for (const std::string& own : record.list("speeds"))
            if (own.starts_with(port.name() + ":"))
                *code = static_cast<u32>(base::parse_number(own.substr(own.find(':') + 1), 16).value_or(0));
        return SDM_OK;
    });
}

u32 SDSetTargetIDMALinkSpeed(u32 handle, u16, u32, DESTINATIONADDRESS* address, u32 code) {
    Call call("SDSetTargetIDMALinkSpeed", {}, {}, code);
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (!address) return SDM_INVALID_PARAMETER;
        auto target = find_target(session->description, port, *address);
        if (!target) return SDM_NOT_FOUND;
        std::string speeds;
        for (const std::string& other : target->record->list("speeds"))
            if (!other.starts_with(port.name() + ":")) speeds += other + ",";
        target->record->set("speeds", speeds + port.name() + ":" + sim::hex(code));
        session.changed();
        return SDM_OK;
    });
}
