/* The records of partitions (NPAR) and embedded switches. They travel unchanged between a host program and
 * the network driver or the adapter's flash. */
#pragma once
#include <assert.h>
#include <stddef.h>
#include <stdint.h>

/* An adapter has up to eight PCI functions and a switch for each of its two ports. In a map of
 * functions, function i owns bits 4i to 4i + 3. Bandwidths are per cent. The library sets `op_type`. */
enum { CNA_NPAR_FUNCTIONS = 8, CNA_NPAR_ESWITCHES = 2 };

typedef struct cvcnic_pci_func_cfg_t {
    uint32_t func_type; /* 1: a network function */
    uint32_t func_id, min_bw, max_bw;
    uint8_t def_mac_addr[6], pad[2];
    uint32_t port_num, pcfg_data1;
    uint64_t pcfg_datap, rsvdp;
} CNA_NPAR_PCI_FUNC_CFG_T, CNA_PCI_FUNC_CFG_V2;

typedef struct cvcnic_pci_cfg_t {
    uint32_t op_type, npar_cap;
    CNA_NPAR_PCI_FUNC_CFG_T func_cfg[CNA_NPAR_FUNCTIONS];
    uint64_t pcfg_datap, rsvdp;
} CNA_NPAR_PCI_CFG_T;

typedef struct cvcnic_npar_func_cfg_t {
    uint32_t func_id, op_mode, port_num, fw_capab, min_bw, max_bw, avg_bw, burst_size;
    uint32_t max_tx_queues, max_rx_queues, ncfg_data1;
    uint8_t pad[4];
    uint64_t ncfg_datap, rsvdp;
} CNA_NPAR_FUNC_CFG_T;

typedef struct cvcnic_npar_cfg_t {
    uint32_t op_type, cfg_flag, npar_map, pad;
    CNA_NPAR_FUNC_CFG_T np_cfg[CNA_NPAR_FUNCTIONS];
    uint64_t ncfg_datap, rsvdp;
} CNA_NPAR_CFG_T;

typedef struct cvcnic_esw_prop_t {
    uint32_t ivlan_id, ovlan_id, anti_spoof_chk, prop_data1;
    uint64_t prop_datap, rsvdp;
} CNA_NPAR_ESW_PROP_T;

typedef struct cvcnic_esw_policy_t {
    uint32_t mac_addr_change, tx_mcast_rep, rx_mcast_rep, host_vlan_tag, promisc_mode, vlan_filter,
        vlan_strip;
    uint32_t offload_flags, policy_data1, pad0;
    uint64_t policy_datap, rsvdp;
} CNA_NPAR_ESW_POLICY_T;

typedef struct cvcnic_esw_cfg_t {
    uint32_t operation, port_num, sub_cmd, port_map;
    uint32_t max_ucast_filter[CNA_NPAR_ESWITCHES], max_act_vlan[CNA_NPAR_ESWITCHES];
    CNA_NPAR_ESW_PROP_T port_prop[CNA_NPAR_FUNCTIONS];
    CNA_NPAR_ESW_POLICY_T port_policy[CNA_NPAR_FUNCTIONS];
    uint64_t esw_datap;
} CNA_NPAR_ESW_CFG_T;

/* Port mirroring. */
typedef struct cvcnic_npar_pm_t {
    uint32_t op_type, action, dest_npar, src_npar, port_num, pm_data1;
    uint64_t pm_datap, rsvdp;
} CNA_NPAR_PM_T;

typedef struct cvcnic_npar_ifvers_t {
    uint32_t op_type, version, ifv_data1, pad;
    uint64_t ifv_datap, rsvdp;
} CNA_NPAR_IFVERS_T;

#define CNA_NPAR_COUNTERS                                                                                   \
    uint64_t rx_ucast_frames, rx_mcast_frames, rx_bcast_frames, rx_drop, rx_error, rx_local_frames,         \
        rx_byte_count, rsvd1, rsvd2, tx_ucast_frames, tx_mcast_frames, tx_bcast_frames, tx_drop, tx_errors, \
        tx_local_frames, tx_byte_count, rsvd4, rsvd5

typedef struct cvcnic_esw_mib_t {
    uint16_t fp_id, stat_vers, struct_size, pad1;
    CNA_NPAR_COUNTERS;
} CNA_NPAR_ESW_MIB_T;

typedef struct cvcnic_esw_glb_stats_t {
    uint32_t op_type;
    uint32_t esw_map; /* a number, no map: 0 or 1 for one switch, 2 for both */
    uint32_t clear_flag, pad1;
    CNA_NPAR_ESW_MIB_T esw_stats[CNA_NPAR_ESWITCHES];
    uint64_t gstats_datap;
} CNA_NPAR_ESW_GLB_STATS_T;

typedef struct cvcnic_esw_pstats_t {
    uint32_t op_type, func_map, clear_flag, pad1;
    CNA_NPAR_ESW_MIB_T port_stats[CNA_NPAR_FUNCTIONS];
    uint64_t pstats_datap;
} CNA_NPAR_ESW_PSTATS_T;

static_assert(sizeof(CNA_NPAR_PCI_CFG_T) == 408 && sizeof(CNA_NPAR_CFG_T) == 544, "driver's layout");
static_assert(sizeof(CNA_NPAR_ESW_CFG_T) == 744 && sizeof(CNA_NPAR_PM_T) == 40, "driver's layout");
static_assert(sizeof(CNA_NPAR_IFVERS_T) == 32 && sizeof(CNA_NPAR_ESW_MIB_T) == 152, "driver's layout");
static_assert(sizeof(CNA_NPAR_ESW_GLB_STATS_T) == 328 && sizeof(CNA_NPAR_ESW_PSTATS_T) == 1240,
              "driver's layout");

/* The same in the second form: a head and as many rows as the adapter has. A call without a buffer tells the
 * size. The caller sets `map` to 1 in the rows that it wants read or written. */
typedef struct cvcnic_pci_cfg_v2 {
    uint16_t struct_size, struct_ver;
    uint32_t op_type, npar_cap, max_pci_func_count;
    uint64_t pcfg_datap, rsvdp;
    CNA_PCI_FUNC_CFG_V2 func_cfg[1];
} CNA_NPAR_PCI_CFG_V2;

typedef struct cvcnic_npar_func_cfg_v2 {
    uint32_t func_id, op_mode, port_num, fw_capab, min_bw, max_bw, avg_bw, burst_size;
    uint32_t max_tx_queues, max_rx_queues, ncfg_data1, map;
    uint64_t ncfg_datap, rsvdp;
} CNA_NPAR_FUNC_CFG_V2;

typedef struct cvcnic_npar_cfg_v2 {
    uint32_t struct_size, struct_ver, op_type, cfg_flag, npar_map, max_pci_func_count;
    uint64_t ncfg_datap, rsvdp;
    CNA_NPAR_FUNC_CFG_V2 np_cfg[1];
} CNA_NPAR_CFG_V2;

struct cvcnic_esw_mib_v2 {
    uint16_t fp_id, stat_vers, struct_size, pad1;
    uint64_t map;
    CNA_NPAR_COUNTERS;
};

typedef struct cvcnic_esw_pstats_v2 {
    uint32_t struct_size, struct_ver, op_type, func_map, clear_flag, max_pci_func_count, reserved1, reserved2;
    uint64_t pstats_datap;
    struct cvcnic_esw_mib_v2 port_stats[1];
} CNA_NPAR_STATS_V2;

struct cvcnic_esw_prop_policy_v2 {
    struct {
        uint32_t map, ivlan_id, ovlan_id, anti_spoof_chk, prop_data1, rsvd0;
        uint64_t prop_datap, rsvd1, rsvd2, rsvd3;
    } port_prop;
    struct {
        uint32_t map, mac_addr_change, tx_mcast_rep, rx_mcast_rep, host_vlan_tag, promisc_mode, vlan_filter;
        uint32_t vlan_strip, offload_flags, policy_data1;
        uint64_t policy_datap, rsvdp, rsvd1, rsvd2, rsvd3;
    } port_policy;
};

typedef struct cvcnic_esw_cfg_v2 {
    uint32_t struct_size, struct_ver, operation, port_num, sub_cmd, port_map;
    uint32_t max_ucast_filter[CNA_NPAR_ESWITCHES], max_act_vlan[CNA_NPAR_ESWITCHES];
    uint64_t esw_datap;
    struct cvcnic_esw_prop_policy_v2 eswitch_params[1];
} CNA_NPAR_ESW_CFG_T_V2;

static_assert(sizeof(CNA_NPAR_PCI_CFG_V2) == 32 + 48 && sizeof(CNA_NPAR_CFG_V2) == 40 + 64,
              "head and one row");
static_assert(sizeof(CNA_NPAR_STATS_V2) == 40 + 160 && sizeof(CNA_NPAR_ESW_CFG_T_V2) == 48 + 136,
              "head and one row");

typedef struct CVNPAR_API_FEATURES {
    uint32_t bitmask1;
} CNA_NPAR_API_FEATURES;

/* One function's settings in flash. Its 128 words of 16 bits sum to 0. */
typedef struct cv_npar_rom_settings_s {
    uint32_t signature, cap_mask;
    uint8_t port_num, reserved[3];
    uint32_t nic_flag_bits;
    uint16_t max_bw; /* 0xFFFF: not set */
    uint16_t min_bw;
    uint32_t vlan_tag;
    uint64_t mac_addr;
    uint8_t unused[222];
    uint16_t chksum;
} CNA_NPAR_ROM_SETTINGS_T;
static_assert(sizeof(CNA_NPAR_ROM_SETTINGS_T) == 256, "layout in flash");

/* The board configuration in the flash of an R7V adapter. */
typedef struct cv_board_info_t {
    uint32_t header_version, board_mfg, board_type, board_num, chip_id, chip_minor, chip_major, chip_pkg,
        chip_lot;
    uint32_t port_mask, peg_mask, icache_ok, dcache_ok, casper_ok, bd_family_type, led_default, unused16,
        unused17;
    uint32_t mn_sync_mode, mn_sync_shift_cclk, mn_sync_shift_mclk, mn_wb_en, mn_crystal_freq, mn_speed,
        mn_org;
    uint32_t mn_depth, mn_ranks_0, mn_ranks_1, mn_rd_latency_0, mn_rd_latency_1, mn_rd_latency_2,
        mn_rd_latency_3;
    uint32_t mn_rd_latency_4, mn_rd_latency_5, mn_rd_latency_6, mn_rd_latency_7, mn_rd_latency_8,
        mn_dll_val[18];
    uint32_t mn_mode_reg, mn_ext_mode_reg, mn_timing_0, mn_timing_1, mn_timing_2;
    uint32_t sn_sync_mode, sn_pt_mode, sn_ecc_en, sn_wb_en, sn_crystal_freq, sn_speed, sn_org, sn_depth;
    uint32_t sn_dll_tap, sn_rd_latency, unused_70_73[4], magic, mn_rdimm, mn_dll_override, sn_ranks_0,
        sn_ranks_1;
    uint32_t sn_mode_reg, sn_ext_mode_reg, sn_ext_memtiming, sn_ext_memtiming2, sn_rdimm, sn_read_latency1;
    uint32_t sn_read_latency2, sn_mem_ctrl_timing_reg, mc_ecc_enable, mc_pt_enable, sn_dll_tuning_override;
    uint32_t sn_dll_tuning_delay0, sn_dll_tuning_delay1, sn_dll_tuning_delay2, mn_read_latency_override;
    uint32_t coreclock_speed, subvend_subdev0, ncsi_enable, wol_mask, brdname0, brdname1, unused_100;
    uint32_t subvend_subdev1, subvend_subdev2, subvend_subdev3, subvend_subdev4, subvend_subdev5,
        subvend_subdev6;
    uint32_t subvend_subdev7, unused_108, vendor_id_0, device_id_0, device_id_1, device_id_2, device_id_3;
    uint32_t device_id_4, device_id_5, device_id_6, device_id_7, payload_size, rd_req_size, unused_120,
        unused_121;
    uint32_t ddr_tuning_3d0, ddr_tuning_480, ddr3, phy_type, ncsi_pkgid, ncsi_reserved, fn_setup_reg0,
        fn_setup_reg1;
    uint32_t class_code_0, class_code_1, class_code_2, class_code_3, class_code_4, class_code_5, class_code_6;
    uint32_t class_code_7, unused_138, maxim_default, temperature_low, temperature_action,
        temperature_therm_trip;
    uint32_t unused_143_148[6], feature_exclusivity;
    uint32_t cap_mask_fn_00, cap_mask_fn_01, cap_mask_fn_02, cap_mask_fn_03, cap_mask_fn_04, cap_mask_fn_05;
    uint32_t cap_mask_fn_06, cap_mask_fn_07, cap_mask_fn_08, cap_mask_fn_09, cap_mask_fn_10, cap_mask_fn_11;
    uint32_t cap_mask_fn_12, cap_mask_fn_13, cap_mask_fn_14, cap_mask_fn_15;
    uint32_t unused_166_199[34], oem_device_type, unused_201_511[311];
    uint32_t mac_address_0_lo, mac_address_0_hi, mac_address_1_lo, mac_address_1_hi, mac_address_2_lo,
        mac_address_2_hi, mac_address_3_lo, mac_address_3_hi;
    uint32_t mac_address_4_lo, mac_address_4_hi, mac_address_5_lo, mac_address_5_hi, mac_address_6_lo,
        mac_address_6_hi, mac_address_7_lo, mac_address_7_hi;
    uint32_t mac_address_8_lo, mac_address_8_hi, mac_address_9_lo, mac_address_9_hi, mac_address_10_lo,
        mac_address_10_hi, mac_address_11_lo, mac_address_11_hi;
    uint32_t mac_address_12_lo, mac_address_12_hi, mac_address_13_lo, mac_address_13_hi, mac_address_14_lo,
        mac_address_14_hi, mac_address_15_lo, mac_address_15_hi;
    uint32_t unused_544_1021[477], feature_mask, checksum;
} CNA_NPAR_BOARD_INFO_T;
static_assert(sizeof(CNA_NPAR_BOARD_INFO_T) == 4092 && offsetof(CNA_NPAR_BOARD_INFO_T, wol_mask) == 388 &&
                  offsetof(CNA_NPAR_BOARD_INFO_T, mac_address_0_lo) == 2048,
              "layout in flash");
