// Data center bridging of the network driver's ports: what their flash says, and what they have agreed with
// the switch. None of it can be changed from here.
#pragma once
#include "base/bytes.h"
#include "nicmgr/backend/access.h"
#include "nicmgr/bridging.h"

Getter<CNA_DCBX_CAPABILITIES> frGetDCBXCapabilities;
Getter<CNA_DCBX_PORT_CONFIG> frGetDCBXConfig;
Getter<CNA_BOOLEAN> frGetDCBXEnabled;
Getter<CNA_BANDWIDTH_CONFIG> frGetBandwidthConfig;
Getter<CNA_DCBX_TLV> frGetDCBXTLVParams;
CNA_STATUS frGetRawDCBXTLVParams(Port& port, u8* buffer, u32& size);

CNA_DCBX_TLV parse_dcbx_reply(base::Bytes reply);  // of kDcbxSize bytes
