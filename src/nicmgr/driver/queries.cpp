#include "nicmgr/driver/queries.h"

#include <cerrno>

#include "base/names.h"
#include "base/text.h"
#include "nicmgr/driver/family.h"

namespace nic {

namespace {
CV_STATUS pci_address(Interface ifname, PciAddress& address) {
    const auto info = driver_info(Device::node(ifname));
    const auto parsed = info ? parse_pci_address(base::field_text(info->bus_info)) : std::nullopt;
    if (!parsed) return CV_DEVICE_FAILED;
    address = *parsed;
    return CV_OK;
}

CV_STATUS link_setting(Interface ifname, __u8 ethtool_cmd::*field, u32& value) {
    const Device device = Device::node(ifname);
    ethtool_cmd settings = {};
    settings.cmd = ETHTOOL_GSET;
    if (!device || (!device.ethtool(settings) && errno != EOPNOTSUPP)) return CV_DEVICE_FAILED;
    value = settings.*field;
    return CV_OK;
}

CV_STATUS hardware_address(Interface ifname, std::string_view separator, std::string& text) {
    const Device device = Device::node(ifname);
    if (!device) return CV_DEVICE_FAILED;
    ifreq record = {};
    if (!device.request(SIOCGIFHWADDR, record)) return CV_NO_HARDWARE_ADDRESS;
    text =
        base::hex_pairs(base::bytes_of_record(record.ifr_hwaddr.sa_data).first(sizeof(base::Mac)), separator);
    return CV_OK;
}
}  // namespace

std::optional<ethtool_drvinfo> driver_info(const Device& device) {
    ethtool_drvinfo info = {};
    info.cmd = ETHTOOL_GDRVINFO;
    if (!device.ethtool(info) && !device.ethtool(info)) return std::nullopt;  // it may be busy for a moment
    return info;
}

std::optional<PciAddress> parse_pci_address(std::string_view text) {
    const std::vector<std::string> parts = base::split(text, ':');
    const std::size_t point = parts.size() == 3 ? parts[2].find('.') : std::string::npos;
    if (point == std::string::npos) return std::nullopt;
    return PciAddress{parts[0], parts[1], parts[2].substr(0, point), parts[2].substr(point + 1)};
}

CV_STATUS cv_get_driver_version(Interface ifname, std::string& text) {
    const auto info = driver_info(Device::node(ifname));
    if (!info) return CV_DEVICE_FAILED;
    if (static_cast<i32>(info->n_stats) <= 0) return CV_NO_COUNTERS;
    text = base::field_text(info->version);
    return CV_OK;
}

CV_STATUS cv_get_active_fw_version(Interface ifname, std::string& text) {
    const auto info = driver_info(Device::node(ifname));
    if (!info) return CV_DEVICE_FAILED;
    text = base::field_text(info->fw_version);
    return CV_OK;
}

CV_STATUS cv_get_pci_location(Interface ifname, std::string& text) {
    PciAddress address;
    if (CV_STATUS status = pci_address(ifname, address)) return status;
    text = base::format("PCI bus %s, device %s, function %s", address.bus.c_str(), address.device.c_str(),
                        address.function.c_str());
    return CV_OK;
}

CV_STATUS cv_get_functn_id(Interface ifname, u32& function) {
    PciAddress address;
    if (CV_STATUS status = pci_address(ifname, address)) return status;
    const auto number = base::parse_number(address.function);
    if (!number || *number > 0xFF) return CV_DEVICE_FAILED;
    function = static_cast<u32>(*number);
    return CV_OK;
}

CV_STATUS cv_check_ioctl_version(Interface ifname, cna_sriov_ioctl_ver_t& version) {
    version = {};
    cvcnic_ioctl_data_t data = {.cmd = kInterfaceVersion, .ptr = &version};
    return Device::node(ifname).send(kNicCommand, &data) ? CV_OK : CV_DEVICE_FAILED;
}

CV_STATUS cv_get_link_speed(Interface ifname, u32& speed) {
    constexpr u16 kUnknownSpeed = 0xFFFF;
    ethtool_cmd settings = {};
    settings.cmd = ETHTOOL_GSET;
    if (!Device::node(ifname).ethtool(settings)) return CV_DEVICE_FAILED;
    speed = settings.speed == kUnknownSpeed ? 0 : settings.speed * 10000u;
    return CV_OK;
}

CV_STATUS cv_get_link_status(Interface ifname, u32& down) {
    ethtool_value link = {ETHTOOL_GLINK, 0};
    if (!Device::node(ifname).ethtool(link)) return CV_DEVICE_FAILED;
    down = link.data == 0;
    return CV_OK;
}

CV_STATUS cv_link_test(Interface ifname, u32& result) {
    u32 down = 0;
    if (CV_STATUS status = cv_get_link_status(ifname, down)) return status;
    result = down ? kLinkDown : kTestPassed;
    return CV_OK;
}

CV_STATUS cv_get_port_number(Interface ifname, u32& port) {
    return link_setting(ifname, &ethtool_cmd::phy_address, port);
}
CV_STATUS cv_get_duplex_settings(Interface ifname, u32& duplex) {
    return link_setting(ifname, &ethtool_cmd::duplex, duplex);
}
CV_STATUS cv_get_connector_type(Interface ifname, u32& type) {
    return link_setting(ifname, &ethtool_cmd::port, type);
}

CV_STATUS cv_get_current_mac(Interface ifname, std::string& text) {
    return hardware_address(ifname, ":", text);
}
CV_STATUS cv_r7_internal_get_mac(Interface ifname, std::string& text) {
    return hardware_address(ifname, "", text);
}

CV_STATUS cv_get_mtu(Interface ifname, std::string& text) {
    ifreq record = {};
    if (!Device::socket(ifname).request(SIOCGIFMTU, record)) return CV_DEVICE_FAILED;
    text = base::format("Max Ethernet Frame Size    [%u] { 576 - 9600 }", static_cast<u32>(record.ifr_mtu));
    return CV_OK;
}

CV_STATUS cv_get_dcbx_tlv_v2(Interface ifname, void* buffer, u32& length) {
    ChipFamily family = ChipFamily::Unknown;
    if (CV_STATUS status = cv_internal_get_device(ifname, family)) return status;
    if (family == ChipFamily::Unknown || family == ChipFamily::R7) return CV_UNKNOWN_VALUE;
    const u32 size = family == ChipFamily::R7V ? kR7vDcbxSize : kDcbxSize;
    if (!buffer || length < size) {
        length = size;
        return CV_BUFFER_TOO_SMALL;
    }
    u8 answer[kDcbxSize] = {};
    cvcnic_ioctl_data_t data = {.cmd = kReadDcbx, .size = size, .ptr = answer};
    if (CV_STATUS status = Device::node(ifname).command(data)) return status;
    std::memcpy(buffer, answer, size);
    return CV_OK;
}

}  // namespace nic
