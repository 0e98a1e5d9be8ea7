/* Virtual functions (SR-IOV) of Orvell and Breska ports. Each `reserved` may be null. */
#ifndef NICMGR_VIRTUALIZATION_H
#define NICMGR_VIRTUALIZATION_H
#include "sriov_records.h"
#include "types.h"
CNA_BEGIN

#pragma pack(push, 4)
typedef struct cna_sriov_caps_s {
    CNA_BOOLEAN GetSRIOVStatus, SetSRIOVStatus;
    CNA_UINT8 reserved1[6];
    CNA_UINT32 MaxVF;
    CNA_UINT32 reserved2[7];
} CNA_SRIOV_CAPS;
CNA_ASSERT_SIZE(CNA_SRIOV_CAPS, 40);

typedef struct cna_sriov_property_caps_ {
    CNA_UINT8 GetPfInfo, GetVfInfo, GetVportInfo, SetVfBandwidth, SetVFMacaddr, SetVfAntiMacSpoof,
        SetVfPortVlanId, SetVfCount, GetVMQStatus, GetVMQInfo;
    CNA_UINT8 reserved1[8];
} CNA_SRIOV_PHASE2_CAPS;
CNA_ASSERT_SIZE(CNA_SRIOV_PHASE2_CAPS, 18);

typedef struct cna_vmq_status {
    cna_sriov_ioctl_ver_t version;
    CNA_UINT8 vmq_support;
    CNA_UINT8 rsvd[7];
    CNA_UINT32 num_max_receive_queue, rsvd1, rsvd2, rsvd3;
    CNA_UINT64 rsvd4;
} CNA_VMQ_STATUS;
CNA_ASSERT_SIZE(CNA_VMQ_STATUS, 48);

typedef struct cna_vmq_info {
    cna_sriov_ioctl_ver_t version;
    int8_t vm_name[256];
    CNA_UINT32 vmq_state, vmq_id, num_filter, rsvd1, rsvd2, rsvd3;
    CNA_UINT64 rsvd4;
} cna_vmq_info_t;

typedef struct cna_get_vmq_info_t {
    cna_sriov_ioctl_ver_t version;
    CNA_UINT32 vmq_id, num_vmq;
    cna_vmq_info_t vmq_info[1];
} CNA_GET_VMQ_INFO;
CNA_ASSERT_SIZE(CNA_GET_VMQ_INFO, 328);
#pragma pack(pop)

CNA_STATUS cnaGetSRIOVCapabilities(CNA_HANDLE port, CNA_SRIOV_CAPS* caps1, CNA_SRIOV_CAPS* caps2);
CNA_STATUS cnaGetSriovPhase2Caps(CNA_HANDLE port, CNA_SRIOV_PHASE2_CAPS* caps);

/* In flash, for the next start: on (1) or off (0), and how many functions the adapter's two ports get. */
CNA_STATUS cnaGetSRIOVStatus_v2(CNA_HANDLE port, CNA_UINT32* status, CNA_UINT32* vf1, CNA_UINT32* vf2,
                                CNA_UINT32* reserved);
CNA_STATUS cnaSetSRIOVStatus(CNA_HANDLE port, CNA_UINT32* status, CNA_UINT32* vf1, CNA_UINT32* vf2,
                             CNA_UINT32* reserved);

CNA_STATUS cnaSRIOVGetPfInfo(CNA_HANDLE port, CNA_SRIOV_PF_INFO* info, CNA_UINT64* reserved);
CNA_STATUS cnaSRIOVGetVfInfo(CNA_HANDLE port, CNA_UINT32 vf, CNA_SRIOV_VF_INFO* info, CNA_UINT64* reserved);
CNA_STATUS cnaSRIOVGetVPortInfo(CNA_HANDLE port, CNA_SRIOV_GET_VPORT_INFO* info, CNA_UINT64* reserved);
CNA_STATUS cnaSRIOVSetVfBandwidth(CNA_HANDLE port, CNA_UINT32 vf, CNA_UINT32 min_bw, CNA_UINT32 max_bw,
                                  CNA_UINT64* reserved);
CNA_STATUS cnaSRIOVSetVfAntiMacSpoofChk(CNA_HANDLE port, CNA_UINT32 vf, CNA_UINT32 on, CNA_UINT64* reserved);

/* No driver of this host has these. */
CNA_STATUS cnaSRIOVCreateVfs(CNA_HANDLE port, CNA_UINT32 count, CNA_UINT64* reserved);
CNA_STATUS cnaSRIOVSetVfMacAddress(CNA_HANDLE port, CNA_UINT32 vf, cna_mac_t address, CNA_UINT64* reserved);
CNA_STATUS cnaSRIOVSetVfPortVlanId(CNA_HANDLE port, CNA_UINT32 vf, CNA_UINT32 vlanId, CNA_UINT64* reserved);
CNA_STATUS cnaGetVMQStatus(CNA_HANDLE port, CNA_VMQ_STATUS* status, CNA_UINT64* reserved);
CNA_STATUS cnaGetVMQInfo(CNA_HANDLE port, CNA_GET_VMQ_INFO* info, CNA_UINT64* reserved);

CNA_END
#endif
