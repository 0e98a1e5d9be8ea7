/* A port's Ethernet settings.
 *
 * A getter with `forceNonCache` answers from the cache unless that is set, and so does its twin without: what
 * was changed since the last refresh reads back old. A setter's `needReset` lets the driver restart the
 * interface. `operational` may be null. What a port lacks answers CNA_STATUS_NOT_SUPPORTED; but the named
 * parameters of the network driver, which this host has not, answer CNA_STATUS_INVALID_HANDLE. */
#ifndef NICMGR_SETTINGS_H
#define NICMGR_SETTINGS_H
#include "types.h"
CNA_BEGIN

/* Values of checksum offloads and of flow control. To the first four checksum members 0 means "keep". */
enum {
    CNA_TOE_DISABLE = 1,
    CNA_TOE_AUTO = 2,
    CNA_TOE_RX_ENABLE = 3,
    CNA_TOE_TX_ENABLE = 4,
    CNA_TOE_RX_TX_ENABLE = 5
};
enum { CNA_FLOWCONTROL_OFF = 1, CNA_FLOWCONTROL_RX = 3, CNA_FLOWCONTROL_TX = 4, CNA_FLOWCONTROL_ON = 5 };
/* Bits of large send offload. */
enum { CNA_LSO_IPV4 = 2, CNA_LSO_IPV4_V2 = 4, CNA_LSO_IPV6_V2 = 8 };
enum { CNA_DUPLEX_UNKNOWN = 1, CNA_DUPLEX_HALF = 2, CNA_DUPLEX_FULL = 3 };
/* Beside these, a connection type is ethtool's PORT_ number. */
enum { CNA_CONNECTION_UNKNOWN = 224, CNA_CONNECTION_NONE = 239, CNA_CONNECTION_OTHER = 255 };

#pragma pack(push, 4)
typedef struct _cna_link_properties {
    CNA_UINT64 Speed;  /* Mb/s */
    CNA_UINT32 Status; /* 1 up, 2 down */
    CNA_UINT32 Duplex; /* CNA_DUPLEX_... */
    CNA_BOOLEAN FlowControlEnabled;
    CNA_UINT8 reserved1[7];
    CNA_UINT64 rxErrors, txErrors;
    CNA_UINT8 ConnectionType; /* CNA_CONNECTION_... */
    CNA_UINT8 reserved2[128];
} CNA_LINK_PROPERTIES;
CNA_ASSERT_SIZE(CNA_LINK_PROPERTIES, 172);

typedef struct _cna_jumboframes_cfg {
    CNA_UINT32 rxMaxSize, txMaxSize;
    CNA_BOOLEAN rxEnabled, txEnabled;
    CNA_BOOLEAN rxTxCombined; /* one setting governs both directions */
    CNA_UINT8 reserved[29];
} CNA_JUMBOFRAMES_CFG;
CNA_ASSERT_SIZE(CNA_JUMBOFRAMES_CFG, 40);

typedef struct _cna_toe_cfg { /* CNA_TOE_... */
    CNA_UINT32 CheckSumOffload, IPv4Offload, IPv4TCPOffload, IPv6TCPOffload, IPv4UDPOffload, IPv6UDPOffload;
    CNA_UINT32 reserved[8];
} CNA_TOE_CFG;
CNA_ASSERT_SIZE(CNA_TOE_CFG, 56);

typedef struct _cna_toe_capabilities {
    CNA_UINT32 CheckSumOffloadValues[31], CheckSumOffloadValueCnt;
    CNA_UINT32 IPv4OffloadValues[31], IPv4OffloadValueCnt;
    CNA_UINT32 IPv4TCPOffloadValues[31], IPv4TCPOffloadValueCnt;
    CNA_UINT32 IPv6TCPOffloadValues[31], IPv6TCPOffloadValueCnt;
    CNA_UINT32 IPv4UDPOffloadValues[31], IPv4UDPOffloadValueCnt;
    CNA_UINT32 IPv6UDPOffloadValues[31], IPv6UDPOffloadValueCnt;
} CNA_TOE_CAPABILITIES;
CNA_ASSERT_SIZE(CNA_TOE_CAPABILITIES, 768);

typedef struct _cna_flowcontrol_capabilities {
    CNA_UINT32 GenericFlowControlValues[31], GenericFlowControlValueCnt;
    CNA_UINT32 PriorityFlowControlValues[31], PriorityFlowControlValueCnt;
    CNA_BOOLEAN PriorityFlowControlIsExclusive; /* not both kinds of pause at once */
} CNA_FLOWCONTROL_CAPABILITIES;
CNA_ASSERT_SIZE(CNA_FLOWCONTROL_CAPABILITIES, 260);

enum { CNA_CAPS_LIST = 1, CNA_CAPS_RANGE = 2, CNA_CAPS_BITS = 3 };
typedef struct cna_property_caps_ {
    CNA_UINT32 type; /* CNA_CAPS_... */
    CNA_UINT32 min, max, optionCount, options[32];
} CNA_PROPERTY_CAPS;
CNA_ASSERT_SIZE(CNA_PROPERTY_CAPS, 144);

enum { CNA_PARAM_IPV4_CHECKSUM = 0x4, CNA_PARAM_WAKE_ON_LAN = 0x8000 };
typedef struct _cna_param_support { /* bits CNA_PARAM_... */
    CNA_UINT32 GetSupportedMask, SetSupportedMask, GetSupportedMask2, SetSupportedMask2;
} CNA_PARAM_SUPPORT;

typedef struct _cna_wakeonlan_cfg {
    CNA_BOOLEAN Enabled;
    CNA_UINT8 reserved[7];
    CNA_UINT64 WakeUpEvents;
    CNA_UINT8 reserved2[256];
} CNA_WAKEONLAN_CFG;
CNA_ASSERT_SIZE(CNA_WAKEONLAN_CFG, 272);
#pragma pack(pop)

CNA_STATUS cnaGetCNAParamSupportInfo(CNA_HANDLE port, CNA_PARAM_SUPPORT* support);
/* Restarts the interface with what was set without `needReset`. */
CNA_STATUS cnaActivateConfigParameters(CNA_HANDLE port);
/* Sets what /etc/agent.properties says under host.cna.ethernet.default.linux., else built-in values. Nothing
 * is written when that file cannot be read. What the port lacks is passed over. */
CNA_STATUS cnaSetPortDefaultConfigParameters(CNA_HANDLE port);

/* Link and frames. */
CNA_STATUS cnaGetLinkProperties(CNA_HANDLE port, CNA_LINK_PROPERTIES* link);
CNA_STATUS cnaGetPortEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaSetPortEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaGetJumboFramesConfig(CNA_HANDLE port, CNA_JUMBOFRAMES_CFG* config);
CNA_STATUS cnaGetJumboFramesConfigV2(CNA_HANDLE port, CNA_JUMBOFRAMES_CFG* config, int forceNonCache);
CNA_STATUS cnaSetJumboFramesConfig(CNA_HANDLE port, CNA_JUMBOFRAMES_CFG config);
CNA_STATUS cnaSetJumboFramesConfig_V2(CNA_HANDLE port, CNA_JUMBOFRAMES_CFG config, int needReset);
CNA_STATUS cnaSetMTU(CNA_HANDLE port, CNA_UINT32 mtu, int needReset);
CNA_STATUS cnaGetMTUCaps(CNA_HANDLE port, CNA_PROPERTY_CAPS* caps);
CNA_STATUS cnaGetConfigLocalAdminAddress(CNA_HANDLE port, CNA_MACADDR* address, int forceNonCache);
CNA_STATUS cnaSetConfigLocalAdminAddress(CNA_HANDLE port, CNA_MACADDR address);
CNA_STATUS cnaSetConfigLocalAdminAddress_V2(CNA_HANDLE port, CNA_MACADDR address, int needReset);
CNA_STATUS cnaGetPromiscuousModeEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaSetPromiscuousModeEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaGetVLANTaggingEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled, int forceNonCache);
CNA_STATUS cnaSetVLANTaggingEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaSetVLANTaggingEnabled_V2(CNA_HANDLE port, int enabled, int needReset);
CNA_STATUS cnaGetPortVLANID(CNA_HANDLE port, CNA_UINT32* id);
CNA_STATUS cnaGetPortVLANIDV2(CNA_HANDLE port, CNA_UINT32* id, int forceNonCache);
CNA_STATUS cnaSetPortVLANID(CNA_HANDLE port, CNA_UINT32 id);
CNA_STATUS cnaSetPortVLANID_V2(CNA_HANDLE port, CNA_UINT32 id, int needReset);

/* Pause: CNA_FLOWCONTROL_... A Kallor port ignores values other than on and off, with status 0. There, each
 * kind of pause that is switched on ends the other. */
CNA_STATUS cnaGetFlowControl(CNA_HANDLE port, CNA_UINT32* setting, CNA_UINT32* operational);
CNA_STATUS cnaSetFlowControl(CNA_HANDLE port, CNA_UINT32 setting);
CNA_STATUS cnaSetFlowControl_V2(CNA_HANDLE port, CNA_UINT32 setting, int needReset);
CNA_STATUS cnaGetPriorityFlowControl(CNA_HANDLE port, CNA_UINT32* setting, CNA_UINT32* operational);
CNA_STATUS cnaSetPriorityFlowControl(CNA_HANDLE port, CNA_UINT32 setting);
CNA_STATUS cnaSetPriorityFlowControl_V2(CNA_HANDLE port, CNA_UINT32 setting, int needReset);
CNA_STATUS cnaGetFlowControlCapabilities(CNA_HANDLE port, CNA_FLOWCONTROL_CAPABILITIES* caps);
CNA_STATUS cnaGetRateControlEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaSetRateControlEnabled(CNA_HANDLE port, int enabled);

/* Offloads. */
CNA_STATUS cnaGetChecksumOffloadConfig(CNA_HANDLE port, CNA_TOE_CFG* config, CNA_TOE_CFG* operational);
CNA_STATUS cnaGetChecksumOffloadConfigV2(CNA_HANDLE port, CNA_TOE_CFG* config, CNA_TOE_CFG* operational,
                                         int forceNonCache);
CNA_STATUS cnaSetChecksumOffloadConfig(CNA_HANDLE port, CNA_TOE_CFG config);
CNA_STATUS cnaSetChecksumOffloadConfig_V2(CNA_HANDLE port, CNA_TOE_CFG config, int needReset);
CNA_STATUS cnaGetChecksumOffloadCapabilities(CNA_HANDLE port, CNA_TOE_CAPABILITIES* caps);
CNA_STATUS cnaGetLargeSendOffloadEnabled(CNA_HANDLE port, CNA_UINT32* bits);
CNA_STATUS cnaGetLargeSendOffloadEnabledV2(CNA_HANDLE port, CNA_UINT32* bits, int forceNonCache);
CNA_STATUS cnaSetLargeSendOffloadEnabled(CNA_HANDLE port, CNA_UINT32 bits);
CNA_STATUS cnaSetLargeSendOffloadEnabled_V2(CNA_HANDLE port, CNA_UINT32 bits, int needReset);
CNA_STATUS cnaGetLargeSendOffloadCaps(CNA_HANDLE port, CNA_PROPERTY_CAPS* caps);
CNA_STATUS cnaGetLargeReceiveOffloadEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled, int forceNonCache);
CNA_STATUS cnaSetLargeReceiveOffloadEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaSetLargeReceiveOffloadEnabled_V2(CNA_HANDLE port, int enabled, int needReset);
CNA_STATUS cnaGetGiantSendOffloadEnabled(CNA_HANDLE port, CNA_UINT32* setting);
CNA_STATUS cnaGetGiantSendOffloadEnabledV2(CNA_HANDLE port, CNA_UINT32* setting, int forceNonCache);
CNA_STATUS cnaSetGiantSendOffloadEnabled(CNA_HANDLE port, CNA_UINT32 setting);
CNA_STATUS cnaGetTCPConnectionOffloadIPv4Enabled(CNA_HANDLE port, CNA_BOOLEAN* enabled, int forceNonCache);
CNA_STATUS cnaSetTCPConnectionOffloadIPv4Enabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaSetTCPConnectionOffloadIPv4Enabled_V2(CNA_HANDLE port, int enabled, int needReset);
CNA_STATUS cnaGetChimneyMode(CNA_HANDLE port, CNA_UINT32* mode, int forceNonCache);
CNA_STATUS cnaSetChimneyMode(CNA_HANDLE port, CNA_UINT32 mode);
CNA_STATUS cnaSetChimneyMode_V2(CNA_HANDLE port, CNA_UINT32 mode, int needReset);
CNA_STATUS cnaGetMaxOffloadConnections(CNA_HANDLE port, CNA_UINT32* count, int forceNonCache);
CNA_STATUS cnaSetMaxOffloadConnections(CNA_HANDLE port, CNA_UINT32 count);
CNA_STATUS cnaGetHeaderDataSplitEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaGetHeaderDataSplitEnabledV2(CNA_HANDLE port, CNA_BOOLEAN* enabled, int forceNonCache);
CNA_STATUS cnaSetHeaderDataSplitEnabled(CNA_HANDLE port, int enabled);

/* Queues, buffers and interrupts. */
CNA_STATUS cnaGetRSSModeEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaGetRSSModeEnabledV2(CNA_HANDLE port, CNA_BOOLEAN* enabled, int forceNonCache);
CNA_STATUS cnaSetRSSModeEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaSetRSSModeEnabled_V2(CNA_HANDLE port, int enabled, int needReset);
CNA_STATUS cnaGetRSSRingCount(CNA_HANDLE port, CNA_UINT32* count, int forceNonCache);
CNA_STATUS cnaSetRSSRingCount(CNA_HANDLE port, CNA_UINT32 count);
CNA_STATUS cnaSetRSSRingCount_V2(CNA_HANDLE port, CNA_UINT32 count, int needReset);
CNA_STATUS cnaGetRSSRingCountCaps(CNA_HANDLE port, CNA_PROPERTY_CAPS* caps);
CNA_STATUS cnaGetInterruptModerationEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaSetInterruptModerationEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaSetInterruptModerationEnabled_V2(CNA_HANDLE port, int enabled, int needReset);
CNA_STATUS cnaGetTxWorkQueueSize(CNA_HANDLE port, CNA_UINT32* size);
CNA_STATUS cnaSetTxWorkQueueSize(CNA_HANDLE port, CNA_UINT32 size);
CNA_STATUS cnaGetRxCompletionQueueSize(CNA_HANDLE port, CNA_UINT32* size);
CNA_STATUS cnaSetRxCompletionQueueSize(CNA_HANDLE port, CNA_UINT32 size);
CNA_STATUS cnaSetRxCompletionQueueSize_V2(CNA_HANDLE port, CNA_UINT32 size, int needReset);
CNA_STATUS cnaGetMaxJumboBuffers(CNA_HANDLE port, CNA_UINT32* count, int forceNonCache);
CNA_STATUS cnaSetMaxJumboBuffers(CNA_HANDLE port, CNA_UINT32 count);
CNA_STATUS cnaSetMaxJumboBuffers_V2(CNA_HANDLE port, CNA_UINT32 count, int needReset);
CNA_STATUS cnaGetMaxJumboBufferCaps(CNA_HANDLE port, CNA_PROPERTY_CAPS* caps);
CNA_STATUS cnaGetReceiveBufferCount(CNA_HANDLE port, CNA_UINT32* count, int forceNonCache);
CNA_STATUS cnaSetReceiveBufferCount(CNA_HANDLE port, CNA_UINT32 count);
CNA_STATUS cnaSetReceiveBufferCount_V2(CNA_HANDLE port, CNA_UINT32 count, int needReset);
CNA_STATUS cnaGetReceiveBufferCountCaps(CNA_HANDLE port, CNA_PROPERTY_CAPS* caps);
CNA_STATUS cnaGetTransmitBufferCount(CNA_HANDLE port, CNA_UINT32* count, int forceNonCache);
CNA_STATUS cnaSetTransmitBufferCount(CNA_HANDLE port, CNA_UINT32 count);
CNA_STATUS cnaSetTransmitBufferCount_V2(CNA_HANDLE port, CNA_UINT32 count, int needReset);
CNA_STATUS cnaGetTransmitBufferCountCaps(CNA_HANDLE port, CNA_PROPERTY_CAPS* caps);
CNA_STATUS cnaGetPortOptimizationMode(CNA_HANDLE port, CNA_UINT32* mode, int forceNonCache);
CNA_STATUS cnaSetPortOptimizationMode(CNA_HANDLE port, CNA_UINT32 mode);
CNA_STATUS cnaSetPortOptimizationMode_V2(CNA_HANDLE port, CNA_UINT32 mode, int needReset);

/* Waking, booting and watching. */
CNA_STATUS cnaGetWOLConfig(CNA_HANDLE port, CNA_WAKEONLAN_CFG* config);
CNA_STATUS cnaGetWOLConfigV2(CNA_HANDLE port, CNA_WAKEONLAN_CFG* config, int forceNonCache);
CNA_STATUS cnaSetWOLConfig(CNA_HANDLE port, CNA_WAKEONLAN_CFG config);
CNA_STATUS cnaGetPXEEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled, int forceNonCache);
CNA_STATUS cnaSetPXEEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaGetHealthMonitoringEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled, int forceNonCache);
CNA_STATUS cnaSetHealthMonitoringEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaSetHealthMonitoringEnabled_V2(CNA_HANDLE port, int enabled, int needReset);

/* Lists of driver properties: always "Not Supported", and CNA_STATUS_NOT_SUPPORTED. */
const char* cnaGetIfPropertyDescription(void);
const char* cnaGetIfPropertyOptionDescription(void);
CNA_STATUS cnaGetIfPropertyList(void);
CNA_STATUS cnaGetDefaultIfPropertyList(void);
CNA_STATUS cnaSetIfPropertyList(void);

CNA_END
#endif
