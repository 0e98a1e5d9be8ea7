// The exported calls about virtual functions. Only the network driver has any.
#include "nicmgr/api/port_call.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/nic_calls.h"

namespace {
template <typename Work>
CNA_STATUS on_nic_port(const char* call, CNA_HANDLE handle, bool arguments_given, Work work) {
    return on_port(call, handle, 0, arguments_given, [&](Port& port) {
        LOG_DEBUG("%s() accessMode=%d", call, static_cast<int>(port.accessMode));
        return port.accessMode == AccessMode::Fr ? work(port) : CNA_STATUS_NOT_SUPPORTED;
    });
}

// One operation of the driver layer.
#define ON_DRIVER(use, handle, given, operation, ...) \
    on_nic_port(__func__, handle, given,              \
                [&](Port& port) { return ASK_DRIVER(use, port, operation, __VA_ARGS__); })

// The caller's record changes only after a success.
template <typename Record>
CNA_STATUS deliver(CNA_STATUS status, const Record& read, Record* output) {
    if (!status) *output = read;
    return status;
}
}  // namespace

GETTER(cnaGetSriovPhase2Caps, SriovPhase2Caps)

CNA_STATUS cnaGetSRIOVCapabilities(CNA_HANDLE handle, CNA_SRIOV_CAPS* caps1, CNA_SRIOV_CAPS* caps2) {
    return on_port(__func__, handle, 0, cleared(caps1) && cleared(caps2), [&](Port& port) {
        if (port.accessMode != AccessMode::Fr) return CNA_STATUS_OK;
        if (u32 on, first, second; is_lacking(cnaGetSRIOVStatus_v2(handle, &on, &first, &second, nullptr))) {
            LOG_DEBUG("cnaGetSRIOVCapabilities() cnaGetSRIOVStatus_v2() returns CNA_STATUS_NOT_SUPPORTED");
            return CNA_STATUS_OK;
        }
        caps1->GetSRIOVStatus = caps1->SetSRIOVStatus = CNA_TRUE;
        caps1->MaxVF = nic::kMostVirtualFunctions;
        *caps2 = *caps1;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetSRIOVStatus_v2(CNA_HANDLE handle, CNA_UINT32* enabled, CNA_UINT32* vf1, CNA_UINT32* vf2,
                                CNA_UINT32*) {
    return on_nic_port(__func__, handle, true, [&](Port& port) {
        if (!enabled || !vf1 || !vf2) return CNA_STATUS_BAD_PARAMETER;
        nic::SriovSettings stored{};
        const CNA_STATUS status = ASK_DRIVER(Use::Reads, port, cv_get_sriov_status, stored);
        if (!status)
            std::tie(*enabled, *vf1, *vf2) = std::tuple(stored.enabled, stored.counts[0], stored.counts[1]);
        return status;
    });
}

CNA_STATUS cnaSetSRIOVStatus(CNA_HANDLE handle, CNA_UINT32* enabled, CNA_UINT32* vf1, CNA_UINT32* vf2,
                             CNA_UINT32*) {
    return on_nic_port(__func__, handle, true, [&](Port& port) {
        if (!enabled || !vf1 || !vf2) return CNA_STATUS_BAD_PARAMETER;
        const nic::SriovSettings wanted = {*enabled, {*vf1, *vf2}};
        return ASK_DRIVER(Use::Writes, port, cv_change_sriov_status, wanted);
    });
}

CNA_STATUS cnaSRIOVGetPfInfo(CNA_HANDLE port, CNA_SRIOV_PF_INFO* info, CNA_UINT64*) {
    CNA_SRIOV_PF_INFO read{};
    return deliver(ON_DRIVER(Use::Asks, port, info, cv_get_sriov_pf_info, read), read, info);
}

CNA_STATUS cnaSRIOVGetVfInfo(CNA_HANDLE port, CNA_UINT32 vf, CNA_SRIOV_VF_INFO* info, CNA_UINT64*) {
    CNA_SRIOV_VF_INFO read{};
    return deliver(ON_DRIVER(Use::Asks, port, info, cv_get_sriov_vf_info, vf, read), read, info);
}

CNA_STATUS cnaSRIOVGetVPortInfo(CNA_HANDLE port, CNA_SRIOV_GET_VPORT_INFO* info, CNA_UINT64*) {
    CNA_SRIOV_GET_VPORT_INFO read{};
    if (info) read.vf_id = info->vf_id;
    return deliver(ON_DRIVER(Use::Asks, port, info, cv_get_sriov_vport_info, read), read, info);
}

CNA_STATUS cnaSRIOVSetVfBandwidth(CNA_HANDLE port, CNA_UINT32 vf, CNA_UINT32 min_bw, CNA_UINT32 max_bw,
                                  CNA_UINT64*) {
    return ON_DRIVER(Use::Sets, port, true, cv_set_sriov_vf_bw, vf, min_bw, max_bw);
}

CNA_STATUS cnaSRIOVSetVfAntiMacSpoofChk(CNA_HANDLE port, CNA_UINT32 vf, CNA_UINT32 on, CNA_UINT64*) {
    return ON_DRIVER(Use::Sets, port, true, cv_set_sriov_vf_anti_mac_spoof_chk, vf, on);
}

CNA_STATUS cnaSRIOVCreateVfs(CNA_HANDLE port, CNA_UINT32 count, CNA_UINT64*) {
    return ON_DRIVER(Use::Sets, port, true, cv_sriov_create_vfs, count);
}

CNA_STATUS cnaSRIOVSetVfMacAddress(CNA_HANDLE port, CNA_UINT32 vf, cna_mac_t address, CNA_UINT64*) {
    return ON_DRIVER(Use::Sets, port, true, cv_set_sriov_vf_mac_address, vf, address);
}

CNA_STATUS cnaSRIOVSetVfPortVlanId(CNA_HANDLE port, CNA_UINT32 vf, CNA_UINT32 vlanId, CNA_UINT64*) {
    return ON_DRIVER(Use::Sets, port, true, cv_set_sriov_vf_port_vlan_id, vf, vlanId);
}

CNA_STATUS cnaGetVMQStatus(CNA_HANDLE port, CNA_VMQ_STATUS* status, CNA_UINT64*) {
    return get_setting(__func__, setting::VMQStatus, port, status);
}
CNA_STATUS cnaGetVMQInfo(CNA_HANDLE port, CNA_GET_VMQ_INFO* info, CNA_UINT64*) {
    return get_setting(__func__, setting::VMQInfo, port, info);
}
