#include "nicmgr/chip/r7.h"

#include "base/maker.h"
#include "base/text.h"
#include "nicmgr/chip/serial_flash.h"

namespace nic {

namespace {
constexpr BoardField in_block(u32 offset) { return {kRegionUserInfo, board_block::kSize, offset}; }

constexpr struct {
    u16 subsystem_vendor, subsystem;
    std::string_view model;
} kModels[] = {
    {NicChipVendorId, 0x0701, "VKE7110"}, {NicChipVendorId, 0x0702, "VKE7120"},
    {KeshVendorId, 0x0B40, "KN7101"},     {KeshVendorId, 0x0B41, "KN7102"},
    {KeshVendorId, 0x0B42, "KN7103"},     {KeshVendorId, 0x0B43, "KN7104"},
};
}  // namespace

CV_STATUS cv_r7_get_serial_id(Interface ifname, std::string& serial) {
    std::vector<u8> block(board_block::kSize);
    if (CV_STATUS status = SerialFlash(ifname).cv_r7_get_tkm_flash_block(kR7BoardData, block)) return status;
    if (base::load_le32(block, board_block::kSerial) != kErasedWord) {
        serial = base::text_at(block, board_block::kSerial, board_block::kSerialSize);
        return CV_OK;
    }
    u32 high = 0, low = 0;
    if (read_register(ifname, kSerialHigh, high) || read_register(ifname, kSerialLow, low))
        return CV_DEVICE_FAILED;
    serial = base::format("0x%016llx", static_cast<unsigned long long>(high) << 32 | low);
    return CV_OK;
}

CV_STATUS cv_r7_adapter_model(Interface ifname, std::string& model) {
    u32 ids = 0;
    if (CV_STATUS status = cv_get_ssys_id(ifname, ids)) return status;
    for (const auto& row : kModels)
        if (ids == (u32{row.subsystem} << 16 | row.subsystem_vendor)) {
            model = row.model;
            return CV_OK;
        }
    return CV_NOT_LISTED;
}

CV_STATUS cv_r7_get_fw_flash_version(Interface ifname, std::string& text) {
    u32 word = 0;
    if (CV_STATUS status = read_board_word(ifname, in_block(board_block::kFirmwareVersion), word))
        return status;
    text = version_text(word == kErasedWord ? 0 : word);
    return CV_OK;
}

CV_STATUS cv_r7_get_bios_version(Interface ifname, std::string& text) {
    return read_board_version(ifname, in_block(board_block::kBootVersion), text);
}

CV_STATUS cv_r7_cr_test(Interface ifname, u32& result) {
    return test_vendor_register(ifname, NicChipVendorId, result);
}

CV_STATUS cv_r7_get_active_fw_version(Interface ifname, std::string& text) {
    u32 major = 0, minor = 0, sub = 0;
    if (read_register(ifname, kFirmwareMajor, major) || read_register(ifname, kFirmwareMinor, minor) ||
        read_register(ifname, kFirmwareSub, sub))
        return CV_DEVICE_FAILED;
    text = base::format("%u.%u.%u", major, minor, sub);
    return CV_OK;
}

CV_STATUS cv_r7_get_chip_model(Interface ifname, u32& device_id) {
    if (CV_STATUS status = read_register(ifname, kPcieIds, device_id)) return status;
    device_id >>= 16;
    return CV_OK;
}

CV_STATUS cv_r7_get_chip_revision_bin(Interface ifname, u32& revision) {
    if (CV_STATUS status = read_register(ifname, kPcieRevision, revision)) return status;
    revision &= 0xFF;
    return CV_OK;
}

CV_STATUS cv_r7_get_ssys_id(Interface ifname, u32& ids) { return read_register(ifname, kSubsystemIds, ids); }

}  // namespace nic
