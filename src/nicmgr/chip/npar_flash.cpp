#include "nicmgr/chip/npar_flash.h"

#include "base/checksum.h"
#include "base/soundness.h"
#include "nicmgr/chip/regions.h"

namespace nic {

namespace {
constexpr u16 kBandwidthNotSet = 0xFFFF;
constexpr u32 kVfCount = 64;     // in the block of either port
constexpr u32 kSriovMark = 248;  // in the first block: not 0 once there have been virtual functions
constexpr u32 kChecksum = offsetof(cv_npar_rom_settings_s, chksum);

base::MutableBytes block_of(base::MutableBytes blocks, u32 function) {
    return blocks.subspan(function * kNparBlockSize, kNparBlockSize);
}

// An erased block may have got a checksum.
u32 vf_count(base::Bytes block) { return base::is_erased(block.first(kChecksum)) ? 0 : block[kVfCount]; }
}  // namespace

bool check_bw(u32 min_bw, u32 max_bw) { return min_bw <= max_bw && max_bw <= 100; }

void UpdateFunctionChecksum(base::MutableBytes block) {
    base::store_le16(block, kChecksum, static_cast<u16>(-base::sum16(block.first(kChecksum))));
}

CV_STATUS cv_r7v_read_active_npar_region(Interface ifname, u32 length, void* buffer) {
    if (!buffer) return CV_NULL_ARGUMENT;
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    return cv_r7v_read_flash_region(ifname, kRegionActivePartitions, {static_cast<u8*>(buffer), length});
}

CV_STATUS cv_r7v_write_active_npar_region(Interface ifname, u32 length, void* blocks) {
    if (!blocks) return CV_NULL_ARGUMENT;
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    return write_npar_blocks(ifname, {static_cast<u8*>(blocks), length});
}

CV_STATUS write_npar_blocks(Interface ifname, base::MutableBytes blocks) {
    // Half a block would leave its checksum wrong.
    if (blocks.size() < kNparBlocksSize && blocks.size() % kNparBlockSize != 0) return CV_BAD_ARGUMENT;
    const u32 count =
        static_cast<u32>(std::min<std::size_t>(blocks.size(), kNparBlocksSize) / kNparBlockSize);
    for (u32 function = 0; function < count; ++function) {
        const auto block = base::load_record<cv_npar_rom_settings_s>(block_of(blocks, function));
        if (block.max_bw != kBandwidthNotSet && !check_bw(block.min_bw, block.max_bw)) return CV_BAD_ARGUMENT;
    }
    for (u32 function = 0; function < count; ++function)
        if (!base::is_erased(block_of(blocks, function))) UpdateFunctionChecksum(block_of(blocks, function));
    return change_flash_region(ifname, kRegionActivePartitions, blocks);
}

CV_STATUS orvell_get_sriov_status(Interface ifname, SriovSettings& settings) {
    std::vector<u8> blocks(kNparBlocksSize);
    if (CV_STATUS status = cv_r7v_read_flash_region(ifname, kRegionActivePartitions, blocks)) return status;
    const u32 first = vf_count(block_of(blocks, 0)), second = vf_count(block_of(blocks, 1));
    settings = {first != 0 || second != 0, {first, second}};
    return CV_OK;
}

CV_STATUS orvell_check_sriov_status(Interface ifname, bool& enabled) {
    SriovSettings settings;
    if (CV_STATUS status = orvell_get_sriov_status(ifname, settings)) return status;
    enabled = settings.enabled;
    return CV_OK;
}

CV_STATUS orvell_change_sriov_status(Interface ifname, const SriovSettings& settings) {
    std::vector<u8> region;
    if (CV_STATUS status = read_whole_region(ifname, kRegionActivePartitions, region)) return status;
    if (CV_STATUS status = check_sound(kRegionActivePartitions, region)) return status;
    const auto [fewest, most] = std::ranges::minmax(settings.counts);
    if (settings.enabled > 1 || (settings.enabled && (most == 0 || most > kMostVirtualFunctions)))
        return CV_BAD_ARGUMENT;
    for (u32 port = 0; port < 2; ++port) {
        const base::MutableBytes block = block_of(region, port);
        const u32 count = settings.enabled ? settings.counts[port] : 0;
        if (!base::is_partition(block)) {  // the board has no such function, or its record is damaged
            if (count != vf_count(block)) return CV_BAD_LAYOUT;
            continue;
        }
        block[kVfCount] = static_cast<u8>(count);
        if (port == 0 && settings.enabled && base::load_le32(block, kSriovMark) == 0)
            base::store_le32(block, kSriovMark, 1);
        UpdateFunctionChecksum(block);
    }
    return change_flash_region(ifname, kRegionActivePartitions, region);
}

}  // namespace nic
