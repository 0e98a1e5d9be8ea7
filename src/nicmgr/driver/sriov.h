// The virtual functions of an interface, as its driver runs them. R7V has none; the other chips' drivers are
// asked, and their refusal is the status.
#pragma once
#include "nicmgr/driver/status.h"
#include "nicmgr/sriov_records.h"

namespace nic {

// They fill the fields that the driver knows, and leave the others.
CV_STATUS cv_get_sriov_pf_info(Interface ifname, CNA_SRIOV_PF_INFO& info);
CV_STATUS cv_get_sriov_vf_info(Interface ifname, u32 vf, CNA_SRIOV_VF_INFO& info);
CV_STATUS cv_get_sriov_vport_info(Interface ifname, CNA_SRIOV_GET_VPORT_INFO& info);  // of its `vf_id`

CV_STATUS cv_set_sriov_vf_bw(Interface ifname, u32 vf, u32 min_bw, u32 max_bw);
CV_STATUS cv_set_sriov_vf_anti_mac_spoof_chk(Interface ifname, u32 vf, u32 on);  // only 1 switches it on

}  // namespace nic
