/* Data center bridging (DCBX) on converged chips: what runs, and what the port keeps in its flash. */
#ifndef ISCSIMGR_BRIDGING_H
#define ISCSIMGR_BRIDGING_H

#include "iscsimgr/types.h"

ISCSI_BEGIN

/* Flags of the firmware, named after the bits of its status words that they come from. */
typedef struct {
    uint8_t reserved0[8];
    uint8_t word1Bits24To31[8], word2Bits24To31[8], word1Bits16To23[8];
    uint32_t word1Bits12To10[3];
    uint32_t IsPeerValid; /* bit 9 */
    uint32_t word1Bits8To4[5];
    uint8_t reserved68[12];
} DcbxControl;
ISCSI_SIZE(DcbxControl, 80);
ISCSI_OFFSET(DcbxControl, IsPeerValid, 44);

typedef struct {
    uint8_t Priority, GroupID, EnablePFC, StrictPriority, reserved[4];
} DcbxPriority;
typedef struct {
    uint8_t GroupID, Bandwidth, PriorityBits, SelectionAlg, reserved[4];
} DcbxGroup;
typedef struct {
    uint8_t AppProtoIndex, UserPriority8021Q;
    uint16_t OUI_ID, AppProtocolID;
    uint8_t SelectorField, reserved[9];
} DcbxApplication;

typedef struct {
    DcbxPriority Priorities[8];
    DcbxGroup Groups[8];
    DcbxApplication app[8];
    uint32_t NumPFC_TCs, NumPG_TCs;
    uint32_t PFCTlvType, PFCTlvLength, PGTlvType, PGTlvLength, AppTlvType, AppTlvLength;
    uint32_t AreTLVsValid, reserved292;
    uint8_t AppProtoCount, reserved297[7];

    uint8_t word1Bits23To16[7]; /* without bit 19 */
    uint8_t word2Bits0To1;
    uint32_t word1Bits8To15, word4;
    uint8_t word1Bits7To1[7], reserved327;

    uint8_t TLVParmsAndData[256]; /* all three together */
    uint8_t AppTlv[128], PFCTlv[128], PGTlv[128];
    uint32_t SizeTLVData, SizeAppTlv, SizePFCTlv, SizePGTlv; /* 0: the firmware did not give it */
    uint8_t reserved984[24];
} DcbxView;
ISCSI_SIZE(DcbxView, 1008);
ISCSI_OFFSET(DcbxView, TLVParmsAndData, 328);

typedef struct {
    DcbxView Current, Remote, Local;
    uint8_t combined[1024]; /* their TLVParmsAndData in a row: current, local, remote */
} DcbxData;
ISCSI_SIZE(DcbxData, 4048);

/* Models 9410 and 9520. The status is that of the local view; the others tell by AreTLVsValid. */
ISCSI_API uint32_t SDGetiDCBXData(uint32_t handle, DcbxControl* control, DcbxData* data);

typedef struct {
    uint8_t IsDCBXEnabled, IsWilling;
    uint8_t IsIEEEDCBXEnabled, ETSConfigWilling, PFCConfigWilling, MakeRecommendation; /* 9520 */
    uint8_t reserved6[2];
    uint32_t Port_Pause_Type;
    uint32_t SAN_Priority_CoS; /* read only */
    /* Only a 9320 stores the share; there the two must add up to 100, or be 0. */
    uint32_t LAN_Bandwidth_Percentage, SAN_Bandwidth_Percentage;
    uint8_t LAN_BW_to_SAN, SAN_BW_to_LAN, reserved26[6];

    /* 9410 and 9520. */
    uint8_t GroupPercentages[8];
    uint32_t FCoE_Priority_CoS, reserved44; /* of storage traffic */
    uint32_t PriorityTXMode;                /* 1: that has strict priority */

    /* 9520. A mask has a bit for each priority. */
    uint32_t CEEFCoEEnableMask, CEEPFCEnableMask, CEENumTCPFCs, CEEiSCSIEnableMask, reserved68;
    uint8_t IEEEPriorityTC[8], IEEETCBandwidth[8], IEEETCTSA[8];
    uint32_t IEEEFCoEEnableMask, IEEEPFCEnableMask, IEEENumTCPFCs, IEEEiSCSIEnableMask;
} DcbxConfig;
ISCSI_SIZE(DcbxConfig, 112);
ISCSI_OFFSET(DcbxConfig, IEEEPriorityTC, 72);
ISCSI_API uint32_t SDGetiDCBXConfig(uint32_t handle, DcbxConfig* config);
ISCSI_API uint32_t SDSetiDCBXConfig(uint32_t handle, const DcbxConfig* config); /* writes only a change */

struct _cna_bandwidth_config; /* nicmgr/bridging.h */
ISCSI_API uint32_t cvutil_GetBandwidthConfig(uint32_t handle, struct _cna_bandwidth_config* bandwidth);

ISCSI_END

#endif
