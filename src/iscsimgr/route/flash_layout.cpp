#include "iscsimgr/route/flash_layout.h"

#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/nvram.h"

namespace iscsi {

namespace {
// The region of each index. Those without a name are only ever read whole and written back.
constexpr struct {
    u32 on_9320, on_later;
} kRegionNumbers[] = {
    {kRegionIscsiParameters, kRegionIscsiParameters},  // 0
    {kRegionIscsiDriverUse, kRegionIscsiDriverUse},
    {kRegionIscsiInitBlock, kRegionIscsiInitBlock},
    {kRegionIscsiTargets, kRegionIscsiTargets},
    {kRegionIscsiChap, kRegionIscsiChap},
    {kRegionIscsiFactoryDefaults, kRegionIscsiFactoryDefaults},
    {kRegionOldNicFirmware, kRegionNicFirmware},
    {0x75, 0x75},
    {kRegionFcBoot, kRegionNicBoot},
    {kRegionIscsiBoot, kRegionIscsiBoot},
    {kRegionNicBoot, kRegionFcoeBoot},  // 10
    {0x83, 0x83},
    {kRegionFeatureMask, kRegionFeatureMask},
    {kRegionDcbx0, kRegionDcbx0},
    {kRegionVpd0, kRegionNone},
    {kRegionVpd1, kRegionNone},
    {kRegionNvram0, kRegionNvram0},
    {kRegionNvram1, kRegionNvram1},
    {0x29, 0x29},
    {0x2A, 0x2A},
    {kRegionAdapterVpd, kRegionAdapterVpd},  // 20
    {0x26, 0x26},
    {0x77, 0x77},
    {kRegionSerdesTable, kRegionSerdesTable},
    {kRegionCrbInit, kRegionCrbInit},
    {kRegionBoardConfig, kRegionBoardConfig},
    {kRegionDefaultPartitions, kRegionDefaultPartitions},
    {kRegionBootLoader, kRegionBootLoader},
    {0x8E, 0x8E},
    {kRegionPegTune, kRegionPegTune},
    {kRegionActivePartitions, kRegionActivePartitions},  // 30
    {kRegionDcbx1, kRegionDcbx1},
    {kRegionDcbx2, kRegionDcbx2},
    {kRegionDcbx3, kRegionDcbx3},
    {0x1A, 0x1A},
    {0x1B, 0x1B},
    {kRegionLayoutTable, kRegionLayoutTable},
    {kRegionUserInfo, kRegionUserInfo},
    {kRegionGlobalNvram, kRegionGlobalNvram},
    {0x51, 0x51},
    {0x52, 0x52},  // 40
    {0x53, 0x53},
    {0x58, 0x58},
    {kRegionScratch, kRegionScratch},
    {kRegionNicFirmware, kRegionNone},
    {0x98, 0x98},
    {kRegionNone, kRegionFcBoot},
    {kRegionNone, kRegionFcoeFirmware},
    {kRegionNone, kRegionFcFirmware},
    {kRegionNone, kRegionVpd0},
    {kRegionNone, kRegionVpd1},  // 50
};
constexpr u32 kDcbxOfPort[] = {kRegionDcbx0, kRegionDcbx1, kRegionDcbx2, kRegionDcbx3};

bool lies_in_flash(const FlashLayoutTableEntry& region) {
    return u64{region.begin_address} + region.size <= u64{kItemOffsets} + 1;
}
}  // namespace

std::array<FlashLayoutTableEntry, kLayoutRows> layout_by_index(u32 model, base::Bytes table) {
    std::array<FlashLayoutTableEntry, kLayoutRows> layout{};
    for (u32 index = 0; index < std::size(kRegionNumbers); ++index) {
        const auto& row = kRegionNumbers[index];
        const u32 code = is_third_generation(model) ? row.on_later : row.on_9320;
        const auto region = code == kRegionNone ? std::nullopt : base::find_flash_region(table, code);
        if (!region || !lies_in_flash(*region)) continue;
        layout[index] = *region;
        layout[index].reserved_1 = layout[index].reserved_2 = 0;
    }
    return layout;
}

Status updateGen2FlashLayoutTable(Slot& port) {
    FlashLayoutTableHeader header{};
    if (Status status = read_item(port, PASSTHRU_RAW_FLASH, room_of(header), FlashLayoutAddress))
        return FAIL(status, kErrors,
                    "updateGen2FlashLayoutTable: Error Reading Flash Layout Table Header, status=0x%x\n",
                    status);
    if (header.fltVersion < 1 || header.fltVersion > 255)
        return FAIL(ISCSI_MINUS_ONE, kErrors,
                    "updateGen2FlashLayoutTable: Error in Flash Layout Table Header Version=0x%x\n",
                    header.fltVersion);

    // Some tables count their length in words; the first entry of a region wins, so reading on does no harm.
    const u32 length = std::min(header.fltLength * 4u, kLargestItem);
    header.fltLength = static_cast<u16>(length);
    std::vector<u8> table(sizeof header + length);
    base::store_bytes(table, 0, room_of(header));
    if (Status status = read_item(port, PASSTHRU_RAW_FLASH, std::span(table).subspan(sizeof header),
                                  FlashLayoutAddress + sizeof header))
        return FAIL(status, kErrors,
                    "updateGen2FlashLayoutTable: Error Reading Flash Layout Table, status=0x%x\n", status);
    port.layout = layout_by_index(port.hbaModel, table);
    return ISCSI_OK;
}

void forget_layout(Slot& port) { port.layout = {}; }

std::span<const FlashLayoutTableEntry> GetGen2FlashLayoutTable(Slot& port) {
    const bool is_read = port.layout.front().begin_address != 0;  // no adapter lacks that region
    if (!is_read) updateGen2FlashLayoutTable(port);
    return port.layout;
}

Status GetGen2FlashLayoutEntry(Slot& port, u32 region_code, FlashLayoutTableEntry& region) {
    for (const FlashLayoutTableEntry& row : GetGen2FlashLayoutTable(port)) {
        if (row.size == 0 || row.region_code != region_code) continue;
        region = row;
        return ISCSI_OK;
    }
    region = {};
    return FAIL(ISCSI_INVALID_PARAMETER, kErrors, "GetGen2FlashLayoutEntry: Invalid Parameter Region=0x%x\n",
                region_code);
}

Status cvutil_GetDCBXPortRegion(Slot& port, FlashLayoutTableEntry& region) {
    if (!port.converged())
        return FAIL(ISCSI_WRONG_MODEL, kDetails, "Exit: cvutil_GetDCBXPortRegion, rc=0x%x\n",
                    ISCSI_WRONG_MODEL);
    learn_port_number(port);
    if (static_cast<u32>(port.physicalPortNum) >= std::size(kDcbxOfPort)) return ISCSI_PASSTHRU_FAILED;
    return GetGen2FlashLayoutEntry(port, kDcbxOfPort[port.physicalPortNum], region);
}

}  // namespace iscsi
