#include "nicmgr/driver/interfaces.h"

#include <dirent.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <memory>

#include "base/file.h"
#include "base/host.h"
#include "base/text.h"
#include "nicmgr/driver/family.h"
#include "nicmgr/driver/queries.h"

namespace nic {

namespace {
std::atomic<u32> api_feature_mask = 0;

constexpr std::string_view kDriver = "cvcnic", kR7Driver = "fr_nic";
constexpr std::size_t kMostPciFunctions = 64;

CV_STATUS list_kernel_interfaces(InterfaceList& names) {
    constexpr std::size_t kHeadLines = 2;
    const auto table = base::file::read_text(base::host::path("/proc/net/dev"));
    if (!table) return CV_DEVICE_FAILED;
    const std::vector<std::string_view> lines = base::lines(*table);
    for (std::size_t i = kHeadLines; i < lines.size(); ++i)
        if (std::size_t colon = lines[i].find(':'); colon != std::string_view::npos)
            names.emplace_back(base::trim(lines[i].substr(0, colon)));
    return CV_OK;
}
}  // namespace

HostKind CheckESXType() {
    const std::string system = base::field_text(base::host::identity().system.sysname);
    return system == "VMkernel" || system.empty() ? HostKind::VMkernel : HostKind::Other;
}

CV_STATUS cv_get_dev_list_esxi(InterfaceList& names) {
    names.clear();
    const std::unique_ptr<DIR, int (*)(DIR*)> folder(opendir(base::host::path(kNicNodes).c_str()), closedir);
    if (!folder) return CV_DEVICE_FAILED;
    while (names.size() < kMostInterfaces) {
        errno = 0;
        const dirent* entry = readdir(folder.get());
        if (!entry) return errno == 0 ? CV_OK : CV_DEVICE_FAILED;
        names.emplace_back(entry->d_name);
    }
    return CV_OK;
}

CV_STATUS list_interfaces(InterfaceList& names) {
    names.clear();
    return CheckESXType() == HostKind::VMkernel ? cv_get_dev_list_esxi(names) : list_kernel_interfaces(names);
}

bool is_foreign_node(Interface ifname) {
    if (ifname == "cna" || ifname == "netfence") return CheckESXType() == HostKind::VMkernel;
    for (std::string_view name : {"keshvsa0", "keshvsactl", "iodm", "vprobe", "lacp", "vmwMgmtInfo"})
        if (ifname == name) return true;
    return ifname.find("keshilo-") != ifname.npos || ifname.find("vmwMgmtNode") != ifname.npos;
}

CV_STATUS check_corvane_interface(Interface ifname, int* port) {
    if (is_foreign_node(ifname)) return CV_FOREIGN_INTERFACE;
    const Device device = Device::node(ifname);
    const auto info = driver_info(device);
    if (!info) return CV_DEVICE_FAILED;
    if (!base::field_text(info->driver).starts_with(kDriver)) return CV_FOREIGN_INTERFACE;

    char reply[kNicNameSize] = {};
    if (!device.send(kNicName, reply)) return CV_DEVICE_FAILED;
    const std::string name = base::field_text(reply);
    if (!name.starts_with(kNicNameMark)) return CV_FOREIGN_INTERFACE;
    if (port) *port = static_cast<int>(std::strtol(name.c_str() + std::strlen(kNicNameMark), nullptr, 10));
    return CV_OK;
}

CV_STATUS check_corvane_interface_common(Interface ifname) {
    if (is_foreign_node(ifname)) return CV_FOREIGN_INTERFACE;
    const Device device = Device::node(ifname);
    if (!device) return CV_DEVICE_FAILED;
    const auto info = driver_info(device);
    const std::string driver = info ? base::field_text(info->driver) : "";
    return driver == kDriver || driver == kR7Driver ? CV_OK : CV_FOREIGN_INTERFACE;
}

CV_STATUS cv_get_mangement_cap_function_ioctl(Interface ifname, cvcnic_npar_mcap_t& capability) {
    capability = {};
    capability.op_type = kNparRead;
    cvcnic_ioctl_data_t data = {.cmd = kNparManagement, .size = sizeof capability, .ptr = &capability};
    return Device::node(ifname).command(data, Device::kNoName, kNicPartition);
}

bool is_management_function(Interface ifname, int* port) {
    cvcnic_npar_mcap_t capability;
    return check_corvane_interface(ifname, port) == CV_OK &&
           cv_get_mangement_cap_function_ioctl(ifname, capability) == CV_OK &&
           capability.mgmt_cap == NparManagementCapability;
}

CV_STATUS cv_npar_get_pci_busid(Interface ifname, std::string& busid) {
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    const auto info = driver_info(Device::node(ifname));
    if (!info) return CV_DEVICE_FAILED;
    busid = base::field_text(info->bus_info);
    return CV_OK;
}

CV_STATUS cv_get_adapter_ports(InterfaceList& names) {
    InterfaceList candidates;
    names.clear();
    if (CV_STATUS status = list_interfaces(candidates)) return status;
    for (Interface name : candidates) {
        if (check_corvane_interface_common(name) != CV_OK) continue;
        ChipFamily family = ChipFamily::Unknown;
        if (api_feature_mask & kHideOrvellPorts)
            if (CV_STATUS status = cv_internal_get_device(name, family)) return status;
        if (family != ChipFamily::Orvell) names.push_back(name);
    }
    return CV_OK;
}

CV_STATUS cv_npar_get_mgmt_func(InterfaceList& names, int* port) {
    InterfaceList candidates;
    names.clear();
    if (CV_STATUS status = list_interfaces(candidates)) return status;
    for (Interface name : candidates)
        if (names.size() < kMostInterfaces && is_management_function(name, port)) names.push_back(name);
    return CV_OK;
}

CV_STATUS cv_npar_get_cvc_pci_funcs(std::vector<PciFunction>& functions) {
    InterfaceList candidates;
    functions.clear();
    if (CV_STATUS status = list_interfaces(candidates)) return status;
    for (Interface name : candidates) {
        std::string busid;
        if (functions.size() < kMostPciFunctions && check_corvane_interface(name) == CV_OK &&
            cv_npar_get_pci_busid(name, busid) == CV_OK)
            functions.push_back({name, busid});
    }
    return CV_OK;
}

void cv_nic_set_api_features(u32 mask) { api_feature_mask = mask; }
u32 cv_nic_get_api_features() { return api_feature_mask; }

}  // namespace nic
