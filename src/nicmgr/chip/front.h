// The front of the NIC layer: all that can be asked of the adapter behind an interface. Each row is called
// like a function, with the interface's name and then the arguments that its type lists:
//
//     std::string serial;
//     if (CV_STATUS status = cv_get_serial_id("eth6", serial)) ...
//
// What does not depend on the family, and regions and partitions, come with the headers below.
#pragma once
#include "nicmgr/chip/flash_test.h"
#include "nicmgr/chip/npar_flash.h"
#include "nicmgr/chip/orvell.h"
#include "nicmgr/chip/r7.h"
#include "nicmgr/chip/r7v.h"
#include "nicmgr/driver/diagnostics.h"
#include "nicmgr/driver/interfaces.h"
#include "nicmgr/driver/queries.h"
#include "nicmgr/driver/registers.h"
#include "nicmgr/driver/sriov.h"

namespace nic {

using TextQuery = ByFamily<std::string&>;
using NumberQuery = ByFamily<u32&>;
using SwitchQuery = ByFamily<bool&>;
using SwitchChange = Action<bool>;
using SelfTest = Action<u32&>;  // gives the test's result

template <LoopbackMode mode>
CV_STATUS loopback(Interface ifname, u32& result) {
    return cv_orvell_lb_test(ifname, result, mode);
}
template <NicTest code>
CV_STATUS diagnose(Interface ifname, u32& result) {
    return cv_orvell_diag_test(ifname, result, code);
}
// Of chips that do not have it.
inline CV_STATUS always_off(Interface, bool& on) {
    on = false;
    return CV_OK;
}
inline CV_STATUS no_capabilities(Interface, u32& length, u32* masks) {
    if (masks) std::memset(masks, 0, length);
    return CV_OK;
}

// clang-format off
//                                                 R7                          R7V                            Orvell, Breska
constexpr TextQuery cv_get_serial_id            = {cv_r7_get_serial_id,        cv_r7v_get_serial_id,          cv_orvell_get_serial_id};
constexpr TextQuery cv_get_adapter_model        = {cv_r7_adapter_model,        cv_r7v_get_adapter_model,      cv_orvell_get_adapter_model};
constexpr TextQuery cv_get_permanent_mac        = {cv_r7_internal_get_mac,     cv_r7v_get_permanent_mac,      cv_orvell_get_permanent_mac};
constexpr ByFamily<MacList&> cv_get_camram_macaddr
                                                = {cv_r7v_get_camram_macaddr,  cv_r7v_get_camram_macaddr,     cv_orvell_get_camram_macaddr};
constexpr TextQuery cv_get_fw_flash_version     = {cv_r7_get_fw_flash_version, cv_r7v_get_fw_flash_version,   cv_orvell_get_fw_flash_version};
constexpr TextQuery cv_get_bios_version         = {cv_r7_get_bios_version,     cv_r7v_get_bios_version,       nullptr};
constexpr NumberQuery cv_get_bus_width          = {nullptr,                    cv_r7v_get_bus_width,          nullptr};
constexpr NumberQuery cv_get_mem_clock          = {nullptr,                    cv_r7v_get_mem_clock,          cv_orvell_get_mem_clock};
constexpr NumberQuery cv_get_core_clock         = {nullptr,                    cv_r7v_get_core_clock,         nullptr};
constexpr NumberQuery cv_get_crystal_freq       = {nullptr,                    cv_r7v_get_crystal_freq,       nullptr};
constexpr NumberQuery cv_get_brdtype            = {nullptr,                    cv_r7v_get_brdtype,            nullptr};
constexpr NumberQuery cv_get_brdtype_from_flash = {nullptr,                    cv_r7v_get_brdtype_from_flash, nullptr};

constexpr SwitchQuery cv_check_pxe_status       = {nullptr,                    cv_r7v_check_pxe_status,       cv_orvell_check_pxe_status};
constexpr SwitchChange cv_change_pxe_status     = {nullptr,                    cv_r7v_change_pxe_status,      cv_orvell_change_pxe_status};
constexpr SwitchQuery cv_check_wol_status       = {nullptr,                    cv_r7v_check_wol_status,       cv_orvell_check_wol_status};
constexpr SwitchChange cv_change_wol_status     = {nullptr,                    cv_r7v_change_wol_status,      cv_orvell_change_wol_status};
constexpr ByFamily<u32&, u32&> cv_check_parity_control_field  // mode, errors counted
                                                = {nullptr,                    cv_r7v_check_parity_control_field,  nullptr};
constexpr Action<u32> cv_change_parity_control_field
                                                = {nullptr,                    cv_r7v_change_parity_control_field, nullptr};

constexpr Action<> cv_nic_chip_reset            = {nullptr,                    cv_r7v_nic_chip_reset,         nullptr};
constexpr Action<const std::string&, u64&, bool> cv_get_fw_mini_dump  // path, size, capture a new one
                                                = {cv_r7_get_fw_mini_dump,     cv_internal_get_fw_mini_dump,  cv_internal_get_fw_mini_dump};
constexpr Action<u32&, std::string&> cv_eeprom_test  // result, text
                                                = {nullptr,                    cv_r7v_eeprom_test,            cv_orvell_eeprom_test};
constexpr SelfTest cv_cr_test                   = {cv_r7_cr_test,              cv_r7v_cr_test,                diagnose<kRegisterTest>};
constexpr SelfTest cv_hw_test                   = {nullptr,                    nullptr,                       diagnose<kHardwareTest>};
constexpr SelfTest cv_int_test                  = {nullptr,                    nullptr,                       diagnose<kInterruptTest>};
constexpr SelfTest cv_ilb_test                  = {nullptr,                    nullptr,                       loopback<kInternalLoopback>};
constexpr SelfTest cv_elb_test                  = {nullptr,                    nullptr,                       loopback<kExternalLoopback>};
constexpr SelfTest cv_led_test                  = {nullptr,                    nullptr,                       cv_orvell_led_test};
constexpr NumberQuery cv_get_beacon_state       = {nullptr,                    nullptr,                       cv_orvell_get_beacon};
constexpr SwitchChange cv_beacon_test           = {nullptr,                    nullptr,                       cv_orvell_toggle_beacon};

constexpr ByFamily<u32&, u32*> cv_npar_get_func_cap_mask_array  // length in bytes, masks
                                                = {no_capabilities,            r7v_function_capabilities,     orvell_function_capabilities};
constexpr NumberQuery cv_npar_get_feature_mask  = {r7v_feature_mask,           r7v_feature_mask,              orvell_feature_mask};
constexpr NumberQuery cv_npar_get_feature_exclusivity_mask
                                                = {nullptr,                    r7v_feature_exclusivity,       orvell_feature_exclusivity};
constexpr ByFamily<base::MutableBytes> cv_npar_get_board_info
                                                = {nullptr,                    r7v_board_info,                nullptr};
constexpr SwitchQuery cv_check_sriov_status     = {always_off,                 always_off,                    orvell_check_sriov_status};
constexpr ByFamily<SriovSettings&> cv_get_sriov_status
                                                = {nullptr,                    nullptr,                       orvell_get_sriov_status};
constexpr Action<const SriovSettings&> cv_change_sriov_status
                                                = {nullptr,                    nullptr,                       orvell_change_sriov_status};
// clang-format on

constexpr auto cv_napr_get_serial_id = cv_get_serial_id;
constexpr auto cv_npar_get_camram_macaddr = cv_get_camram_macaddr;

// The version of the image that the flash was last written from, as the VPD has it.
CV_STATUS cv_get_multi_boot_version(Interface ifname, std::string& text);
inline std::string cv_get_api_version() { return "cvtools_[Oct 22 2014]"; }

// No driver offers these, whatever they are asked.
constexpr auto not_supported = [](auto&&...) -> CV_STATUS { return CV_NOT_SUPPORTED; };
constexpr auto cv_change_quiescent_mode = not_supported, cv_sriov_create_vfs = not_supported,
               cv_set_sriov_vf_mac_address = not_supported, cv_set_sriov_vf_port_vlan_id = not_supported,
               cv_get_nic_dcbx_statistics = not_supported, cv_check_temperature = not_supported,
               cv_get_temperature = not_supported, cv_get_fw_mini_dump_state = not_supported,
               cv_set_fw_mini_dump_state = not_supported, cv_get_fw_mini_dump_capture_mask = not_supported,
               cv_set_fw_mini_dump_capture_mask = not_supported, cv_get_NetCfgId = not_supported,
               cv_read_nic_param = not_supported, cv_write_nic_param = not_supported,
               cv_showall_nic_param = not_supported, cv_get_bus_speed = not_supported,
               cv_get_partnumber = not_supported, start_loging = not_supported,
               cv_module_cleanup = not_supported;

}  // namespace nic
