// Partitions (NPAR), embedded switches and mirroring, as the driver runs them. Only an adapter's management
// function may be asked. The maps and selections in a record are the caller's.
#pragma once
#include "nicmgr/driver/status.h"
#include "nicmgr/npar_records.h"

namespace nic {

CV_STATUS cv_get_pci_function_config(Interface ifname, cvcnic_pci_cfg_t* data);
CV_STATUS cv_get_npar_config(Interface ifname, cvcnic_npar_cfg_t* data);
CV_STATUS cv_set_npar_config(Interface ifname, cvcnic_npar_cfg_t* data);
CV_STATUS cv_get_eswitch_config(Interface ifname, cvcnic_esw_cfg_t* data);
// For all network functions of the record's port, which are added to its map.
CV_STATUS cv_set_eswitch_config(Interface ifname, cvcnic_esw_cfg_t* data);
CV_STATUS cv_set_eswitch_config_esx(Interface ifname, cvcnic_esw_cfg_t* data);  // tells one function only
CV_STATUS cv_get_port_mirror_config(Interface ifname, cvcnic_npar_pm_t* data);
CV_STATUS cv_set_port_mirror_config(Interface ifname, cvcnic_npar_pm_t* data);
CV_STATUS cv_get_interface_version(Interface ifname, cvcnic_npar_ifvers_t* data);
CV_STATUS cv_get_eswitch_glb_stats(Interface ifname, cvcnic_esw_glb_stats_t* data);
CV_STATUS cv_get_eswitch_vport_stats(Interface ifname, cvcnic_esw_pstats_t* data);

// The second form, in a buffer of the caller's size. Without one, or with a short one, these answer
// CV_BUFFER_TOO_SMALL and tell the rows and the size needed.
using SecondForm = CV_STATUS(Interface ifname, u32* max_count, u32* size, void* buffer);
SecondForm cv_get_pci_function_config_v2, cv_get_npar_config_v2, cv_set_npar_config_v2;
SecondForm cv_get_eswitch_config_v2, cv_set_eswitch_config_v2;
SecondForm cv_get_eswitch_vport_stats_v2, cv_get_eswitch_glb_stats_v2;
SecondForm cv_r7v_read_active_npar_region_v2, cv_r7v_write_active_npar_region_v2;

// No feature bit is defined: nothing is kept.
inline CV_STATUS npar_nic_set_api_features(CVNPAR_API_FEATURES) { return CV_OK; }
inline CV_STATUS npar_nic_get_api_features(CVNPAR_API_FEATURES*) { return CV_OK; }

}  // namespace nic
