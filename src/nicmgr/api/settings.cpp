// The exported getters and setters of a port's Ethernet settings. backend/settings.h has their rows.
#include "nicmgr/api/port_call.h"

// Link and frames.
GETTER(cnaGetXGMACStatistics, XGMACStatistics)
GETTER(cnaGetNICStatistics, NICStatistics)
GETTER(cnaGetPortEnabled, PortEnabled)
SETTER(cnaSetPortEnabled, PortEnabled)
GETTER_AND_V2(cnaGetJumboFramesConfig, JumboFramesConfig)
SETTER_AND_V2(cnaSetJumboFramesConfig, JumboFramesConfig)
SETTER_RESET(cnaSetMTU, MTU)
GETTER(cnaGetMTUCaps, MTUCaps)
GETTER_FORCE(cnaGetConfigLocalAdminAddress, ConfigLocalAdminAddress)
GETTER(cnaGetPromiscuousModeEnabled, PromiscuousModeEnabled)
SETTER(cnaSetPromiscuousModeEnabled, PromiscuousModeEnabled)
GETTER_FORCE(cnaGetVLANTaggingEnabled, VLANTaggingEnabled)
SETTER_AND_V2(cnaSetVLANTaggingEnabled, VLANTaggingEnabled)
GETTER_AND_V2(cnaGetPortVLANID, PortVLANID)
SETTER_AND_V2(cnaSetPortVLANID, PortVLANID)

// Pause.
SETTER_AND_V2(cnaSetFlowControl, FlowControl)
SETTER_AND_V2(cnaSetPriorityFlowControl, PriorityFlowControl)
GETTER(cnaGetFlowControlCapabilities, FlowControlCapabilities)
GETTER(cnaGetRateControlEnabled, RateControlEnabled)
SETTER(cnaSetRateControlEnabled, RateControlEnabled)

// Offloads.
GETTER(cnaGetChecksumOffloadCapabilities, ChecksumOffloadCapabilities)
GETTER_AND_V2(cnaGetLargeSendOffloadEnabled, LargeSendOffloadEnabled)
SETTER_AND_V2(cnaSetLargeSendOffloadEnabled, LargeSendOffloadEnabled)
GETTER(cnaGetLargeSendOffloadCaps, LargeSendOffloadCaps)
GETTER_FORCE(cnaGetLargeReceiveOffloadEnabled, LargeReceiveOffloadEnabled)
SETTER_NO_RESET_AND_V2(cnaSetLargeReceiveOffloadEnabled, LargeReceiveOffloadEnabled)
GETTER_AND_V2(cnaGetGiantSendOffloadEnabled, GiantSendOffloadEnabled)
SETTER(cnaSetGiantSendOffloadEnabled, GiantSendOffloadEnabled)
GETTER_FORCE(cnaGetTCPConnectionOffloadIPv4Enabled, TCPConnectionOffloadIPv4Enabled)
SETTER_AND_V2(cnaSetTCPConnectionOffloadIPv4Enabled, TCPConnectionOffloadIPv4Enabled)
GETTER_FORCE(cnaGetChimneyMode, ChimneyMode)
SETTER_AND_V2(cnaSetChimneyMode, ChimneyMode)
GETTER_FORCE(cnaGetMaxOffloadConnections, MaxOffloadConnections)
SETTER(cnaSetMaxOffloadConnections, MaxOffloadConnections)
GETTER_AND_V2(cnaGetHeaderDataSplitEnabled, HeaderDataSplitEnabled)
SETTER(cnaSetHeaderDataSplitEnabled, HeaderDataSplitEnabled)

// Queues, buffers and interrupts.
GETTER_AND_V2(cnaGetRSSModeEnabled, RSSModeEnabled)
SETTER_NO_RESET_AND_V2(cnaSetRSSModeEnabled, RSSModeEnabled)
GETTER_FORCE(cnaGetRSSRingCount, RSSRingCount)
SETTER_NO_RESET_AND_V2(cnaSetRSSRingCount, RSSRingCount)
GETTER(cnaGetRSSRingCountCaps, RSSRingCountCaps)
GETTER(cnaGetInterruptModerationEnabled, InterruptModerationEnabled)
SETTER_AND_V2(cnaSetInterruptModerationEnabled, InterruptModerationEnabled)
GETTER(cnaGetTxWorkQueueSize, TxWorkQueueSize)
SETTER(cnaSetTxWorkQueueSize, TxWorkQueueSize)
GETTER(cnaGetRxCompletionQueueSize, RxCompletionQueueSize)
SETTER_AND_V2(cnaSetRxCompletionQueueSize, RxCompletionQueueSize)
GETTER_FORCE(cnaGetMaxJumboBuffers, MaxJumboBuffers)
SETTER_AND_V2(cnaSetMaxJumboBuffers, MaxJumboBuffers)
GETTER(cnaGetMaxJumboBufferCaps, MaxJumboBufferCaps)
GETTER_FORCE(cnaGetReceiveBufferCount, ReceiveBufferCount)
SETTER_AND_V2(cnaSetReceiveBufferCount, ReceiveBufferCount)
GETTER(cnaGetReceiveBufferCountCaps, ReceiveBufferCountCaps)
GETTER_FORCE(cnaGetTransmitBufferCount, TransmitBufferCount)
SETTER_AND_V2(cnaSetTransmitBufferCount, TransmitBufferCount)
GETTER(cnaGetTransmitBufferCountCaps, TransmitBufferCountCaps)
GETTER_FORCE(cnaGetPortOptimizationMode, PortOptimizationMode)
SETTER_AND_V2(cnaSetPortOptimizationMode, PortOptimizationMode)

// Waking, booting and watching.
GETTER_FORCE(cnaGetPXEEnabled, PXEEnabled)
SETTER(cnaSetPXEEnabled, PXEEnabled)
GETTER_FORCE(cnaGetHealthMonitoringEnabled, HealthMonitoringEnabled)
SETTER_AND_V2(cnaSetHealthMonitoringEnabled, HealthMonitoringEnabled)

// Those that do more than their rows.

namespace {
// What is left to negotiation has come out as "both directions".
u32 in_operation(u32 stored) { return stored == CNA_TOE_AUTO ? u32{CNA_TOE_RX_TX_ENABLE} : stored; }

CNA_STATUS get_pause(const char* call, const Setting<u32>& row, CNA_HANDLE port, u32* setting,
                     u32* operational) {
    const CNA_STATUS status = get_setting(call, row, port, setting);
    if (!status && operational) *operational = in_operation(*setting);
    return status;
}

// Kallor ports wake: a driver that lacks the request has failed.
CNA_STATUS wake_result(CNA_HANDLE port, CNA_STATUS status) {
    return status == CNA_STATUS_NOT_SUPPORTED && cnaIsKallorPort(port) ? CNA_STATUS_SYSTEM_CALL : status;
}
}  // namespace

CNA_STATUS cnaGetWOLConfig(CNA_HANDLE port, CNA_WAKEONLAN_CFG* config) {
    return cnaGetWOLConfigV2(port, config, false);
}

CNA_STATUS cnaGetWOLConfigV2(CNA_HANDLE port, CNA_WAKEONLAN_CFG* config, int forceNonCache) {
    return wake_result(port, get_setting(__func__, setting::WOLConfig, port, config, forceNonCache));
}

CNA_STATUS cnaSetWOLConfig(CNA_HANDLE port, CNA_WAKEONLAN_CFG config) {
    return wake_result(port, set_setting(__func__, setting::WOLConfig, port, config));
}

CNA_STATUS cnaGetFlowControl(CNA_HANDLE port, CNA_UINT32* value, CNA_UINT32* operational) {
    return get_pause(__func__, setting::FlowControl, port, value, operational);
}

CNA_STATUS cnaGetPriorityFlowControl(CNA_HANDLE port, CNA_UINT32* value, CNA_UINT32* operational) {
    return get_pause(__func__, setting::PriorityFlowControl, port, value, operational);
}

CNA_STATUS cnaGetChecksumOffloadConfig(CNA_HANDLE port, CNA_TOE_CFG* config, CNA_TOE_CFG* operational) {
    return cnaGetChecksumOffloadConfigV2(port, config, operational, false);
}

CNA_STATUS cnaGetChecksumOffloadConfigV2(CNA_HANDLE handle, CNA_TOE_CFG* config, CNA_TOE_CFG* operational,
                                         int forceNonCache) {
    const auto& row = setting::ChecksumOffloadConfig;
    return on_port(__func__, handle, row.flags, config, [&](Port& port) {
        const CNA_STATUS status =
            read_setting("cnaGetChecksumOffloadConfigV2", row, port, *config, forceNonCache);
        if (status || !operational || port.accessMode != AccessMode::Demo) return status;
        for (auto member : {&CNA_TOE_CFG::IPv4TCPOffload, &CNA_TOE_CFG::IPv6TCPOffload,
                            &CNA_TOE_CFG::IPv4UDPOffload, &CNA_TOE_CFG::IPv6UDPOffload})
            operational->*member = in_operation(config->*member);
        return status;
    });
}

CNA_STATUS cnaSetChecksumOffloadConfig(CNA_HANDLE port, CNA_TOE_CFG config) {
    return cnaSetChecksumOffloadConfig_V2(port, config, false);
}

CNA_STATUS cnaSetChecksumOffloadConfig_V2(CNA_HANDLE handle, CNA_TOE_CFG config, int needReset) {
    return on_port(__func__, handle, kProfiled, true,
                   [&](Port& port) { return set_checksum_offload(port, config, needReset); });
}

CNA_STATUS cnaSetConfigLocalAdminAddress(CNA_HANDLE port, CNA_MACADDR address) {
    return cnaSetConfigLocalAdminAddress_V2(port, address, true);
}

CNA_STATUS cnaSetConfigLocalAdminAddress_V2(CNA_HANDLE port, CNA_MACADDR address, int needReset) {
    constexpr u8 kMulticast = 0x01;
    if (address.Data[0] & kMulticast) return refuse(CNA_STATUS_INVALID_MAC);
    return set_setting(__func__, setting::ConfigLocalAdminAddress, port, address, needReset);
}

CNA_STATUS cnaGetLinkProperties(CNA_HANDLE port, CNA_LINK_PROPERTIES* link) {
    if (cleared(link)) link->ConnectionType = CNA_CONNECTION_UNKNOWN;
    return get_setting(__func__, setting::LinkProperties, port, link);
}

// It does not ask for the load, without which no handle is valid.
CNA_STATUS cnaGetCNAParamSupportInfo(CNA_HANDLE port, CNA_PARAM_SUPPORT* support) {
    if (!support) return CNA_STATUS_BAD_PARAMETER;
    support->GetSupportedMask = support->SetSupportedMask = 0;
    return gLibLoaded ? get_setting(__func__, setting::CNAParamSupportInfo, port, support)
                      : CNA_STATUS_INVALID_HANDLE;
}

CNA_STATUS cnaActivateConfigParameters(CNA_HANDLE handle) {
    return on_port(__func__, handle, 0, true, [](Port& port) {
        return port.accessMode == AccessMode::Fr ? frActivateConfigParameters(port)
                                                 : CNA_STATUS_NOT_SUPPORTED;
    });
}
