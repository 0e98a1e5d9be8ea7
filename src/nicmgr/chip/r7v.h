// The back end of R7V: board configuration and user settings in flash, the rest in registers.
#pragma once
#include "nicmgr/chip/board_data.h"

namespace nic {

CV_STATUS cv_r7v_get_serial_id(Interface ifname, std::string& serial);
CV_STATUS cv_r7v_get_adapter_model(Interface ifname, std::string& model);
CV_STATUS cv_r7v_get_permanent_mac(Interface ifname, std::string& text);
CV_STATUS cv_r7v_get_bios_version(Interface ifname, std::string& text);
CV_STATUS cv_r7v_get_fw_flash_version(Interface ifname, std::string& text);
CV_STATUS cv_r7v_get_brdtype_from_flash(Interface ifname, u32& type);
CV_STATUS cv_r7v_get_brdtype(Interface ifname, u32& type);
CV_STATUS cv_r7v_get_mem_clock(Interface ifname, u32& clock);
CV_STATUS cv_r7v_get_crystal_freq(Interface ifname, u32& frequency);
CV_STATUS cv_r7v_get_core_clock(Interface ifname, u32& mhz);  // counts for two seconds
CV_STATUS cv_r7v_get_bus_width(Interface ifname, u32& lanes);
CV_STATUS cv_r7v_cr_test(Interface ifname, u32& result);

CV_STATUS cv_r7v_check_pxe_status(Interface ifname, bool& on);
CV_STATUS cv_r7v_change_pxe_status(Interface ifname, bool on);
CV_STATUS cv_r7v_check_wol_mask(Interface ifname,
                                bool& allowed);  // whether the board lets the port wake the host
CV_STATUS cv_r7v_check_wol_status(Interface ifname, bool& on);
CV_STATUS cv_r7v_change_wol_status(Interface ifname, bool on);
// The check tells what the firmware runs with; a change goes into the flash, for its next start.
CV_STATUS cv_r7v_check_parity_control_field(Interface ifname, u32& mode, u32& count);
CV_STATUS cv_r7v_change_parity_control_field(Interface ifname, u32 mode);

CV_STATUS r7v_function_capabilities(Interface ifname, u32& length, u32* masks);
CV_STATUS r7v_feature_mask(Interface ifname, u32& mask);
CV_STATUS r7v_feature_exclusivity(Interface ifname, u32& mask);
CV_STATUS r7v_board_info(Interface ifname, base::MutableBytes info);

}  // namespace nic
