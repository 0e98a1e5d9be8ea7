/* Data center bridging: how a port shares its link between FCoE and Ethernet. Only Kallor ports can be
 * changed. cnaGetDCBXCapabilities() does not tell what can be read: only the status of a getter does. */
#ifndef NICMGR_BRIDGING_H
#define NICMGR_BRIDGING_H
#include "types.h"
CNA_BEGIN

#pragma pack(push, 4)
typedef struct _dcbx_port_config {
    CNA_BOOLEAN IsDCBXEnabled, IsWilling;
    CNA_UINT8 reserved[6];
    CNA_UINT32 Port_Pause_Type; /* 0 none, 1 link pause, 2 priority pause */
    CNA_UINT32 SAN_Priority_CoS, LAN_Bandwidth_Percentage, SAN_Bandwidth_Percentage;
    CNA_BOOLEAN LAN_BW_to_SAN, SAN_BW_to_LAN; /* may lend what it does not use */
    CNA_UINT8 reserved2[6];
    CNA_UINT8 GroupPercentages[8];
    CNA_UINT32 FCoE_Priority_CoS, PriorityTXMode;
    CNA_BOOLEAN IsIEEEDCBXEnabled, ETSConfigWilling, PFCConfigWilling, MakeRecommendation;
    CNA_UINT8 reserved3[4];
} CNA_DCBX_PORT_CONFIG;
CNA_ASSERT_SIZE(CNA_DCBX_PORT_CONFIG, 56);

typedef struct cna_dcbx_caps_s {
    CNA_BOOLEAN GetDCBXEnabled, SetDCBXEnabled, GetBandwidthConfig, SetBandwidthConfig,
        GetOperBandwidthConfig, GetRawDCBXTLVParams, GetDCBXTLVParams, GetDCBXConfig, SetDCBXConfig,
        DCBXConfigIeeeExt;
    CNA_UINT8 reserved1[6];
} CNA_DCBX_CAPABILITIES;

typedef struct _cna_tlv_priority {
    CNA_UINT8 Priority, GroupID;
    CNA_BOOLEAN EnablePFC, StrictPriority;
    CNA_UINT8 reserved[4];
} CNA_TLV_PRIORITY;

typedef struct _cna_tlv_priority_group {
    CNA_UINT8 GroupID;
    CNA_UINT8 Bandwidth;    /* percent */
    CNA_UINT8 PriorityBits; /* bit i: priority i belongs to it */
    CNA_UINT8 SelectionAlg;
    CNA_UINT8 reserved[4];
} CNA_TLV_PRIORITY_GROUP;

typedef struct _CNA_TLV_APPLICATION {
    CNA_UINT8 AppProtoIndex, UserPriority8021Q;
    CNA_UINT16 OUI_ID, AppProtocolID;
    CNA_UINT8 SelectorField;
    CNA_UINT8 Reserved[3];
} CNA_TLV_APPLICATION;

typedef struct _cna_tlv_params {
    CNA_TLV_PRIORITY Priorities[8];
    CNA_TLV_PRIORITY_GROUP Groups[8];
    CNA_TLV_APPLICATION app[8];
    CNA_UINT32 NumPFC_TCs, NumPG_TCs, PFCTlvType, PFCTlvLength, PGTlvType, PGTlvLength, AppTlvType,
        AppTlvLength, AreTLVsValid;
    CNA_UINT8 AppProtoCount, AppSubTLV0, AppSubTLV1, AppSubTLV2, AppSubTLV3;
} CNA_TLV_PARAMS;
CNA_ASSERT_SIZE(CNA_TLV_PARAMS, 252);

typedef struct _cna_dcbx_tlv {
    CNA_TLV_PARAMS Current, Remote, Local;
} CNA_DCBX_TLV;

typedef struct _cna_bandwidth_config {
    CNA_BOOLEAN StrictPriority;
    CNA_UINT8 FCoEStrictCOS; /* 0 to 7 */
    CNA_UINT8 FCoEGroupID;
    CNA_UINT8 FCoEBandwidthPercent; /* 0 to 100 */
    CNA_BOOLEAN FCoEBandwidthRefresh, FCoEPFCEnabled;
    CNA_UINT8 reserved0[2];
    CNA_UINT8 FCoEPriorityList[24];
    CNA_UINT8 NICGroupID, NICBandwidthPercent;
    CNA_BOOLEAN NICBandwidthRefresh;
    CNA_UINT8 reserved1[5];
    CNA_UINT8 NICPriorityList[24];
    CNA_UINT8 reserved[32];
} CNA_BANDWIDTH_CONFIG;
CNA_ASSERT_SIZE(CNA_BANDWIDTH_CONFIG, 96);

/* An FC port that runs over the Ethernet port. */
typedef struct _fcoe_linkage {
    CNA_WWN FCPortWWN, FCNodeWWN;
    char Alias[32];
    CNA_FCADDR FCAddr;
    CNA_MACADDR MACAddr;
    CNA_UINT16 VLAN_ID;
    CNA_BOOLEAN IsTagged;
    CNA_UINT8 COS; /* a bit for each class of service */
    CNA_BOOLEAN IsVirtualFCPort;
    CNA_UINT8 reserved[19];
} CNA_FCOE_LINKAGE;
CNA_ASSERT_SIZE(CNA_FCOE_LINKAGE, 88);
#pragma pack(pop)

CNA_STATUS cnaGetDCBXCapabilities(CNA_HANDLE port, CNA_DCBX_CAPABILITIES* caps);
CNA_STATUS cnaGetDCBXEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaSetDCBXEnabled(CNA_HANDLE port, int enabled);
CNA_STATUS cnaGetOperDCBXEnabled(CNA_HANDLE port, CNA_BOOLEAN* enabled);
CNA_STATUS cnaGetDCBXConfig(CNA_HANDLE port, CNA_DCBX_PORT_CONFIG* config);
CNA_STATUS cnaSetDCBXConfig(CNA_HANDLE port, CNA_DCBX_PORT_CONFIG* config);
CNA_STATUS cnaGetDCBXFlashParams(CNA_HANDLE port, void* record48); /* as a Kallor adapter's flash has it */

/* What the port has agreed with its switch. A buffer that is too small for the driver's own record answers
 * CNA_STATUS_BUFFER_TOO_SMALL and the size needed. */
CNA_STATUS cnaGetDCBXTLVParams(CNA_HANDLE port, CNA_DCBX_TLV* params);
CNA_STATUS cnaGetRawDCBXTLVParams(CNA_HANDLE port, CNA_UINT8* buffer, CNA_UINT32* size, CNA_UINT64* reserved);

/* A Kallor port has, and takes, five members: StrictPriority, FCoEStrictCOS, FCoEBandwidthPercent and both
 * refresh flags. */
CNA_STATUS cnaGetBandwidthConfig(CNA_HANDLE port, CNA_BANDWIDTH_CONFIG* config);
CNA_STATUS cnaGetOperBandwidthConfig(CNA_HANDLE port, CNA_BANDWIDTH_CONFIG* config);
CNA_STATUS cnaSetBandwidthConfig(CNA_HANDLE port, CNA_BANDWIDTH_CONFIG config);
/* FCoE's class of service, 0 to 7; 0 also for none. Of several the lowest is read, and a write leaves one. */
CNA_STATUS cnaGetFCTrafficCOS(CNA_HANDLE port, CNA_UINT8* cos);
CNA_STATUS cnaSetFCTrafficCOS(CNA_HANDLE port, int cos); /* above 7: none */

/* A new block. */
CNA_STATUS cnaGetFCoELinkage(CNA_HANDLE port, CNA_FCOE_LINKAGE** rows, CNA_UINT32* count);

CNA_END
#endif
