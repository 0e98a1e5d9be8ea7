// The back end of Orvell and Breska: one board configuration with a checksum, and a driver that does the
// rest.
#pragma once
#include "nicmgr/chip/board_data.h"

namespace nic {

CV_STATUS cv_orvell_get_serial_id(Interface ifname, std::string& serial);
CV_STATUS cv_orvell_get_adapter_model(Interface ifname, std::string& model);
CV_STATUS cv_orvell_get_permanent_mac(Interface ifname, std::string& text);
CV_STATUS cv_orvell_get_camram_macaddr(Interface ifname, MacList& macs);
CV_STATUS cv_orvell_get_fw_flash_version(Interface ifname, std::string& text);
CV_STATUS cv_orvell_get_mem_clock(Interface ifname, u32& speed);

CV_STATUS cv_orvell_check_pxe_status(Interface ifname, bool& on);
CV_STATUS cv_orvell_change_pxe_status(Interface ifname, bool on);
CV_STATUS cv_orvell_check_wol_status(Interface ifname, bool& on);
CV_STATUS cv_orvell_change_wol_status(Interface ifname, bool on);

CV_STATUS orvell_function_capabilities(Interface ifname, u32& length, u32* masks);
CV_STATUS orvell_feature_mask(Interface ifname, u32& mask);
CV_STATUS orvell_feature_exclusivity(Interface ifname, u32& mask);

}  // namespace nic
