#include "sim/HBAAPI_cna_provider/fabric.h"

#include <algorithm>

#include "base/text.h"

namespace sim {

namespace {
constexpr std::size_t kPayload = 16;
constexpr u64 kFcp = 8;  // type of SCSI over Fibre Channel

enum Reason : u8 { kLogicalError = 3, kUnable = 9, kNotSupported = 0x0B };
struct Refused {
    Reason reason;
};

struct Request {
    Session& session;
    const Port& port;
    base::Bytes bytes;

    base::Wwn name(std::size_t at = kPayload) const {
        base::Wwn name;
        auto place = base::part(bytes, at, 8);
        if (!place) throw Refused{kLogicalError};
        std::copy(place->begin(), place->end(), name.bytes.begin());
        return name;
    }
    u32 word(std::size_t at) const { return base::load_be32(bytes, at); }
};

// The payload of an accept, built from its start.
class Answer {
  public:
    Answer& byte(u8 value) { return raw({&value, 1}); }
    Answer& word(u32 value) {
        u8 bytes[4];
        base::store_be32(bytes, 0, value);
        return raw(bytes);
    }
    Answer& raw(base::Bytes bytes) {
        data.insert(data.end(), bytes.begin(), bytes.end());
        return *this;
    }
    Answer& gap(std::size_t size) {
        data.resize(data.size() + size);
        return *this;
    }
    std::vector<u8> data;
};

// Name server.

struct Entry {
    base::Wwn port, node;
    base::PortId id;
    u8 features;  // 1 target, 2 initiator
    std::vector<u64> types = {kFcp};
};

std::vector<Entry> name_server(Session& session) {
    std::vector<Entry> entries;
    for (const Port& port : session->ports)
        if (port.is_up()) entries.push_back({port.port_name(), port.node_name(), port.id(), 2});
    for (std::string_view kind : {"target", "nsentry"})
        for (const Record* record : session->description.all(kind)) {
            const bool other = kind == "nsentry";
            entries.push_back({record->named<base::Wwn>("wwpn"), record->named<base::Wwn>("wwnn"),
                               record->named<base::PortId>("portid"),
                               static_cast<u8>(other && record->text("features") == "initiator" ? 2 : 1)});
            if (other && record->has("types")) entries.back().types = record->numbers("types");
        }
    // Without a domain it is on a private loop.
    std::erase_if(entries, [](const Entry& entry) { return entry.id.bytes[0] == 0; });
    return entries;
}

Entry entry_of(const Request& request, auto same) {
    for (const Entry& entry : name_server(request.session))
        if (same(entry)) return entry;
    throw Refused{kUnable};
}
Entry entry_by_id(const Request& request) {
    u32 id = request.word(kPayload);
    return entry_of(request, [&](const Entry& entry) {
        const auto& bytes = entry.id.bytes;
        return (bytes[0] << 16 | bytes[1] << 8 | bytes[2]) == static_cast<int>(id);
    });
}

Answer port_id(const Request& request) {
    base::Wwn name = request.name();
    return Answer().gap(1).raw(
        entry_of(request, [&](const Entry& entry) { return entry.port == name; }).id.bytes);
}
// Four bits for each type, the types of a word from its end.
Answer features(const Request& request) {
    return Answer().gap(7).byte(entry_by_id(request).features).gap(120);
}
// A bit for each type, the types of a word from its end.
Answer types(const Request& request) {
    std::vector<u8> map(32);
    for (u64 type : entry_by_id(request).types) map.at((type / 8) ^ 3) |= static_cast<u8>(1 << type % 8);
    return Answer().raw(map);
}
Answer names(const Request& request, base::Wwn Entry::*name) {
    const u8 type = base::load_u8(request.bytes, 19);
    std::vector<Entry> entries = name_server(request.session);
    std::erase_if(entries, [&](const Entry& entry) {
        return std::find(entry.types.begin(), entry.types.end(), type) == entry.types.end();
    });
    if (entries.empty()) throw Refused{kUnable};
    Answer answer;
    for (const Entry& entry : entries)
        answer.byte(&entry == &entries.back() ? 0x80 : 0).raw(entry.id.bytes).gap(4).raw((entry.*name).bytes);
    return answer;
}

// Configuration server.

const Record& named(const Request& request, std::string_view kind) {
    base::Wwn name = request.name();
    for (const Record* record : request.session->description.all(kind))
        if (record->named<base::Wwn>("wwn") == name) return *record;
    throw Refused{kUnable};
}
u8 small(const Record& record, std::string_view key) { return static_cast<u8>(record.number(key)); }

Answer elements(const Request& request) {
    std::vector<Record*> all = request.session->description.all("element");
    Answer answer;
    answer.word(static_cast<u32>(all.size()));
    for (const Record* element : all) answer.raw(element->named<base::Wwn>("wwn").bytes).gap(4);
    return answer;
}
Answer management_addresses(const Request& request) {
    constexpr std::size_t kLongest = 255;
    std::vector<std::string> addresses = named(request, "element").list("mgmt");
    Answer answer;
    answer.word(static_cast<u32>(addresses.size()));
    for (const std::string& address : addresses)
        answer.byte(static_cast<u8>(address.size()))
            .raw(base::bytes_of(address))
            .gap(kLongest - address.size());
    return answer;
}
Answer port_list(const Request& request) {
    const Record& element = named(request, "element");
    Answer ports;
    u32 count = 0;
    for (const Record* port : request.session->description.all("elport")) {
        if (port->text("of") != element.name()) continue;
        ports.raw(port->named<base::Wwn>("wwn").bytes).gap(1);
        ports.byte(small(*port, "module")).byte(small(*port, "transmitter")).byte(small(*port, "type"));
        ++count;
    }
    return Answer().word(count).raw(ports.data);
}
Answer attached_ports(const Request& request) {
    std::vector<std::string> names = named(request, "elport").list("attached");
    Answer answer;
    answer.word(static_cast<u32>(names.size()));
    for (const std::string& name : names)
        answer.raw(base::parse_name<base::Wwn>(name).value_or(base::Wwn()).bytes).gap(4);
    return answer;
}

// Ping and trace route may be refused some times before they are answered.
void be_busy(const Request& request) {
    Record& fabric = request.session->description.only("fabric");
    u64 refusals = fabric.number("busy");
    if (refusals == 0) return;
    fabric.set("busy", std::to_string(refusals - 1));
    request.session.changed();
    throw Refused{static_cast<Reason>(5)};
}

Answer ping(const Request& request) {
    be_busy(request);
    base::Wwn name = request.name(24);
    entry_of(request, [&](const Entry& entry) { return entry.port == name; });
    return Answer().word(request.word(32));
}

// The port of an element to which a name is attached.
const Record* entrance(const Request& request, const Record& element, const base::Wwn& name) {
    for (const Record* port : request.session->description.all("elport"))
        if (port->text("of") == element.name() && port->lists("attached", to_text(name))) return port;
    return nullptr;
}

Answer trace_route(const Request& request) {
    be_busy(request);
    base::Wwn from = request.name(24), to = request.name(36);
    entry_of(request, [&](const Entry& entry) { return entry.port == to; });
    std::vector<Record*> path;
    for (const std::string& name : request.session->description.only("fabric").list("path"))
        if (Record* element = request.session->description.find("element", name)) path.push_back(element);
    if (path.empty()) path = request.session->description.all("element");

    Answer answer;
    answer.gap(4).word(request.word(44)).gap(20).word(static_cast<u32>(path.size()));
    for (const Record* element : path) {
        answer.raw(element->named<base::Wwn>("wwn").bytes).word(small(*element, "domain"));
        for (const base::Wwn& end : {from, to}) {
            const Record* port = entrance(request, *element, end);
            answer.raw((port ? port->named<base::Wwn>("wwn") : base::Wwn()).bytes);
            answer.word(port ? static_cast<u32>(port->number("number")) : 0);
        }
    }
    return answer;
}

// The switch to which the asking port is attached takes a new address, and uses it once that is committed.
Record& own_switch(const Request& request) {
    for (const Record* element : request.session->description.all("element"))
        if (entrance(request, *element, request.port.port_name()))
            for (Record* record : request.session->description.all("switch"))
                if (record->text("wwn") == element->text("wwn")) return *record;
    throw Refused{kUnable};
}
Answer set_address(const Request& request) {
    std::string network;
    for (std::size_t at : {36, 52, 68}) {
        auto octets = base::part(request.bytes, at, 4);
        if (!octets) throw Refused{kLogicalError};
        const base::Bytes& o = *octets;
        network += base::format("%s%u.%u.%u.%u", network.empty() ? "" : ",", o[0], o[1], o[2], o[3]);
    }
    own_switch(request).set("staged", network);
    request.session.changed();
    return {};
}
Answer commit_address(const Request& request) {
    Record& record = own_switch(request);
    const std::vector<std::string> staged = record.list("staged"), before = record.list("network");
    if (staged.empty()) return {};
    std::string network(record.text("staged"));
    for (std::size_t i = staged.size(); i < before.size(); ++i) network += "," + before[i];
    record.set("network", network);
    record.set("address", staged[0]);
    record.set("staged", "");
    for (Record* element : request.session->description.all("element"))
        if (element->text("wwn") == record.text("wwn")) element->set("mgmt", "https://" + staged[0] + "/");
    request.session.changed();
    return {};
}

constexpr struct {
    u8 type, subtype;
    u16 command;
    Answer (*answer)(const Request&);
} kCommands[] = {
    {0xFC, 0x02, 0x0121, port_id},
    {0xFC, 0x02, 0x011F, features},
    {0xFC, 0x02, 0x0117, types},
    {0xFC, 0x02, 0x0172, [](const Request& request) { return names(request, &Entry::port); }},
    {0xFC, 0x02, 0x0173, [](const Request& request) { return names(request, &Entry::node); }},
    {0xFA, 0x01, 0x0101, elements},
    {0xFA, 0x01, 0x0111,
     [](const Request& request) { return Answer().word(small(named(request, "element"), "type")); }},
    {0xFA, 0x01, 0x0112,
     [](const Request& request) {
         return Answer().gap(1).byte(small(named(request, "element"), "domain")).gap(2);
     }},
    {0xFA, 0x01, 0x0113,
     [](const Request& request) {
         return Answer().gap(1).raw(named(request, "element").named<base::PortId>("id").bytes);
     }},
    {0xFA, 0x01, 0x0114,
     [](const Request& request) {
         named(request, "element");
         return Answer().raw(
             request.session->description.all("element").front()->named<base::Wwn>("wwn").bytes);
     }},
    {0xFA, 0x01, 0x0116, management_addresses},
    {0xFA, 0x01, 0x0118, port_list},
    {0xFA, 0x01, 0x0122,
     [](const Request& request) { return Answer().word(small(named(request, "elport"), "number")); }},
    {0xFA, 0x01, 0x0124, attached_ports},
    {0xFA, 0x01, 0x0126,
     [](const Request& request) {
         const Record& port = named(request, "elport");
         const u8 as_cabled = port.list("attached").empty() ? 2 : 1;  // offline, online
         return Answer().word(small(port, "type")).word(port.has("state") ? small(port, "state") : as_cabled);
     }},
    {0xFA, 0x01, 0x0127,
     [](const Request& request) {
         named(request, "elport");
         constexpr u32 kUpTo32Gb = 0x003F0001;
         return Answer().word(kUpTo32Gb);
     }},
    {0xFA, 0x01, 0x0401, ping},
    {0xFA, 0x01, 0x0400, trace_route},
    {0xFA, 0xE2, 0x0200, set_address},
    {0xFA, 0xE2, 0x0401, commit_address},
};

std::vector<u8> answer(const Request& request) {
    for (const auto& row : kCommands)
        if (row.type == base::load_u8(request.bytes, 4) && row.subtype == base::load_u8(request.bytes, 5) &&
            row.command == base::load_be16(request.bytes, 8))
            return row.answer(request).data;
    throw Refused{kNotSupported};
}
}  // namespace

std::optional<std::vector<u8>> ask_fabric(Session& session, const Port& port, base::Bytes bytes) {
    constexpr u16 kAccept = 0x8002, kReject = 0x8001;
    if (!port.is_up() || port.id().bytes[0] == 0 || bytes.size() < kPayload) return std::nullopt;
    std::vector<u8> response(bytes.begin(), bytes.begin() + kPayload);
    auto finish = [&](u16 code, u8 reason) {
        response[8] = static_cast<u8>(code >> 8);
        response[9] = static_cast<u8>(code);
        response[10] = response[11] = 0;
        response[13] = reason;
    };
    try {
        std::vector<u8> payload = answer({session, port, bytes});
        finish(kAccept, 0);
        response.insert(response.end(), payload.begin(), payload.end());
    } catch (const Refused& refused) {
        finish(kReject, refused.reason);
    } catch (const base::OutOfView&) {  // a request shorter than its command asks for
        finish(kReject, kLogicalError);
    }
    return response;
}

}  // namespace sim
