/* Ethernet ports: opening them, and all their properties in one record. */
#ifndef NICMGR_PORTS_H
#define NICMGR_PORTS_H
#include "settings.h"
CNA_BEGIN

#pragma pack(push, 4)
typedef struct _cna_port_properties {
    CNA_MACADDR LocalAdminAddr; /* the current address */
    CNA_MACADDR PhysicalAddr;
    CNA_MACADDR ConfigLocalAdminAddr;
    char Alias[32];
    char IfName[128];
    CNA_UINT32 PortID; /* among the adapter's ports; the same for the life of the process */
    CNA_UINT32 PortIndex, PhysPortNo, FunctionID; /* from the cache only */
    CNA_LINK_PROPERTIES Link;
    CNA_JUMBOFRAMES_CFG JumboFrames;
    CNA_UINT32 LSOEnabled; /* bits CNA_LSO_... */
    CNA_UINT32 GSOEnabled;
    CNA_TOE_CFG ToeConfig;
    CNA_BOOLEAN TCPConnectionOffloadIPv4Enabled, FlowControlEnabled, RateControlEnabled,
        PromiscuousModeEnabled, RSSModeEnabled, HeaderDataSplitEnabled, InterruptModerationEnabled,
        VLANTaggingEnabled, LROEnabled, isReconstructedFCoEPort, HealthMonitoringEnabled, PXEEnabled;
    CNA_UINT8 reserved1[4];
    CNA_UINT32 FlowControl, PriorityFlowControl; /* CNA_FLOWCONTROL_... */
    CNA_UINT32 PhysicalPortVLANID, TxWorkQueueSize, RxCompletionQueueSize, RSSRingCount;
    CNA_WAKEONLAN_CFG WolConfig;
    CNA_UINT32 ChimneyMode, MaxJumboBuffers, MaxOffloadConnections, ReceiveBufferCount, TransmitBufferCount,
        PortOptimizationMode;
    CNA_MACADDR DefaultPhysicalAddr;
    CNA_UINT32 reserved2[14];
} CNA_PORT_PROPERTIES;
#pragma pack(pop)
CNA_ASSERT_SIZE(CNA_PORT_PROPERTIES, 876);

CNA_STATUS cnaOpenPortByIfName(const char* ifName, CNA_HANDLE* port);
CNA_STATUS cnaOpenPortByPhysMACAddr(CNA_MACADDR address, CNA_HANDLE* port);
CNA_STATUS cnaOpenPortByAdapter(CNA_HANDLE adapter, CNA_UINT32 index, CNA_HANDLE* port);
CNA_STATUS cnaOpenPortByPortWWN(CNA_WWN wwn, CNA_HANDLE* port); /* Kallor only */
/* The handle ends even when the port has gone, and the result says so. */
CNA_STATUS cnaClosePort(CNA_HANDLE port);

/* Members that the port lacks stay as they were. Past the cache the result is that of the last member read,
 * and the record is filled all the same: a Kallor port always answers CNA_STATUS_NOT_SUPPORTED. */
CNA_STATUS cnaGetPortProperties(CNA_HANDLE port, CNA_PORT_PROPERTIES* properties);
CNA_STATUS cnaGetPortPropertiesV2(CNA_HANDLE port, CNA_PORT_PROPERTIES* properties, int forceNonCache);

/* The chip family. The R7V and R7VGeneration calls are true for the R7, too. The short forms answer false
 * after a failure. */
CNA_STATUS cnaGetIsKallorPort(CNA_HANDLE port, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsR7VPort(CNA_HANDLE port, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsOrvellPort(CNA_HANDLE port, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsBreskaPort(CNA_HANDLE port, CNA_BOOLEAN* result);
CNA_STATUS cnaGetIsR7VGenerationPort(CNA_HANDLE port, CNA_BOOLEAN* result);
CNA_BOOLEAN cnaIsKallorPort(CNA_HANDLE port);
CNA_BOOLEAN cnaIsR7VPort(CNA_HANDLE port);
CNA_BOOLEAN cnaIsOrvellPort(CNA_HANDLE port);
CNA_BOOLEAN cnaIsBreskaPort(CNA_HANDLE port);
CNA_BOOLEAN cnaIsR7VGenerationPort(CNA_HANDLE port);

/* Who the port is. */
CNA_STATUS cnaGetPhysicalMACAddress(CNA_HANDLE port, CNA_MACADDR* address);
CNA_STATUS cnaGetCurrentAddress(CNA_HANDLE port, CNA_MACADDR* address, int forceNonCache);
CNA_STATUS cnaGetIfName(CNA_HANDLE port, char* ifName, CNA_UINT32 size, int forceNonCache);
CNA_STATUS cnaGetPortNo(CNA_HANDLE port, CNA_UINT32* number);
CNA_STATUS cnaGetPortBandwidth(CNA_HANDLE port, CNA_UINT32* megabits);
/* Kept in /etc/agent.properties: up to 31 characters, without "=" and control characters. */
CNA_STATUS cnaGetPortAlias(CNA_HANDLE port, char* alias, CNA_UINT32 size);
CNA_STATUS cnaSetPortAlias(CNA_HANDLE port, const char* alias);
/* Of the boot code in flash, "N/A" for a kind that is missing; each buffer has `size` bytes. */
CNA_STATUS cnaGetNicBootVersions(CNA_HANDLE port, char* pxe, char* fcode, char* efi, size_t size);

CNA_END
#endif
