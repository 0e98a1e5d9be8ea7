// Ports of the network driver: opening them, who they are, their link and their counters. No descriptor
// outlasts a call.
#pragma once
#include "nicmgr/adapters.h"
#include "nicmgr/backend/access.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/statistics.h"

// Their identity comes from the cache: CNA_STATUS_CONFLICT without cache mode.
CNA_STATUS frOpenPortByPhysMACAddr(const CNA_MACADDR& address, Port& port);
CNA_STATUS frOpenPortByAdapter(const Adapter& adapter, u32 index, Port& port);
CNA_STATUS frOpenListedPort(const CacheCNAPort& record, Port& port);

// Whether its interface opens and is still its own.
CNA_STATUS frGetPortDeviceHandle(Port& port);
CNA_STATUS frGetAdapterDeviceHandle(Adapter& adapter);

Getter<CNA_MACADDR> frGetPhysicalMACAddress, frGetCurrentAddress;
Getter<std::string> frGetIfName;
Getter<CNA_LINK_PROPERTIES> frGetLinkProperties;
Getter<CNA_XGMAC_STATISTICS> frGetXGMACStatistics;
Getter<CNA_CV_NIC_STATISTICS> frGetNICStatistics;

CNA_STATUS frGetVPDInfo2(const std::string& ifname, CNA_VPD_INFO& info);
