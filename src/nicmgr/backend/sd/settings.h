// What a Kallor port can tell and change: some of it in its flash, the rest through its network interface.
#pragma once
#include <array>

#include "nicmgr/backend/access.h"
#include "nicmgr/bridging.h"
#include "nicmgr/statistics.h"

// In the MPI port configuration, which is written only when something changes.
using DcbxFlashRecord = std::array<u8, 48>;
Getter<u32> sdGetFlowControl, sdGetPriorityFlowControl;
Setter<u32> sdSetFlowControl, sdSetPriorityFlowControl;
Getter<CNA_BOOLEAN> sdGetDCBXEnabled;
Setter<CNA_BOOLEAN> sdSetDCBXEnabled;
Getter<DcbxFlashRecord> sdGetDCBXFlashParams;
Getter<u8> sdGetFCTrafficCOS;
Setter<u8> sdSetFCTrafficCOS;
Getter<CNA_BANDWIDTH_CONFIG> sdGetBandwidthConfig;
Setter<CNA_BANDWIDTH_CONFIG> sdSetBandwidthConfig;
Getter<CNA_FCOE_LINKAGE> sdGetFCoELinkage;
Getter<std::string> sdGetMPIFWVersion;
CNA_STATUS getDeviceFCoELinkInfo(const FcDevice& device, u32 port, CNA_FCOE_LINKAGE& linkage);

// Through the interface.
Getter<std::string> sdGetIfName;
Getter<CNA_JUMBOFRAMES_CFG> sdGetJumboFramesConfig;
Setter<u32> sdSetMTU;
Getter<CNA_PROPERTY_CAPS> sdGetMTUCaps;
Getter<CNA_WAKEONLAN_CFG> sdGetWOLConfig;
Setter<CNA_WAKEONLAN_CFG> sdSetWOLConfig;
Getter<CNA_LINK_PROPERTIES> sdGetLinkProperties;
Getter<CNA_XGMAC_STATISTICS> sdGetXGMACStatistics;
Getter<CNA_CV_NIC_STATISTICS> sdGetNICStatistics;
Getter<CNA_PARAM_SUPPORT> sdGetCNAParamSupportInfo;

// As they were when the port was opened.
Getter<CNA_MACADDR> sdGetPhysicalMACAddress, sdGetCurrentAddress;
