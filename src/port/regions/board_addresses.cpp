#include "port/regions/board_addresses.h"

#include "base/cli_status.h"
#include "base/soundness.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/log.h"
#include "port/regions/access.h"
#include "report/report.h"

namespace {

constexpr u32 kEntries = 16, kEntrySize = 8;
constexpr u32 kFirstEnodeEntry = 2;  // even entries belong to the first port, odd ones to the second

std::string with_colons(const base::Mac& mac) { return base::hex_pairs(mac.bytes, ":"); }

const BoardConfigLayout* layout_for(const SDMDevice& port) {
    switch (chip_of(port).nvram.family) {
        case kFactoryR7V:
            return &kR7VBoardConfig;
        case kFactoryOrvell:
        case kFactoryBreska:
            return &kOrvellBoardConfig;
        default:
            return nullptr;
    }
}

int tell_enode_address(const SDMDevice& port, const BoardConfigLayout& layout, base::Mac& mac) {
    if (layout_for(port) != &layout) return report_unsupported_feature(port);
    if (!isAdapterSupported(&port)) return report_unsupported_option(port);
    u32 size = 0;
    if (int status = GetOptionROMRegionSize(port, kRegionBoardConfig, size); status || size == 0)
        return status;

    const int status = read_enode_address(port, mac);
    if (status == kSuccess) return kSuccess;
    return report(
        status, base::format("Unable to retrieve specified flash region area of this HBA (Instance %u - %s)!",
                             port.DeviceNumber, model_text(port).c_str()));
}

}  // namespace

base::Mac BoardConfigLayout::address(base::Bytes image, u32 entry) const {
    base::Mac mac{};
    for (u64 i = 0; i < mac.bytes.size(); ++i)
        mac.bytes.rbegin()[i] = base::load_u8(image, mac_table + u64{entry} * kEntrySize + i);
    return mac;
}

base::Mac BoardConfigLayout::enode_address(base::Bytes image, const SDMDevice& port) const {
    const u32 side = static_cast<u32>(GetPortIndex(&port) - 1) % 2;
    for (u32 entry = side; entry < kEntries; entry += 2)
        VTCXLogMessage(kDebug, "Boad Config Mac Address %-2u: %s", entry,
                       with_colons(address(image, entry)).c_str());
    const base::Mac mac = address(image, kFirstEnodeEntry + side);
    const std::string line = "PrintENodeMacAddress: Nvram ENode Mac Address: " + with_colons(mac);
    VTCXLogMessage(kDebug, "%s", line.c_str());
    CoreLogMessage(kDebug, "%s", line.c_str());
    return mac;
}

int read_enode_address(const SDMDevice& port, base::Mac& mac) {
    const BoardConfigLayout* layout = layout_for(port);
    std::vector<u8> image, again;  // a damaged answer can pass for a good one
    int status = layout ? getHBAOptionROMInfos(port, image, kRegionBoardConfig) : kSuccess;
    if (status != kSuccess || image.empty()) return status;
    status = getHBAOptionROMInfos(port, again, kRegionBoardConfig);
    if (status != kSuccess || image != again || image.size() < layout->size) return kFlashRegionReadFailed;
    if (!base::is_sound(kRegionBoardConfig, base::Bytes(image).first(layout->size)))
        return kFlashRegionInvalid;
    mac = layout->enode_address(image, port);
    return kSuccess;
}

int GetR7VENodeMacAddrFromBrdCfg(const SDMDevice& port, base::Mac& mac) {
    return tell_enode_address(port, kR7VBoardConfig, mac);
}

int GetOrvellENodeMacAddrFromBrdCfg(const SDMDevice& port, base::Mac& mac) {
    return tell_enode_address(port, kOrvellBoardConfig, mac);
}
