#include "nicmgr/chip/orvell.h"

#include "base/checksum.h"
#include "nicmgr/driver/queries.h"
#include "nicmgr/driver/registers.h"

namespace nic {

namespace {
// The fields of cv_orvell_board_info_t. Its checksum covers more than the record.
constexpr u32 kRecordSize = 8192, kSummedSize = 20480, kChecksum = 28;
constexpr BoardField in_board_info(u32 offset) { return {kRegionBoardConfig, kRecordSize, offset}; }
constexpr BoardField feature_exclusivity = in_board_info(64), cap_mask_fn_00 = in_board_info(68);
constexpr BoardField pxe_enable = in_board_info(132), mac_address = in_board_info(1024);
constexpr BoardField model_name = in_board_info(6168), sn_speed = in_board_info(6284);
constexpr BoardField wol_mask = in_board_info(6332);

constexpr u32 kFunctions = 16, kOrvellCamRam = 0x507030;

void cvtools_update32bitChecksum(base::MutableBytes image) {
    base::store_le32(image, kChecksum, 0);
    base::store_le32(image, kChecksum, -base::sum32(image));
}

CV_STATUS change_port_bit(Interface ifname, BoardField field, bool on) {
    std::vector<u8> image(kSummedSize);
    u32 port = 0;
    if (CV_STATUS status = cv_r7v_read_flash_region(ifname, field.region, image)) return status;
    if (CV_STATUS status = check_sound(field.region, image)) return status;
    if (CV_STATUS status = cv_get_port_number(ifname, port)) return status;
    store_port_bit(image, field.offset, port, on);
    cvtools_update32bitChecksum(image);
    return change_flash_region(ifname, field.region, base::Bytes(image).first(kRecordSize));
}
}  // namespace

CV_STATUS cv_orvell_get_serial_id(Interface ifname, std::string& serial) {
    return GetVPDField(ifname, "SN", serial) == CV_OK ? CV_OK : CV_NO_SERIAL_NUMBER;
}

CV_STATUS cv_orvell_get_adapter_model(Interface ifname, std::string& model) {
    return read_board_name(ifname, model_name, model);
}

CV_STATUS cv_orvell_get_permanent_mac(Interface ifname, std::string& text) {
    return read_function_mac(ifname, mac_address, kFunctions, text);
}

CV_STATUS cv_orvell_get_camram_macaddr(Interface ifname, MacList& macs) {
    const Device device = Device::node(ifname);
    return read_cam_ram([&](u32 address, u32& value) { return orvell_crb_read(device, address, value); },
                        kOrvellCamRam, kFunctions, macs);
}

CV_STATUS cv_orvell_get_fw_flash_version(Interface ifname, std::string& text) {
    return read_board_version(ifname, firmware_version_in(kRegionNicFirmware), text);
}

CV_STATUS cv_orvell_get_mem_clock(Interface ifname, u32& speed) {
    return read_board_word(ifname, sn_speed, speed);
}

CV_STATUS cv_orvell_check_pxe_status(Interface ifname, bool& on) {
    return read_port_bit(ifname, pxe_enable, on, CV_NO_PORT_NUMBER);
}
CV_STATUS cv_orvell_change_pxe_status(Interface ifname, bool on) {
    return change_port_bit(ifname, pxe_enable, on);
}

CV_STATUS cv_orvell_check_wol_status(Interface ifname, bool& on) {
    return read_port_bit(ifname, wol_mask, on, CV_NO_PORT_NUMBER);
}
CV_STATUS cv_orvell_change_wol_status(Interface ifname, bool on) {
    return change_port_bit(ifname, wol_mask, on);
}

CV_STATUS orvell_function_capabilities(Interface ifname, u32& length, u32* masks) {
    return read_board_masks(ifname, cap_mask_fn_00, kFunctions, length, masks);
}

CV_STATUS orvell_feature_mask(Interface ifname, u32& mask) {
    return read_board_word(ifname, {kRegionFeatureMask, 16, 12}, mask);
}

CV_STATUS orvell_feature_exclusivity(Interface ifname, u32& mask) {
    mask = 0;
    return read_board_word(ifname, feature_exclusivity, mask);
}

}  // namespace nic
