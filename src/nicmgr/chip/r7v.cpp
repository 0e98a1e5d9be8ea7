#include "nicmgr/chip/r7v.h"

#include "base/host.h"
#include "base/maker.h"
#include "nicmgr/driver/queries.h"

namespace nic {

namespace {
#define BOARD_INFO(field) \
    BoardField { kRegionBoardConfig, sizeof(cv_board_info_t), offsetof(cv_board_info_t, field) }

constexpr u32 kUserSettingsSize = 2196;
constexpr BoardField kBootVersion = {kRegionUserInfo, kUserSettingsSize, 2108};
constexpr BoardField kPxePorts = {kRegionUserInfo, kUserSettingsSize, 2112};
constexpr BoardField kWakingPorts = {kRegionUserInfo, kUserSettingsSize, 2192};
constexpr u32 kParitySetting = 2196;  // in the user settings, behind what the others read

constexpr u32 UnsetBoardType = 0x55AA55AA;
constexpr u32 kParityMark = 0x8000, kLastParityMode = 3;

CV_STATUS change_port_bit(Interface ifname, BoardField field, bool on) {
    std::vector<u8> settings(field.read);
    u32 port = 0;
    if (cv_r7v_read_flash_region(ifname, field.region, settings) != CV_OK) return CV_BAD_LAYOUT;
    if (cv_get_port_number(ifname, port) != CV_OK) return CV_NO_PORT_NUMBER;
    store_port_bit(settings, field.offset, port, on);
    return change_flash_region(ifname, field.region, settings) == CV_OK ? CV_OK : CV_FLASH_WRITE_FAILED;
}
}  // namespace

CV_STATUS cv_r7v_get_serial_id(Interface ifname, std::string& serial) {
    return GetVPDField(ifname, "SN", serial);
}

CV_STATUS cv_r7v_get_adapter_model(Interface ifname, std::string& model) {
    return read_board_name(ifname, BOARD_INFO(brdname0), model);
}

CV_STATUS cv_r7v_get_permanent_mac(Interface ifname, std::string& text) {
    return read_function_mac(ifname, BOARD_INFO(mac_address_0_lo), 8, text);
}

CV_STATUS cv_r7v_get_bios_version(Interface ifname, std::string& text) {
    return read_board_version(ifname, kBootVersion, text);
}

CV_STATUS cv_r7v_get_fw_flash_version(Interface ifname, std::string& text) {
    constexpr u32 kLastOldRevision = 0x57;
    u32 revision = 0;
    if (CV_STATUS status = cv_get_chip_revision_bin(ifname, revision)) return status;
    return read_board_version(
        ifname,
        firmware_version_in(revision <= kLastOldRevision ? kRegionOldNicFirmware : kRegionNicFirmware), text);
}

CV_STATUS cv_r7v_get_brdtype_from_flash(Interface ifname, u32& type) {
    return read_board_word(ifname, BOARD_INFO(board_type), type);
}

CV_STATUS cv_r7v_get_brdtype(Interface ifname, u32& type) {
    u32 running = 0;
    if (CV_STATUS status = read_register(ifname, kBoardType, running)) return status;
    if (running == 0 || running == 0xFFFFFFFF || running == UnsetBoardType)
        return cv_r7v_get_brdtype_from_flash(ifname, type);
    type = running;
    return CV_OK;
}

CV_STATUS cv_r7v_get_mem_clock(Interface ifname, u32& clock) {
    return read_board_word(ifname, BOARD_INFO(sn_speed), clock);
}

CV_STATUS cv_r7v_get_crystal_freq(Interface ifname, u32& frequency) {
    return read_board_word(ifname, BOARD_INFO(sn_crystal_freq), frequency);
}

CV_STATUS cv_r7v_get_core_clock(Interface ifname, u32& mhz) {
    constexpr std::chrono::microseconds kCounted = std::chrono::seconds(2);
    u32 before = 0, after = 0;
    if (CV_STATUS status = read_register(ifname, kCoreClock, before)) return status;
    base::host::wait(kCounted);
    if (CV_STATUS status = read_register(ifname, kCoreClock, after)) return status;
    const u32 ticks = after >= before ? after - before : 0xFFFFFFFF - before + after;
    mhz = static_cast<u32>(ticks / kCounted.count());
    return CV_OK;
}

CV_STATUS cv_r7v_get_bus_width(Interface ifname, u32& lanes) {
    constexpr u32 kLastOldRevision = 0x40;
    u32 revision = 0, link = 0;
    if (read_register(ifname, kPcieRevision, revision) ||
        read_register(ifname, (revision & 0xFF) <= kLastOldRevision ? kOldPcieLinkStatus : kPcieLinkStatus,
                      link))
        return CV_DEVICE_FAILED;
    const u32 width = link >> 20 & 0xF;
    lanes = width == 4 || width == 8 ? width : 0;
    return lanes != 0 ? CV_OK : CV_UNKNOWN_VALUE;
}

CV_STATUS cv_r7v_cr_test(Interface ifname, u32& result) {
    return test_vendor_register(ifname, MakerPciVendorId, result);
}

CV_STATUS cv_r7v_check_pxe_status(Interface ifname, bool& on) {
    return read_port_bit(ifname, kPxePorts, on, CV_DEVICE_FAILED);
}

CV_STATUS cv_r7v_change_pxe_status(Interface ifname, bool on) {
    return change_port_bit(ifname, kPxePorts, on);
}

CV_STATUS cv_r7v_check_wol_mask(Interface ifname, bool& allowed) {
    u32 ports = 0, port = 0;
    if (read_board_word(ifname, BOARD_INFO(wol_mask), ports) != CV_OK) return CV_BAD_LAYOUT;
    if (CV_STATUS status = cv_get_port_number(ifname, port)) return status;
    allowed = ports & port_bit(port);
    return CV_OK;
}

CV_STATUS cv_r7v_check_wol_status(Interface ifname, bool& on) {
    bool allowed = false;
    if (CV_STATUS status = cv_r7v_check_wol_mask(ifname, allowed)) return status;
    if (allowed) return read_port_bit(ifname, kWakingPorts, on, CV_NO_PORT_NUMBER);
    on = false;
    return CV_OK;
}

CV_STATUS cv_r7v_change_wol_status(Interface ifname, bool on) {
    bool allowed = true;
    if (CV_STATUS status = on ? cv_r7v_check_wol_mask(ifname, allowed) : CV_OK) return status;
    if (!allowed) return CV_FORBIDDEN;
    return change_port_bit(ifname, kWakingPorts, on);
}

CV_STATUS cv_r7v_check_parity_control_field(Interface ifname, u32& mode, u32& count) {
    u32 word = 0;
    if (CV_STATUS status = read_register(ifname, kParityControl, word)) return status;
    count = word & 0xFFFF;
    if ((word >> 16) - kParityMark > kLastParityMode) return CV_UNKNOWN_VALUE;
    mode = (word >> 16) - kParityMark;
    return CV_OK;
}

CV_STATUS cv_r7v_change_parity_control_field(Interface ifname, u32 mode) {
    u32 running = 0, count = 0;
    std::vector<u8> settings;
    if (CV_STATUS status = cv_r7v_check_parity_control_field(ifname, running, count)) return status;
    if (CV_STATUS status = read_whole_region(ifname, kRegionUserInfo, settings)) return status;
    if (mode > kLastParityMode) return CV_BAD_ARGUMENT;
    if (!base::holds(settings, kParitySetting, sizeof mode)) return CV_BAD_LAYOUT;
    base::store_le32(settings, kParitySetting, kParityMark << 16 | mode);
    return change_flash_region(ifname, kRegionUserInfo, settings);
}

CV_STATUS r7v_function_capabilities(Interface ifname, u32& length, u32* masks) {
    return read_board_masks(ifname, BOARD_INFO(cap_mask_fn_00), 8, length, masks);
}

CV_STATUS r7v_feature_mask(Interface ifname, u32& mask) {
    return read_board_word(ifname, {kRegionFeatureMask, 16, 8}, mask);
}

CV_STATUS r7v_feature_exclusivity(Interface ifname, u32& mask) {
    mask = 0;
    return read_board_word(ifname, BOARD_INFO(feature_exclusivity), mask);
}

CV_STATUS r7v_board_info(Interface ifname, base::MutableBytes info) {
    return cv_r7v_read_flash_region(ifname, kRegionBoardConfig, info);
}

}  // namespace nic
