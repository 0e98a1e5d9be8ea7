// The host's network interfaces that one of the maker's drivers serves; in demo mode, those of the file.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "nicmgr/ground/properties.h"
#include "nicmgr/interfaces.h"

using Interfaces = std::vector<CNA_INTERFACE_ATTR>;

// The list as it was last read. It is read anew when `fresh`, without cache mode, and when there is none;
// a failure gives an empty one.
std::shared_ptr<const Interfaces> known_interfaces(bool fresh = false);
void forget_interfaces();

// CNA_STATUS_NOT_FOUND for none. The first two ask the host, the third the known list. The interfaces of a
// bond share one address: of several the one of the PCI function is meant.
CNA_STATUS findInterfaceFromIfName(const std::string& name, CNA_INTERFACE_ATTR& found);
CNA_STATUS findInterfaceFromIfIndex(u32 index, CNA_INTERFACE_ATTR& found);
CNA_STATUS findInterfaceFromMACAddr(const CNA_MACADDR& address, u32 function, CNA_INTERFACE_ATTR& found);

CNA_STATUS find_demo_interface(const PropertyFile& file, const std::string& name, Place& place);

// CNA_ESX_OS_TYPE_...; CNA_STATUS_SYSTEM_CALL on a host that does not tell.
int NicMgr_CheckESXType();
bool is_vmkernel_console();  // a Linux that runs beside a VMkernel
