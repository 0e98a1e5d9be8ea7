#include "nicmgr/driver/family.h"

#include "base/converged.h"
#include "nicmgr/driver/device.h"

namespace nic {

namespace {
ChipFamily family_of(u32 device_id) {
    if (device_id == kR7Device) return ChipFamily::R7;
    const ConvergedFunction function = converged_function(device_id);
    if (function.protocol != Protocol::Nic) return ChipFamily::Unknown;
    switch (function.family) {
        case Family::R7V:
            return ChipFamily::R7V;
        case Family::Orvell:
            return ChipFamily::Orvell;
        case Family::Breska:
            return ChipFamily::Breska;
        default:
            return ChipFamily::Unknown;
    }
}
}  // namespace

CV_STATUS cv_read_pci_config_space(Interface ifname, u32 offset, u32& value) {
    cvcnic_ioctl_data_t data = {.cmd = kReadPciConfig, .off = offset, .size = sizeof value};
    const Device device = Device::node(ifname);
    CV_STATUS status = device.command(data);
    if (status) status = device.command(data);  // it may be busy for a moment
    if (!status) value = data.u[0];
    return status;
}

CV_STATUS cv_get_chip_model(Interface ifname, u32& device_id) {
    u32 ids = 0;
    if (CV_STATUS status = cv_read_pci_config_space(ifname, kPciIds, ids)) return status;
    device_id = ids >> 16;
    return CV_OK;
}

CV_STATUS cv_get_chip_revision_bin(Interface ifname, u32& revision) {
    u32 word = 0;
    if (CV_STATUS status = cv_read_pci_config_space(ifname, kPciRevision, word)) return status;
    revision = word & 0xFF;
    return CV_OK;
}

CV_STATUS cv_get_ssys_id(Interface ifname, u32& ids) {
    return cv_read_pci_config_space(ifname, kPciSubsystemIds, ids);
}

CV_STATUS cv_internal_get_device(Interface ifname, ChipFamily& family) {
    u32 device_id = 0;
    if (CV_STATUS status = cv_get_chip_model(ifname, device_id)) return status;
    if (ChipFamily found = family_of(device_id); found != ChipFamily::Unknown) family = found;
    return CV_OK;
}

CV_STATUS cv_is_r7_adapter(Interface ifname, bool& yes) {
    ChipFamily family = ChipFamily::Unknown;
    const CV_STATUS status = cv_internal_get_device(ifname, family);
    if (family != ChipFamily::Unknown) yes = family == ChipFamily::R7;
    return status;
}

CV_STATUS cv_is_orvell_adapter(Interface ifname, bool& yes) {
    ChipFamily family = ChipFamily::Unknown;
    const CV_STATUS status = cv_internal_get_device(ifname, family);
    if (family != ChipFamily::Unknown && family != ChipFamily::Breska) yes = family == ChipFamily::Orvell;
    return status;
}

CV_STATUS refuse_r7(Interface ifname) {
    bool r7 = false;
    if (CV_STATUS status = cv_is_r7_adapter(ifname, r7)) return status;
    return r7 ? CV_NOT_ON_R7 : CV_OK;
}

}  // namespace nic
