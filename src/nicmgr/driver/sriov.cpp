#include "nicmgr/driver/sriov.h"

#include <cstring>

#include "nicmgr/driver/device.h"
#include "nicmgr/driver/family.h"

namespace nic {

namespace {
template <typename Payload>
CV_STATUS ask(Interface ifname, Payload& payload) {
    ChipFamily family = ChipFamily::Unknown;
    if (CV_STATUS status = cv_internal_get_device(ifname, family)) return status;
    if (family == ChipFamily::R7V) return CV_NOT_SUPPORTED;
    SriovRequest request = {Payload::kCommand, 0, &payload};
    return Device::node(ifname).send(kNicSriov, &request) ? request.status : CV_DEVICE_FAILED;
}
}  // namespace

CV_STATUS cv_get_sriov_pf_info(Interface ifname, CNA_SRIOV_PF_INFO& info) {
    SriovFunction function;
    if (CV_STATUS status = ask(ifname, function)) return status;
    info.swCapability.num_max_vfs = function.max_vfs;
    if (function.active_vfs != 0) info.swCapability.sriov_support = 1;
    info.num_active_vfs = function.active_vfs;
    info.num_assigned_vfs = function.assigned_vfs;
    info.num_max_ff_vports = function.max_ff_vports;
    info.num_ff_active_vports = function.ff_active_vports;
    info.num_ff_pf_active_vports = function.ff_pf_active_vports;
    info.num_ff_vf_active_vports = function.ff_vf_active_vports;
    return CV_OK;
}

CV_STATUS cv_get_sriov_vf_info(Interface ifname, u32 vf, CNA_SRIOV_VF_INFO& info) {
    SriovVirtualFunction function = {.vf = vf};
    if (CV_STATUS status = ask(ifname, function)) return status;
    info.vf_id = vf;
    info.num_vf_active_vports = function.active_vports;
    std::memcpy(info.vf_drv_version, function.driver_version, sizeof info.vf_drv_version);
    info.vf_drv_version[sizeof info.vf_drv_version - 1] = 0;
    return CV_OK;
}

CV_STATUS cv_get_sriov_vport_info(Interface ifname, CNA_SRIOV_GET_VPORT_INFO& info) {
    SriovVirtualPorts ports = {.vf = static_cast<u32>(info.vf_id)};
    if (CV_STATUS status = ask(ifname, ports)) return status;
    std::memcpy(info.vport_info, ports.vport, sizeof ports.vport);
    return CV_OK;
}

CV_STATUS cv_set_sriov_vf_bw(Interface ifname, u32 vf, u32 min_bw, u32 max_bw) {
    SriovBandwidth bandwidth = {.vf = vf, .min_bw = min_bw, .max_bw = max_bw};
    return ask(ifname, bandwidth);
}

CV_STATUS cv_set_sriov_vf_anti_mac_spoof_chk(Interface ifname, u32 vf, u32 on) {
    SriovAccess access = {.vf = vf, .check = on == 1 ? SriovAccess::kCheckMac : SriovAccess::kTrustMac};
    return ask(ifname, access);
}

}  // namespace nic
