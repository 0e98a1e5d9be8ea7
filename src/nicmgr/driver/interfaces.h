// Which interfaces the host has, and which of them are the maker's.
#pragma once
#include <vector>

#include "base/outside/cvcnic.h"
#include "nicmgr/driver/status.h"

namespace nic {

using InterfaceList = std::vector<std::string>;
constexpr std::size_t kMostInterfaces = 256, kInterfaceRowSize = 64;  // as host programs hold such lists

enum class HostKind { VMkernel = 1, Other = 2 };
HostKind CheckESXType();

// Every entry of the folder of nodes, "." and ".." too.
CV_STATUS cv_get_dev_list_esxi(InterfaceList& names);
// The candidates: those on a VMkernel host, the kernel's list of interfaces on others.
CV_STATUS list_interfaces(InterfaceList& names);
// Other makers' devices in the folder of nodes, which must not even be opened.
bool is_foreign_node(Interface ifname);

// CV_OK for an interface whose driver can partition, with the port number that it tells.
CV_STATUS check_corvane_interface(Interface ifname, int* port = nullptr);
// CV_OK for an interface of any chip that this library serves.
CV_STATUS check_corvane_interface_common(Interface ifname);

CV_STATUS cv_get_mangement_cap_function_ioctl(Interface ifname, cvcnic_npar_mcap_t& capability);
bool is_management_function(Interface ifname, int* port = nullptr);
CV_STATUS cv_npar_get_pci_busid(Interface ifname, std::string& busid);

CV_STATUS cv_get_adapter_ports(InterfaceList& names);
// `port` ends as that of the last interface that told one, management function or not.
CV_STATUS cv_npar_get_mgmt_func(InterfaceList& names, int* port);
struct PciFunction {
    std::string ifname, busid;
};
CV_STATUS cv_npar_get_cvc_pci_funcs(std::vector<PciFunction>& functions);

// The library's feature bits, one word for the process.
constexpr u32 kHideOrvellPorts = 0x1;  // from cv_get_adapter_ports
void cv_nic_set_api_features(u32 mask);
u32 cv_nic_get_api_features();

}  // namespace nic
