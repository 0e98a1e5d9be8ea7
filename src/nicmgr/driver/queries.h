// What the driver tells of an interface, whatever its chip.
#pragma once
#include <optional>
#include <vector>

#include "nicmgr/counter_records.h"
#include "nicmgr/driver/device.h"

namespace nic {

// The driver's name and version, the running firmware and the place on the bus. Nothing with errno set when
// the request fails.
std::optional<ethtool_drvinfo> driver_info(const Device& device);

// The parts of the driver's "domain:bus:device.function", as it wrote them.
struct PciAddress {
    std::string domain, bus, device, function;
};
std::optional<PciAddress> parse_pci_address(std::string_view text);

CV_STATUS cv_get_driver_version(Interface ifname, std::string& text);
CV_STATUS cv_get_active_fw_version(Interface ifname, std::string& text);
CV_STATUS cv_get_pci_location(Interface ifname, std::string& text);  // "PCI bus 1b, device 00, function 0"
CV_STATUS cv_get_functn_id(Interface ifname, u32& function);
CV_STATUS cv_check_ioctl_version(Interface ifname, cna_sriov_ioctl_ver_t& version);

CV_STATUS cv_get_link_speed(Interface ifname, u32& speed);  // in units of 100 b/s; 0: unknown
CV_STATUS cv_get_link_status(Interface ifname, u32& down);  // 0 for a link that is up
CV_STATUS cv_link_test(Interface ifname, u32& result);
// These three give 0 where the driver does not know the request.
CV_STATUS cv_get_port_number(Interface ifname, u32& port);
CV_STATUS cv_get_duplex_settings(Interface ifname, u32& duplex);
CV_STATUS cv_get_connector_type(Interface ifname, u32& type);

CV_STATUS cv_get_current_mac(Interface ifname, std::string& text);      // pairs with colons
CV_STATUS cv_r7_internal_get_mac(Interface ifname, std::string& text);  // the same without
CV_STATUS cv_get_mtu(Interface ifname, std::string& text);

struct Counter {
    std::string name;
    u64 value;
};
CV_STATUS named_counters(const Device& device, std::vector<Counter>& counters);
// Fills the fields that the driver has counters for.
CV_STATUS cv_statistics_info(Interface ifname, CNA_CV_NIC_STATISTICS& stats);

// The driver's DCBX data. Without a buffer, or with a short one, `length` receives the size needed.
CV_STATUS cv_get_dcbx_tlv_v2(Interface ifname, void* buffer, u32& length);

}  // namespace nic
