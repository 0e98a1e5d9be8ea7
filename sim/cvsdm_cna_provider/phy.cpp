// The transceiver's serial bus, and the PHY that some boards have on it. Its firmware is loaded in a fixed
// order: three knocks for the boot loader, erase, records, validate, start. A step out of order is refused.
//
// The port's key `phy` holds the two versions of the firmware (four bytes), "erased" between the erase and
// the start, or "none" on other boards; `phy_errors` is added to the errors that the PHY has counted.
#include "base/checksum.h"
#include "sim/cvsdm_cna_provider/door.h"

using namespace sdm;
using Stage = sim::Phy::Stage;

namespace {

// Option words, and the registers behind them.
constexpr u16 kKnock = 0xC001, kCommand = 0x8001, kData = 0x8000, kRegisters = 0xC000;
constexpr u16 kKnockRegister = 0x7F, kVersionA = 0x01, kVersionB = 0x37;
constexpr u8 kErase = 0x03, kValidate = 0x04, kStart = 0x05, kWriteRecord = 0x06;

// The board's own devices on the bus: a note about its flash, and a status register.
constexpr u16 kNote = 0x1000, kBoardStatus = 0x1001, kBoardStatusDevice = 224;

struct Bus {
    sim::Session& session;
    sim::Record& port;
    sim::Phy& phy;

    u32 step(Stage from, Stage to) {
        if (phy.stage != from) return SDM_INVALID_REQUEST;
        phy.stage = to;
        return SDM_OK;
    }
    u64 errors() const { return phy.errors + port.number("phy_errors"); }
    bool is_erased() const { return port.text("phy") == "erased"; }

    u32 knock(u8 byte) {
        if (byte == 0x55) return step(Stage::FirstKnock, Stage::SecondKnock);
        if (byte == 0x12) return step(Stage::SecondKnock, Stage::BootLoader);
        if (byte != 0xAA) return SDM_INVALID_REQUEST;
        phy = {Stage::FirstKnock};  // from any stage, so that a load can be repeated
        return SDM_OK;
    }

    u32 obey(u8 command) {
        if (command == kValidate)
            return phy.blocks.empty() || errors() ? SDM_INVALID_REQUEST
                                                  : step(Stage::Loading, Stage::Validated);
        if (command == kErase && step(Stage::BootLoader, Stage::Loading) == SDM_OK) {
            port.set("phy", "erased");
        } else if (command == kStart && step(Stage::Validated, Stage::Running) == SDM_OK) {
            const std::vector<u8>& registers =
                phy.blocks.begin()->second;  // as the firmware's first block has them
            port.set("phy", {registers[kVersionA], registers[kVersionA + 1], registers[kVersionB],
                             registers[kVersionB + 1]});
        } else {
            return SDM_INVALID_REQUEST;
        }
        session.changed();
        return SDM_OK;
    }

    u32 take(base::Bytes record) {
        if (phy.stage != Stage::Loading) return SDM_INVALID_REQUEST;
        const bool right = record[0] == kWriteRecord && base::sum8(record.subspan(1, 66)) == record[67];
        session.remark(right ? "sum=ok" : "sum=bad");
        if (right)
            phy.blocks[base::load_be16(record, 1)].assign(record.begin() + 3, record.end() - 1);
        else
            ++phy.errors;
        return SDM_OK;
    }

    u32 write(base::Bytes data, u16 address, u16 option) {
        if (option == kKnock && address == kKnockRegister && data.size() == 1) return knock(data[0]);
        if (option == kCommand && address == 0 && data.size() == 1) return obey(data[0]);
        if (option == kData && address == 0 && data.size() == 68) return take(data);
        if (option == kBoardStatus && data.size() == 1) phy.board_status = data[0];
        return option == kBoardStatus || option == kNote ? SDM_OK : SDM_INVALID_PARAMETER;
    }

    std::optional<std::vector<u8>> read(u16 address, u16 option) const {
        if (option == kBoardStatus) return {{phy.board_status}};
        if (option == kData && address == 0) {  // errors, and the blocks that were taken
            const bool left_empty = is_erased() && phy.stage == Stage::Running;
            const u64 count = std::min<u64>(errors() + left_empty, 0xFF), blocks = phy.blocks.size();
            return {{static_cast<u8>(count), static_cast<u8>(blocks >> 8), static_cast<u8>(blocks)}};
        }
        if (option != kRegisters || (address != kVersionA && address != kVersionB)) return std::nullopt;
        if (is_erased()) return {{0xFF, 0xFF}};
        std::vector<u64> versions = port.numbers("phy");
        versions.resize(4);
        const std::size_t at = address == kVersionA ? 0 : 2;
        return {{static_cast<u8>(versions[at]), static_cast<u8>(versions[at + 1])}};
    }
};

template <typename Action>
u32 on_bus(const Call& call, u32 handle, u16 device, const void* buffer, Action act) {
    return on_port(call, handle, [&](sim::Session& session, sim::Port port) -> u32 {
        if (port.physical->lacks("phy")) return SDM_NOT_SUPPORTED;
        const bool answers =
            call.option == kBoardStatus ? device == kBoardStatusDevice : device == 0xA0 || device == 0xA2;
        if (!buffer || !answers) return SDM_INVALID_PARAMETER;
        session.remark("device=" + sim::hex(device));
        return act(Bus{session, *port.physical, session->phys[port.physical->name()]});
    });
}

}  // namespace

u32 SDReadSFPData(u32 handle, u16, u16 device, void* buffer, u32 length, u16 offset, u16 option, u16*) {
    return on_bus(Call("SDReadSFPData", sim::hex(offset), length, option), handle, device, buffer,
                  [&](Bus bus) -> u32 {
                      const auto data = bus.read(offset, option);
                      if (data) fill(bus.session, buffer, length, *data);
                      return data ? SDM_OK : SDM_INVALID_PARAMETER;
                  });
}

u32 SDWriteSFPData(u32 handle, u16, u16 device, void* buffer, u32 length, u16 offset, u16 option, u16*) {
    return on_bus(Call("SDWriteSFPData", sim::hex(offset), length, option), handle, device, buffer,
                  [&](Bus bus) {
                      return bus.write({static_cast<const u8*>(buffer), length}, offset, option);
                  });
}
