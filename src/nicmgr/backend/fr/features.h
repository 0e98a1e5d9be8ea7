// What a port of the network driver can do, and the settings that the driver layer has operations for.
#pragma once
#include "nicmgr/backend/access.h"
#include "nicmgr/diagnostics.h"
#include "nicmgr/virtualization.h"

Getter<CNA_PROPERTY_CAPS> frGetMTUCaps, frGetLargeSendOffloadCaps, frGetReceiveBufferCountCaps;
Getter<CNA_TOE_CAPABILITIES> frGetChecksumOffloadCapabilities;
Getter<CNA_FLOWCONTROL_CAPABILITIES> frGetFlowControlCapabilities;
Getter<CNA_PARAM_SUPPORT> frGetCNAParamSupportInfo;
Getter<CNA_SRIOV_PHASE2_CAPS> frGetSriovPhase2Caps;
Getter<CNA_MINIDUMP_PHASE2_CAPS> frGetMiniDumpPhase2Caps;

// In the adapter's flash.
Getter<CNA_WAKEONLAN_CFG> frGetWOLConfig;
Setter<CNA_WAKEONLAN_CFG> frSetWOLConfig;
Getter<CNA_BOOLEAN> frGetPXEEnabled;
Setter<CNA_BOOLEAN> frSetPXEEnabled;
Getter<CNA_PORT_PARITY> frGetParityInfo;
Setter<u32> frSetParityControl;

Getter<u32> frGetPortBeaconStatus;
Setter<u32> frSetPortBeaconStatus;

// No driver of this host has these.
Getter<u32> frGetBoardTemperature, frGetFwMiniDumpState;
Setter<u32> frSetFwMiniDumpState;
Getter<i32> frGetFwMiniDumpCaptureMask;
Setter<i32> frSetFwMiniDumpCaptureMask;
