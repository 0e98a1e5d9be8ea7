// The failover layer of the FC driver, behind the library's private entries: paths to targets, and the live
// tables of selected LUNs and bound targets. A table that was set comes back as it was set.
#include <cerrno>
#include <cstring>

#include "base/file.h"
#include "base/text.h"
#include "sim/cvsdm_cna_provider/door.h"

using namespace sdm;

namespace {
enum DriverStatus : u32 {
    kDone = 0,
    kRefused = 1,
    kBadParameter = 6,
    kNotFound = 9,
    kUnsupported = 14,
    kTooSmall = 16
};

// The request block, in the form that has room for whole addresses.
struct __attribute__((packed)) Block {
    char Signature[8];
    u16 AddrMode, Version, SubCode, Instance;
    u32 Status, DetailStatus, Reserved1, RequestLen, ResponseLen;
    u64 RequestAdr, ResponseAdr;
    u16 HbaSelect;
    u8 VendorSpecificStatus[22];
    u64 VendorSpecificData;
    u8 Reserved2[32];
};
static_assert(sizeof(Block) == 116);

struct Request {
    sim::Session& session;
    const sim::Port& port;
    base::Bytes in;
    base::MutableBytes out;
    bool wide;  // 4096 target ids

    std::size_t ids() const { return wide ? 4096 : 256; }
};

constexpr std::size_t kEntries = 256;  // of each table
constexpr std::size_t kHead = 32;      // of the LUN table, and of requests that name an adapter

constexpr char kLunData[] = "lundata", kTargetData[] = "targetdata", kParameters[] = "parameters",
               kBalance[] = "balance";

// A table of the driver, and where its entries have the names and the id of their target.
struct Table {
    const char* file;
    std::size_t head, entry_size, node, port, target_id;
};
Table lun_table(const Request& request) {
    return {kLunData, kHead, (request.wide ? 4096 : 2048) + 32u, 0, 8, 18};
}
Table target_table(const Request& request) { return {kTargetData, 0, 36 + request.ids() / 8, 8, 24, 34}; }

std::string file_of(const Request& request, const std::string& table) {
    return request.session->place(
        base::format("state/%s.%s.bin", table.c_str(), request.port.name().c_str()));
}

// Each target of the port has an entry; the driver knows its ids, whatever a caller has set.
void fill_table(const Request& request, const Table& table, auto fill_new) {
    base::MutableBytes out = request.out;
    auto stored = base::file::read(file_of(request, table.file));
    const bool is_new = !stored || stored->size() != out.size();
    if (is_new)
        std::fill_n(out.begin(), table.head ? table.head : out.size(),
                    u8{0});  // a head counts what is filled
    else
        base::store_bytes(out, 0, *stored);
    auto entry_at = [&](std::size_t place) {
        return out.subspan(table.head + place * table.entry_size, table.entry_size);
    };

    std::size_t count = 0;
    for (const sim::Target& target : targets_of(request.session->description, request.port)) {
        std::size_t place = is_new ? count : 0;
        auto is_other = [&](base::Bytes entry) {
            return std::memcmp(&entry[table.port], target.port_name().bytes.data(), 8) != 0;
        };
        while (!is_new && place < kEntries && is_other(entry_at(place))) ++place;
        if (place >= kEntries) continue;
        ++count;
        base::MutableBytes entry = entry_at(place);
        if (is_new) std::fill(entry.begin(), entry.end(), u8{0});
        base::store_bytes(entry, table.node, target.node_name().bytes);
        base::store_bytes(entry, table.port, target.port_name().bytes);
        entry[table.target_id] = static_cast<u8>(target.id);
        if (is_new) fill_new(entry, target);
    }
    if (is_new && table.head) base::store_le16(out, 2, static_cast<u16>(count));
}

u32 get_lun_data(const Request& request) {
    constexpr u8 kEnabled = 0x80, kPreferred = 0x40;
    constexpr u64 kNotPreferred = 0x100;
    u64 flags = request.session->description.only("host").number("fo_flags");
    u8 state = flags & kNotPreferred ? kEnabled : kEnabled | kPreferred;
    fill_table(request, lun_table(request), [&](base::MutableBytes entry, const sim::Target&) {
        std::fill(entry.begin() + 32, entry.end(), state);
    });
    return kDone;
}

u32 get_target_data(const Request& request) {
    fill_table(request, target_table(request), [&](base::MutableBytes entry, const sim::Target& target) {
        base::store_le32(entry, 0, static_cast<u32>(target.record->number("flags")));
        base::store_le16(entry, 4, static_cast<u16>(target.record->number("loopid")));
        base::store_bytes(entry, 16, target.port_id().bytes);
    });
    return kDone;
}

// What is set is kept as it came; requests that name an adapter do so in a head of their own.
template <const char* kFile, std::size_t kSkip>
u32 keep(const Request& request) {
    sim::write_file(file_of(request, kFile), request.in.subspan(kSkip));
    return kDone;
}
template <const char* kFile>
u32 give_back(const Request& request) {
    std::fill(request.out.begin(), request.out.end(), u8{0});
    auto kept = base::file::read(file_of(request, kFile));
    if (kept && kept->size() == request.out.size()) base::store_bytes(request.out, 0, *kept);
    return kDone;
}

u32 get_balance(const Request& request) {
    give_back<kBalance>(request);
    base::store_le16(request.out, 0, static_cast<u16>(request.port.host_number()));
    return kDone;
}

// Statistics are counted, but the driver hands none back.
u32 no_data(const Request& request) {
    std::fill(request.out.begin(), request.out.end(), u8{0});
    return kDone;
}

// A device address as requests carry it from byte 2 on.
std::optional<sim::Target> target_at(const Request& request) {
    constexpr u16 kScsi = 5;
    DESTINATIONADDRESS address = {base::load_le16(request.in, 10), {}, 0};
    if (address.AddressType == kScsi) address.AddressType = 4;
    std::memcpy(&address.AddressUsing, &request.in[2], 8);
    return find_target(request.session->description, request.port, address);
}

// The paths that were chosen for the LUNs of a device, by LUN number; 0xFF where none was.
std::string path_file(const Request& request, const sim::Target& target) {
    return file_of(request, "path." + to_text(target.node_name()));
}
std::vector<u8> chosen_paths(const Request& request, const sim::Target& target) {
    std::vector<u8> paths = base::file::read(path_file(request, target)).value_or(std::vector<u8>());
    paths.resize(request.ids(), 0xFF);
    return paths;
}

// Paths lead from any port of the host to the target port that is asked for, or to all ports of the node.
u32 get_paths(const Request& request) {
    auto wanted = target_at(request);
    if (!wanted) return kNotFound;
    constexpr u16 kNodeName = 1;
    constexpr u8 kMostPaths = 255;
    bool whole_node = base::load_le16(request.in, 10) == kNodeName;
    std::fill(request.out.begin(), request.out.end(), u8{0});
    request.out[0] = static_cast<u8>(request.port.instance);
    base::store_bytes(request.out, 2, request.in.subspan(2, 16));

    const std::size_t entries = 44 + request.ids();
    u8 count = 0;
    std::optional<u8> current;
    for (const sim::Port& port : request.session->ports) {
        if (port.is_virtual()) continue;
        for (const sim::Target& target : targets_of(request.session->description, port)) {
            bool leads_there = whole_node ? target.node_name() == wanted->node_name()
                                          : target.port_name() == wanted->port_name();
            if (!leads_there || count == kMostPaths) continue;
            std::size_t entry = entries + 28 * count;
            request.out[entry + 1] = 1;  // visible
            request.out[entry + 4] = static_cast<u8>(port.instance);
            base::store_bytes(request.out, entry + 5, target.port_name().bytes);
            if (port.instance == request.port.instance && !current) current = count;
            ++count;
        }
    }
    request.out[40] = count;
    auto indexes = request.out.subspan(44, request.ids());  // by LUN number
    std::fill(indexes.begin(), indexes.end(), current.value_or(0xFF));
    const std::vector<u8> chosen = chosen_paths(request, *wanted);
    for (std::size_t lun = 0; lun < chosen.size(); ++lun)
        if (chosen[lun] < count) indexes[lun] = chosen[lun];
    return kDone;
}

u32 set_path(const Request& request) {
    auto target = target_at(request);
    if (!target) return kNotFound;
    std::vector<u8> chosen = chosen_paths(request, *target);
    const u16 lun = base::load_le16(request.in, 12);
    if (lun >= chosen.size()) return kBadParameter;
    chosen[lun] = request.in[18];
    sim::write_file(path_file(request, *target), chosen);
    return kDone;
}

u32 get_version(const Request& request) {
    std::fill(request.out.begin(), request.out.end(), u8{0});
    std::string_view version = request.port.version("driver");
    store_version(request.out.first(3), version);
    base::store_text(request.out, 4, version.substr(0, 31));
    return kDone;
}

struct Operation {
    u32 code;
    bool names_adapter;  // by its host number, in the first byte of the request
    std::size_t in, out;
    u32 (*run)(const Request&);
};

u32 run(sim::Session& session, const Block& block, u32 code, u32 instance) {
    constexpr u32 kReadWrite = 0xC0747900;  // the codes' common part: both ways, 116 bytes, letter y
    constexpr u64 kWide = 0x40, kRefuse = 0x20;
    u64 flags = session->description.only("host").number("fo_flags");
    if (flags & kRefuse) return kRefused;
    const bool wide = flags & kWide;
    const std::size_t ids = wide ? 4096 : 256, luns = kEntries * (wide ? 4096 : 2048) + 8224,
                      targets = kEntries * (36 + ids / 8), balance = 6176;
    const Operation operations[] = {
        {0xC8, false, 0, 64, give_back<kParameters>},
        {0xC9, false, 64, 0, keep<kParameters, 0>},
        {0xCA, true, 40, ids + 7228, get_paths},
        {0xCB, true, kHead, 0, set_path},
        {0xCC, true, kHead, 4, no_data},
        {0xCD, true, kHead, 0, no_data},
        {0xCE, true, kHead, luns, get_lun_data},
        {0xCF, true, kHead + luns, 0, keep<kLunData, kHead>},
        {0xD0, true, kHead, targets, get_target_data},
        {0xD1, true, kHead + targets, 0, keep<kTargetData, kHead>},
        {0xD2, false, 0, 100, get_version},
        {0xD3, false, 0, balance, get_balance},
        {0xD4, false, balance, 0, keep<kBalance, 0>},
    };
    for (const Operation& operation : operations) {
        if (kReadWrite + operation.code != code) continue;
        if (block.RequestLen < operation.in || (operation.in && !block.RequestAdr)) return kBadParameter;
        if (block.ResponseLen < operation.out || (operation.out && !block.ResponseAdr)) return kTooSmall;
        base::Bytes in(reinterpret_cast<const u8*>(block.RequestAdr), operation.in);
        base::MutableBytes out(reinterpret_cast<u8*>(block.ResponseAdr), operation.out);
        for (const sim::Port& port : session->ports)
            if (operation.names_adapter ? port.host_number() == in[0] : port.instance == instance)
                return operation.run({session, port, in, out, wide});
        return kNotFound;
    }
    return kUnsupported;
}
}  // namespace

static int find_instance(const char* call, u32 handle, int* instance) {
    return on_port(call, handle, [&](auto&, sim::Port port) -> u32 {
               if (!instance) return SDM_INVALID_PARAMETER;
               *instance = static_cast<int>(port.instance);
               return SDM_OK;
           }) != SDM_OK;
}
int check_handle(u32 handle, int* instance) { return find_instance("check_handle", handle, instance); }
int cvapi_get_api_inst_by_handle(u32 handle, int* instance) {
    return find_instance("cvapi_get_api_inst_by_handle", handle, instance);
}

// The driver tells its version: major, minor, patch; beta 0.
int cvapi_get_driver_specifics(int instance, u8* block, u32 size, u32* noanswer) {
    sim::Session session;
    if (instance < 0 || static_cast<std::size_t>(instance) >= session->ports.size() || !block || !noanswer)
        return 1;
    const sim::Port& port = session->ports[static_cast<std::size_t>(instance)];
    Call call("cvapi_get_driver_specifics", {}, size);
    call.on = port.name();
    return static_cast<int>(session.serve(call, [&]() -> u32 {
        std::vector<u8> answer(4);
        store_version(answer, port.version("driver"));
        answer[3] = 0;
        fill(session, block, size, answer);
        *noanswer = 0;
        return 0;
    }));
}

u32 cvapi_init_ext_ioctl_n(u16 subcode, const void* request, u32 request_length, void* response,
                           u32 response_length, void* block, u16 instance) {
    if (!block) return SDM_INVALID_PARAMETER;
    Block filled = {};
    std::memcpy(filled.Signature, "CORVANE", 8);
    filled.AddrMode = 2;
    filled.Version = 5;
    filled.SubCode = subcode;
    filled.Instance = filled.HbaSelect = instance;
    filled.RequestLen = request_length;
    filled.ResponseLen = response_length;
    filled.RequestAdr = reinterpret_cast<u64>(request);
    filled.ResponseAdr = reinterpret_cast<u64>(response);
    std::memcpy(block, &filled, sizeof(filled));
    return SDM_OK;
}

// The old block has room for half an address only.
u32 cvapi_init_ext_ioctl_o(u16, const void*, u32, void*, u32, void*, u16) { return SDM_INVALID_PARAMETER; }

int sdm_ioctl(int descriptor, u32 code, void* raw, int instance) {
    sim::Session session;
    Call call("sdm_ioctl", sim::hex(code));
    if (static_cast<std::size_t>(instance) < session->ports.size())
        call.on = session->ports[static_cast<std::size_t>(instance)].name();
    return static_cast<int>(session.serve(call, [&]() -> u32 {
        if (descriptor != instance || call.on.empty()) return EBADF;
        if (!raw) return EFAULT;
        Block block;
        std::memcpy(&block, raw, sizeof(block));
        block.Status = run(session, block, code, static_cast<u32>(instance));
        std::memcpy(raw, &block, sizeof(block));
        return 0;
    }));
}
