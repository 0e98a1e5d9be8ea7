// The named parameters of the network driver, which it reads and writes as texts. No driver of this host
// offers them: after the checks of a value, every one answers the driver layer's "not supported".
#pragma once
#include "nicmgr/backend/access.h"

// A parameter whose text is the position of its value in a list.
struct DriverParameter {
    const char* setting;          // in the names of its getter and setter
    const char* name;             // the driver's; two end with a blank
    std::span<const u32> values;  // empty: the text is the value itself
    u32 preset = 0;               // what a failed read leaves
    bool always_resets = false;

    CNA_STATUS get(Port& port, u32& value) const;
    CNA_STATUS set(Port& port, u32 value, int need_reset) const;
};

inline constexpr u32 kOffOn[] = {0, 1}, kModes[] = {1, 2}, kRingCounts[] = {1, 2, 4},
                     kFlowControls[] = {CNA_FLOWCONTROL_OFF, CNA_FLOWCONTROL_TX, CNA_FLOWCONTROL_RX,
                                        CNA_FLOWCONTROL_ON},
                     kQueueSizes[] = {1024, 2048, 4096, 8192, 16384, 32768},
                     kJumboCounts[] = {32, 64, 128, 256, 512, 1024},
                     kReceiveCounts[] = {64, 128, 256, 512, 1024, 2048, 4096, 8192},
                     kTransmitCounts[] = {64, 128, 256, 512, 1024};

// clang-format off
inline constexpr DriverParameter
    frLargeReceiveOffload   {"LargeReceiveOffloadEnabled",      "Large Receive Offload",       kOffOn, CNA_TRUE},
    frTCPConnectionOffload  {"TCPConnectionOffloadIPv4Enabled", "TCPConnectionOffloadIPv4 ",   kOffOn, CNA_TRUE},
    frRSSMode               {"RSSModeEnabled",                  "ReceiveSideScaling",          kOffOn},
    frInterruptModeration   {"InterruptModerationEnabled",      "Interrupt Moderation",        kOffOn},
    frHealthMonitoring      {"HealthMonitoringEnabled",         "Health Monitoring",           kOffOn},
    frFlowControl           {"FlowControl",                     "FlowControl",                 kFlowControls},
    frRSSRingCount          {"RSSRingCount",                    "Receive Side Scaling Rings",  kRingCounts},
    frRxCompletionQueueSize {"RxCompletionQueueSize",           "CompletionQueueSize",         kQueueSizes},
    frChimneyMode           {"ChimneyMode",                     "Chimney Mode",                kModes, 0, true},
    frPortOptimizationMode  {"PortOptimizationMode",            "Optimization",                kModes},
    frMaxJumboBuffers       {"MaxJumboBuffers",                 "Max Jumbo Buffers",           kJumboCounts},
    frReceiveBufferCount    {"ReceiveBufferCount",              "Number of Receive Buffers ",  kReceiveCounts},
    frTransmitBufferCount   {"TransmitBufferCount",             "Number of Transmit Buffers",  kTransmitCounts},
    frMTU                   {"MTU",                             "Max Ethernet Frame Size",     {}},
    frPortVLANID            {"PortVLANID",                      "VlanID",                      {}};
// clang-format on

// A setting that is one such row: driver_parameter<u32, frChimneyMode>.
template <typename T, const DriverParameter& parameter>
CNA_STATUS get_driver_parameter(Port& port, T& value) {
    u32 read = 0;
    const CNA_STATUS status = parameter.get(port, read);
    value = static_cast<T>(read);
    return status;
}
template <typename T, const DriverParameter& parameter>
CNA_STATUS set_driver_parameter(Port& port, Given<T> value, int need_reset) {
    return parameter.set(port, std::is_same_v<T, CNA_BOOLEAN> ? value != 0 : static_cast<u32>(value),
                         need_reset);
}
template <typename T, const DriverParameter& parameter>
constexpr Access<T> driver_parameter = {get_driver_parameter<T, parameter>,
                                        set_driver_parameter<T, parameter>};

template <const DriverParameter& parameter>
CNA_STATUS driver_choices(Port&, CNA_PROPERTY_CAPS& caps) {
    return offer(caps, CNA_CAPS_LIST, parameter.values);
}

// Those that need more than a row.
Getter<CNA_MACADDR> frGetConfigLocalAdminAddress;
Setter<CNA_MACADDR> frSetConfigLocalAdminAddress;
Getter<CNA_JUMBOFRAMES_CFG> frGetJumboFramesConfig;
Setter<CNA_JUMBOFRAMES_CFG> frSetJumboFramesConfig;
Getter<u32> frGetLargeSendOffloadEnabled, frGetPriorityFlowControl;
Setter<u32> frSetLargeSendOffloadEnabled, frSetFlowControl, frSetPriorityFlowControl;
Getter<CNA_TOE_CFG> frGetChecksumOffloadConfig;
Setter<CNA_TOE_CFG> frSetChecksumOffloadConfig;
Getter<CNA_BOOLEAN> frGetVLANTaggingEnabled;
Setter<CNA_BOOLEAN> frSetVLANTaggingEnabled, frSetRSSModeEnabled;

CNA_STATUS frActivateConfigParameters(Port& port);

// The value in the driver's answer, "Size [9000]".
std::string frStripParamStr(std::string_view answer);
