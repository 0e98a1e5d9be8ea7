// Requests to the bridge engine. Its parameters and its memory are files of the machine.
#include "sim/cvsdm_cna_provider/engine.h"

#include <cstring>

#include "base/converged.h"
#include "base/file.h"
#include "base/maker.h"
#include "base/text.h"
#include "sim/cvsdm_cna_provider/door.h"

namespace sdm {
namespace {

using Block = std::vector<u8>;
using Manage = decltype(SD_VESTRA_MGT::VestraManageInfo);

constexpr u32 kMemoryStart = 0x80000000, kMemorySize = 0x40000;

class Engine {
  public:
    Engine(sim::Session& session, sim::Record& record, const sim::Port& port)
        : session_(session), record_(record), second_port_(port.physical->number("port") != 0) {}

    u32 version(SD_VESTRA_MGT& request) const {
        u8 parts[3] = {};
        store_version(parts, record_.text("version"));
        request.VestraGetFwVer.FwVersion = u32{parts[0]} << 16 | u32{parts[1]} << 8 | parts[2];
        return SDM_OK;
    }

    u32 update(const SD_VESTRA_MGT& request) {
        const base::Bytes image(static_cast<const u8*>(request.VestraUpdateFw.pFwDataBytes),
                                u32{request.VestraUpdateFw.TotalByteCount});
        if (!image.data() || base::find(image, BRIDGE_CHIP_FAMILY, 82) != 82) return SDM_INVALID_PARAMETER;
        record_.set("version", base::format("%d.%02d.%02d", image[10], image[9], image[8]));
        record_.set("golden", "0");
        session_.changed();
        return SDM_OK;
    }

    u32 reset() {
        std::remove(place("memory").c_str());
        return SDM_OK;
    }

    u32 manage(Manage& request) {
        if (request.Operation == kVestraSetConfig)
            return configure(request.Parameters[0], request.Parameters[1], request.Parameters[2]);
        if (request.Operation != kVestraGetInfo) return transfer(request);
        Block own = parameters();
        own.resize(record_.number("replylen"));
        const auto block = request.Parameters[0] == kVestraParameters
                               ? own
                               : engine_block(record_, request.Parameters[0], request.Parameters[1]);
        return block ? answer(session_, request, *block) : SDM_INVALID_PARAMETER;
    }

    static u32 answer(const sim::Session& session, Manage& request, base::Bytes block) {
        if (!request.pDataBytes) return SDM_INVALID_PARAMETER;
        request.TotalByteCount = fill(session, request.pDataBytes, request.TotalByteCount, block);
        return SDM_OK;
    }

  private:
    std::string place(const char* what) const {
        return session_->place("engine/" + record_.name() + "." + what);
    }

    Block parameters() const {
        if (auto stored = base::file::read(place("parameters"))) return *stored;
        Block block(168);
        block[4] = block[5] = 3;       // class of service
        block[6] = block[7] = 2;       // priority flow control
        block[8] = block[9] = 1 << 3;  // of that class
        base::store_le16(block, 148, 100);
        base::store_le16(block, 152, 600);
        base::store_le32(block, 156, 0x0EFC00 << 8 | 5);  // FC-MAP, retries
        block[160] = block[161] = 1;                      // frame format, the most of them
        return block;
    }

    u32 configure(u32 id, u32 first, u32 second) {
        Block block = parameters();
        const std::size_t port = second_port_;
        if (id == kVestraPortType) {
            block[12 + 4 * port] = static_cast<u8>(first);
        } else if (id == kVestraCos) {
            block[4 + port] = static_cast<u8>(second);
        } else if (id == kVestraPause) {
            block[6 + port] = static_cast<u8>(second);
            block[8 + port] = static_cast<u8>(second >> 8);
        } else if (id == kVestraTimeouts) {
            block[156] = static_cast<u8>(first);
            base::store_le16(block, 148, static_cast<u16>(second));
            base::store_le16(block, 152, static_cast<u16>(second >> 16));
        } else if (id == kVestraFrameFormat && record_.number("replylen") >= block.size()) {
            base::store_le32(block, 157, first >> 8 | first << 24);
        } else {
            return SDM_INVALID_PARAMETER;
        }
        sim::write_file(place("parameters"), block);
        return SDM_OK;
    }

    u32 transfer(Manage& request) {
        Block memory = base::file::read(place("memory")).value_or(Block());
        for (std::size_t at = memory.size(); at < kMemorySize; at++)
            memory.push_back(static_cast<u8>(at + (at >> 8)));
        const auto range = base::part(base::MutableBytes(memory), request.Parameters[0] - kMemoryStart,
                                      request.TotalByteCount);
        if (!range || !request.pDataBytes || request.Operation > kVestraWrite) return SDM_INVALID_PARAMETER;
        if (request.Operation == kVestraRead) return answer(session_, request, *range);
        request.TotalByteCount = static_cast<u32>(session_.let_through(range->size()));
        std::memcpy(range->data(), request.pDataBytes, request.TotalByteCount);
        sim::write_file(place("memory"), memory);
        return SDM_OK;
    }

    sim::Session& session_;
    sim::Record& record_;
    bool second_port_;
};

// Of all requests a converged card knows that for its Ethernet counters.
u32 without_engine(sim::Session& session, const sim::Port& port, u16 type, Manage& request) {
    static std::map<std::string, u64> readings;
    const bool is_converged =
        converged_function(static_cast<u16>(port.physical->number("device"))).protocol == Protocol::Fcoe;
    if (!is_converged || type != kVestraManage || request.Operation != kVestraGetInfo ||
        request.Parameters[0] != kVestraPortCounters || request.Parameters[1] != 0)
        return SDM_NOT_SUPPORTED;
    return Engine::answer(session, request, ethernet_counters(readings[port.name()]++));
}

u32 serve(sim::Session& session, const sim::Port& port, u16 type, SD_VESTRA_MGT& request) {
    sim::Record* record = engine_of(session, port);
    if (!record) return without_engine(session, port, type, request.VestraManageInfo);
    Engine engine(session, *record, port);
    switch (type) {
        case kVestraReset:
            return engine.reset();
        case kVestraVersion:
            return engine.version(request);
        case kVestraUpdate:
            return engine.update(request);
        case kVestraManage:
            return engine.manage(request.VestraManageInfo);
        default:
            return SDM_INVALID_PARAMETER;
    }
}

}  // namespace

sim::Record* engine_of(sim::Session& session, const sim::Port& port) {
    for (sim::Record* engine : session->description.all("engine"))
        if (engine->text("card") == port.card->name()) return engine;
    return nullptr;
}

}  // namespace sdm

// The call log tells the type; of a request to manage, its operation and first parameter.
u32 SDVestraMgt(u32 handle, u16 type, void* given) {
    auto* request = static_cast<SD_VESTRA_MGT*>(given);
    sdm::Call call("SDVestraMgt", sim::hex(type));
    if (request && type == kVestraManage) {
        call.item = sim::hex(type << 4 | request->VestraManageInfo.Operation);
        call.option = u32{request->VestraManageInfo.Parameters[0]};
    }
    return sdm::on_port(call, handle, [&](sim::Session& session, const sim::Port& port) {
        return request ? sdm::serve(session, port, type, *request) : SDM_INVALID_PARAMETER;
    });
}
