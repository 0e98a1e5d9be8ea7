// The settings of a port, a row for each: how a call checks the handle, what the cache keeps of it, and how
// each back end reads and writes it. The exported getters and setters, the port's properties and its defaults
// all come from these rows.
#pragma once
#include "nicmgr/backend/demo/settings.h"
#include "nicmgr/backend/flash_regions.h"
#include "nicmgr/backend/fr/bridging.h"
#include "nicmgr/backend/fr/features.h"
#include "nicmgr/backend/fr/parameters.h"
#include "nicmgr/backend/fr/ports.h"
#include "nicmgr/backend/sd/ports.h"
#include "nicmgr/backend/sd/settings.h"

enum CallFlag : u32 {
    kParseOnly = 1,  // the handle is looked up, but its device is not asked whether it is still there
    kCleared = 2,    // a getter zeroes its output first
    kProfiled = 4,
};

template <typename T>
struct Setting {
    const char* name;  // as in the names of its calls
    u32 flags = 0;
    T CNA_PORT_PROPERTIES::*cached = nullptr;
    Access<T> demo{}, sd{}, fr{};

    // From the port's back end, past the cache.
    CNA_STATUS get(Port& port, T& value) const {
        Getter<T>* getter = served(port).get;
        return getter ? getter(port, value) : CNA_STATUS_NOT_SUPPORTED;
    }
    CNA_STATUS set(Port& port, Given<T> value, int need_reset) const {
        Setter<T>* setter = served(port).set;
        return setter ? setter(port, value, need_reset) : CNA_STATUS_NOT_SUPPORTED;
    }
    Access<T> served(const Port& port) const {
        const Access<T> by_mode[] = {{}, demo, sd, fr};
        return by_mode[static_cast<int>(port.accessMode)];
    }
};

// Logs that a back end's getter or setter ("Get", "Set") has failed; returns the status.
CNA_STATUS noted(const Port& port, const char* verb, const char* setting, CNA_STATUS status);

// Whether a port lacks what was asked for. The driver layer's "not supported" keeps its number.
inline bool is_lacking(CNA_STATUS status) {
    return status == CNA_STATUS_NOT_SUPPORTED || status == CNA_STATUS_INVALID_HANDLE;
}

// Checks the values against the port's capabilities, and fills in those that are to be kept.
CNA_STATUS set_checksum_offload(Port& port, CNA_TOE_CFG config, int need_reset);

namespace setting {

using P = CNA_PORT_PROPERTIES;
using Switch = CNA_BOOLEAN;
using Caps = CNA_PROPERTY_CAPS;

// A back end that answers 0 and touches nothing.
template <typename T>
constexpr Access<T> silent = {[](Port&, T&) { return CNA_STATUS_OK; },
                              [](Port&, Given<T>, int) { return CNA_STATUS_OK; }};

template <typename T, T value>
constexpr Access<T> fixed = {[](Port&, T& answer) { return answer = value, CNA_STATUS_OK; }};

// clang-format off

// ---- Who the port is ----
inline constexpr Setting<CNA_MACADDR> PhysicalMACAddress{
    .name = "PhysicalMACAddress", .flags = kParseOnly,
    .demo = demo_key<CNA_MACADDR, "mac.address">, .sd = {sdGetPhysicalMACAddress},
    .fr = {frGetPhysicalMACAddress}};
inline constexpr Setting<CNA_MACADDR> CurrentAddress{
    .name = "CurrentAddress", .cached = &P::LocalAdminAddr,
    .demo = demo_key<CNA_MACADDR, "assigned.mac.address">, .sd = {sdGetCurrentAddress},
    .fr = {frGetCurrentAddress}};
inline constexpr Setting<CNA_MACADDR> ConfigLocalAdminAddress{
    .name = "ConfigLocalAdminAddress", .cached = &P::ConfigLocalAdminAddr,
    .demo = demo_key<CNA_MACADDR, "assigned.mac.address">,
    .fr = {frGetConfigLocalAdminAddress, frSetConfigLocalAdminAddress}};
inline constexpr Setting<std::string> IfName{
    .name = "IfName",
    .sd = {sdGetIfName}, .fr = {frGetIfName}};
inline constexpr Setting<u32> PortNo{
    .name = "PortNo",
    .demo = {demoGetPortNo}, .sd = {sdGetPortNo}};
inline constexpr Setting<u32> PortBandwidth{
    .name = "PortBandwidth",
    .demo = fixed<u32, 10000>, .sd = fixed<u32, 10000>, .fr = fixed<u32, 10000>};
inline constexpr Setting<CNA_PARAM_SUPPORT> CNAParamSupportInfo{
    .name = "CNAParamSupportInfo", .flags = kProfiled,
    .sd = {sdGetCNAParamSupportInfo}, .fr = {frGetCNAParamSupportInfo}};

// ---- Link and frames ----
inline constexpr Setting<CNA_LINK_PROPERTIES> LinkProperties{
    .name = "LinkProperties",
    .demo = {demoGetLinkProperties}, .sd = {sdGetLinkProperties}, .fr = {frGetLinkProperties}};
inline constexpr Setting<CNA_XGMAC_STATISTICS> XGMACStatistics{
    .name = "XGMACStatistics", .flags = kCleared,
    .demo = {demoGetXGMACStatistics}, .sd = {sdGetXGMACStatistics}, .fr = {frGetXGMACStatistics}};
inline constexpr Setting<CNA_CV_NIC_STATISTICS> NICStatistics{
    .name = "NICStatistics", .flags = kCleared,
    .sd = {sdGetNICStatistics}, .fr = {frGetNICStatistics}};
inline constexpr Setting<Switch> PortEnabled{
    .name = "PortEnabled",
    .demo = {demoGetPortEnabled, demoSetPortEnabled}};
inline constexpr Setting<CNA_JUMBOFRAMES_CFG> JumboFramesConfig{
    .name = "JumboFramesConfig", .cached = &P::JumboFrames,
    .demo = {demoGetJumboFramesConfig, demoSetJumboFramesConfig}, .sd = {sdGetJumboFramesConfig},
    .fr = {frGetJumboFramesConfig, frSetJumboFramesConfig}};
inline constexpr Setting<u32> MTU{
    .name = "MTU",
    .sd = {nullptr, sdSetMTU}, .fr = driver_parameter<u32, frMTU>};
inline constexpr Setting<Caps> MTUCaps{
    .name = "MTUCaps", .flags = kCleared,
    .demo = silent<Caps>, .sd = {sdGetMTUCaps}, .fr = {frGetMTUCaps}};
inline constexpr Setting<Switch> PromiscuousModeEnabled{
    .name = "PromiscuousModeEnabled",
    .demo = demo_key<Switch, "promiscuousModeEnabled">};
inline constexpr Setting<Switch> VLANTaggingEnabled{
    .name = "VLANTaggingEnabled", .cached = &P::VLANTaggingEnabled,
    .fr = {frGetVLANTaggingEnabled, frSetVLANTaggingEnabled}};
inline constexpr Setting<u32> PortVLANID{
    .name = "PortVLANID", .flags = kProfiled, .cached = &P::PhysicalPortVLANID,
    .demo = demo_key<u32, "phyportvlan.id">, .fr = driver_parameter<u32, frPortVLANID>};

// ---- Pause ----
inline constexpr Setting<u32> FlowControl{
    .name = "FlowControl", .flags = kParseOnly,
    .demo = demo_key<u32, "flowControl">, .sd = {sdGetFlowControl, sdSetFlowControl},
    .fr = {get_driver_parameter<u32, frFlowControl>, frSetFlowControl}};
inline constexpr Setting<u32> PriorityFlowControl{
    .name = "PriorityFlowControl", .flags = kParseOnly,
    .demo = demo_key<u32, "priorityFlowControl">, .sd = {sdGetPriorityFlowControl, sdSetPriorityFlowControl},
    .fr = {frGetPriorityFlowControl, frSetPriorityFlowControl}};
inline constexpr Setting<CNA_FLOWCONTROL_CAPABILITIES> FlowControlCapabilities{
    .name = "FlowControlCapabilities", .flags = kCleared,
    .demo = silent<CNA_FLOWCONTROL_CAPABILITIES>, .sd = silent<CNA_FLOWCONTROL_CAPABILITIES>,
    .fr = {frGetFlowControlCapabilities}};
inline constexpr Setting<Switch> RateControlEnabled{
    .name = "RateControlEnabled",
    .demo = demo_key<Switch, "rateControlEnabled">};

// ---- Offloads ----
inline constexpr Setting<CNA_TOE_CFG> ChecksumOffloadConfig{
    .name = "ChecksumOffloadConfig", .flags = kProfiled, .cached = &P::ToeConfig,
    .demo = {demoGetChecksumOffloadConfig, demoSetChecksumOffloadConfig},
    .fr = {frGetChecksumOffloadConfig, frSetChecksumOffloadConfig}};
inline constexpr Setting<CNA_TOE_CAPABILITIES> ChecksumOffloadCapabilities{
    .name = "ChecksumOffloadCapabilities", .flags = kCleared,
    .demo = {demoGetChecksumOffloadCapabilities}, .sd = silent<CNA_TOE_CAPABILITIES>,
    .fr = {frGetChecksumOffloadCapabilities}};
inline constexpr Setting<u32> LargeSendOffloadEnabled{
    .name = "LargeSendOffloadEnabled", .flags = kCleared, .cached = &P::LSOEnabled,
    .demo = {demoGetLargeSendOffloadEnabled, demoSetLargeSendOffloadEnabled},
    .fr = {frGetLargeSendOffloadEnabled, frSetLargeSendOffloadEnabled}};
inline constexpr Setting<Caps> LargeSendOffloadCaps{
    .name = "LargeSendOffloadCaps", .flags = kCleared,
    .demo = silent<Caps>, .sd = silent<Caps>, .fr = {frGetLargeSendOffloadCaps}};
inline constexpr Setting<Switch> LargeReceiveOffloadEnabled{
    .name = "LargeReceiveOffloadEnabled", .flags = kCleared, .cached = &P::LROEnabled,
    .fr = driver_parameter<Switch, frLargeReceiveOffload>};
inline constexpr Setting<u32> GiantSendOffloadEnabled{
    .name = "GiantSendOffloadEnabled", .flags = kCleared,
    .demo = demo_key<u32, "giantSendOffload">};
inline constexpr Setting<Switch> TCPConnectionOffloadIPv4Enabled{
    .name = "TCPConnectionOffloadIPv4Enabled", .cached = &P::TCPConnectionOffloadIPv4Enabled,
    .fr = driver_parameter<Switch, frTCPConnectionOffload>};
inline constexpr Setting<u32> ChimneyMode{
    .name = "ChimneyMode", .cached = &P::ChimneyMode,
    .fr = driver_parameter<u32, frChimneyMode>};
inline constexpr Setting<u32> MaxOffloadConnections{
    .name = "MaxOffloadConnections"};
inline constexpr Setting<Switch> HeaderDataSplitEnabled{
    .name = "HeaderDataSplitEnabled", .flags = kCleared,
    .demo = demo_key<Switch, "headerDataSplitEnabled">};

// ---- Queues, buffers and interrupts ----
inline constexpr Setting<Switch> RSSModeEnabled{
    .name = "RSSModeEnabled", .cached = &P::RSSModeEnabled,
    .demo = demo_key<Switch, "rssEnabled">,
    .fr = {get_driver_parameter<Switch, frRSSMode>, frSetRSSModeEnabled}};
inline constexpr Setting<u32> RSSRingCount{
    .name = "RSSRingCount", .cached = &P::RSSRingCount,
    .fr = driver_parameter<u32, frRSSRingCount>};
inline constexpr Setting<Caps> RSSRingCountCaps{
    .name = "RSSRingCountCaps", .flags = kCleared,
    .demo = silent<Caps>, .sd = silent<Caps>, .fr = {driver_choices<frRSSRingCount>}};
inline constexpr Setting<Switch> InterruptModerationEnabled{
    .name = "InterruptModerationEnabled",
    .demo = demo_key<Switch, "interruptModerationEnabled">,
    .fr = driver_parameter<Switch, frInterruptModeration>};
inline constexpr Setting<u32> TxWorkQueueSize{
    .name = "TxWorkQueueSize",
    .demo = demo_key<u32, "txWorkQueueSize">};
inline constexpr Setting<u32> RxCompletionQueueSize{
    .name = "RxCompletionQueueSize",
    .demo = demo_key<u32, "rxCompletionQueueSize">, .fr = driver_parameter<u32, frRxCompletionQueueSize>};
inline constexpr Setting<u32> MaxJumboBuffers{
    .name = "MaxJumboBuffers", .cached = &P::MaxJumboBuffers,
    .fr = driver_parameter<u32, frMaxJumboBuffers>};
inline constexpr Setting<Caps> MaxJumboBufferCaps{
    .name = "MaxJumboBufferCaps", .flags = kCleared,
    .demo = silent<Caps>, .sd = silent<Caps>, .fr = {driver_choices<frMaxJumboBuffers>}};
inline constexpr Setting<u32> ReceiveBufferCount{
    .name = "ReceiveBufferCount", .cached = &P::ReceiveBufferCount,
    .fr = driver_parameter<u32, frReceiveBufferCount>};
inline constexpr Setting<Caps> ReceiveBufferCountCaps{
    .name = "ReceiveBufferCountCaps", .flags = kCleared,
    .demo = silent<Caps>, .sd = silent<Caps>, .fr = {frGetReceiveBufferCountCaps}};
inline constexpr Setting<u32> TransmitBufferCount{
    .name = "TransmitBufferCount", .cached = &P::TransmitBufferCount,
    .fr = driver_parameter<u32, frTransmitBufferCount>};
inline constexpr Setting<Caps> TransmitBufferCountCaps{
    .name = "TransmitBufferCountCaps", .flags = kCleared,
    .demo = silent<Caps>, .sd = silent<Caps>, .fr = {driver_choices<frTransmitBufferCount>}};
inline constexpr Setting<u32> PortOptimizationMode{
    .name = "PortOptimizationMode", .cached = &P::PortOptimizationMode,
    .fr = driver_parameter<u32, frPortOptimizationMode>};

// ---- Waking, booting and watching ----
inline constexpr Setting<CNA_WAKEONLAN_CFG> WOLConfig{
    .name = "WOLConfig", .flags = kCleared, .cached = &P::WolConfig,
    .demo = {demoGetWOLConfigV2, demoSetWOLConfig}, .sd = {sdGetWOLConfig, sdSetWOLConfig},
    .fr = {frGetWOLConfig, frSetWOLConfig}};
inline constexpr Setting<Switch> PXEEnabled{
    .name = "PXEEnabled", .cached = &P::PXEEnabled,
    .fr = {frGetPXEEnabled, frSetPXEEnabled}};
inline constexpr Setting<Switch> HealthMonitoringEnabled{
    .name = "HealthMonitoringEnabled", .cached = &P::HealthMonitoringEnabled,
    .fr = driver_parameter<Switch, frHealthMonitoring>};

// ---- Bridging ----
inline constexpr Setting<Switch> DCBXEnabled{
    .name = "DCBXEnabled", .flags = kParseOnly | kCleared,
    .sd = {sdGetDCBXEnabled, sdSetDCBXEnabled}, .fr = {frGetDCBXEnabled}};
inline constexpr Setting<Switch> OperDCBXEnabled{
    .name = "OperDCBXEnabled", .flags = kCleared | kProfiled};
inline constexpr Setting<CNA_DCBX_PORT_CONFIG> DCBXConfig{
    .name = "DCBXConfig", .flags = kParseOnly | kCleared,
    .fr = {frGetDCBXConfig}};
inline constexpr Setting<CNA_DCBX_CAPABILITIES> DCBXCapabilities{
    .name = "DCBXCapabilities", .flags = kParseOnly,
    .demo = silent<CNA_DCBX_CAPABILITIES>, .sd = silent<CNA_DCBX_CAPABILITIES>,
    .fr = {frGetDCBXCapabilities}};
inline constexpr Setting<DcbxFlashRecord> DCBXFlashParams{
    .name = "DCBXFlashParams", .flags = kParseOnly | kCleared,
    .sd = {sdGetDCBXFlashParams}};
inline constexpr Setting<CNA_DCBX_TLV> DCBXTLVParams{
    .name = "DCBXTLVParams", .flags = kParseOnly,
    .fr = {frGetDCBXTLVParams}};
inline constexpr Setting<CNA_BANDWIDTH_CONFIG> BandwidthConfig{
    .name = "BandwidthConfig", .flags = kParseOnly | kCleared | kProfiled,
    .sd = {sdGetBandwidthConfig, sdSetBandwidthConfig}, .fr = {frGetBandwidthConfig}};
inline constexpr Setting<u8> FCTrafficCOS{
    .name = "FCTrafficCOS", .flags = kParseOnly | kCleared,
    .sd = {sdGetFCTrafficCOS, sdSetFCTrafficCOS}};
inline constexpr Setting<CNA_FCOE_LINKAGE> FCoELinkage{
    .name = "FCoELinkage", .flags = kParseOnly | kProfiled,
    .sd = {sdGetFCoELinkage}};

// ---- The chip ----
inline constexpr Setting<BootVersions> NicBootVersions{
    .name = "NicBootVersions", .flags = kParseOnly | kProfiled,
    .sd = {sdGetNicBootVersions}, .fr = {frGetNicBootVersions}};
inline constexpr Setting<CNA_PORT_PARITY> ParityInfo{
    .name = "ParityInfo", .flags = kParseOnly | kCleared | kProfiled,
    .fr = {frGetParityInfo}};
inline constexpr Setting<u32> ParityControl{
    .name = "ParityControl", .flags = kParseOnly | kProfiled,
    .fr = {nullptr, frSetParityControl}};
inline constexpr Setting<u32> PortBeaconStatus{
    .name = "PortBeaconStatus",
    .demo = {demoGetPortBeaconStatus}, .fr = {frGetPortBeaconStatus, frSetPortBeaconStatus}};
inline constexpr Setting<u32> BoardTemperature{
    .name = "BoardTemperature", .flags = kCleared,
    .fr = {frGetBoardTemperature}};
inline constexpr Setting<CNA_SRIOV_PHASE2_CAPS> SriovPhase2Caps{
    .name = "SriovPhase2Caps",
    .demo = silent<CNA_SRIOV_PHASE2_CAPS>, .fr = {frGetSriovPhase2Caps}};
inline constexpr Setting<CNA_MINIDUMP_PHASE2_CAPS> MiniDumpPhase2Caps{
    .name = "MiniDumpPhase2Caps",
    .demo = silent<CNA_MINIDUMP_PHASE2_CAPS>, .fr = {frGetMiniDumpPhase2Caps}};
inline constexpr Setting<u32> FwMiniDumpState{
    .name = "FwMiniDumpState",
    .demo = silent<u32>, .fr = {frGetFwMiniDumpState, frSetFwMiniDumpState}};
inline constexpr Setting<i32> FwMiniDumpCaptureMask{
    .name = "FwMiniDumpCaptureMask",
    .demo = silent<i32>, .fr = {frGetFwMiniDumpCaptureMask, frSetFwMiniDumpCaptureMask}};
inline constexpr Setting<CNA_VMQ_STATUS> VMQStatus{
    .name = "VMQStatus",
    .demo = silent<CNA_VMQ_STATUS>};
inline constexpr Setting<CNA_GET_VMQ_INFO> VMQInfo{
    .name = "VMQInfo",
    .demo = silent<CNA_GET_VMQ_INFO>};

// clang-format on

}  // namespace setting
