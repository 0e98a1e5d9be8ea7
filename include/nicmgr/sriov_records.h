/* The records of virtual functions (SR-IOV). */
#pragma once
#include <assert.h>
#include <stddef.h>
#include <stdint.h>

typedef struct cv_sriov_ioctl_ver {
    uint32_t major, minor, rev, rsvd1;
} cna_sriov_ioctl_ver_t;

typedef struct cna_mac {
    uint8_t addr[6], reserved[2];
} cna_mac_t;

typedef struct cna_bw {
    uint32_t min_bw, max_bw;
} cna_bw_t;

typedef struct cna_sriov_capability {
    uint8_t sriov_support, vf_rss_support, vlan_support, reserved[5];
    uint32_t num_max_vfs, num_max_mac_addresses, num_max_queue_pairs, num_max_vports;
} cna_sriov_capability_t;

typedef struct cv_sriov_pf_info {
    cna_sriov_ioctl_ver_t version;
    cna_sriov_capability_t swCapability, hwCapability;
    uint32_t num_active_vfs, num_assigned_vfs;
    uint32_t num_max_ff_vports, num_ff_active_vports, num_ff_pf_active_vports, num_ff_vf_active_vports;
    uint32_t reserved0, reserved1, reserved2, reserved3;
} CNA_SRIOV_PF_INFO;

typedef struct cv_sriov_vf_info {
    cna_sriov_ioctl_ver_t version;
    cna_mac_t current_mac, permanent_mac;
    cna_bw_t bandwidth;
    uint8_t vm_name[256], vf_drv_version[256];
    uint8_t anti_mac_spoof, rss_enabled, reserved[6];
    uint32_t vf_id, num_vf_active_vports, vlan_id, num_rss_rings, num_mac_filters, reserved1;
    uint32_t vports_ids[128], reserved2, reserved3;
} CNA_SRIOV_VF_INFO;

typedef struct cv_vport_info {
    cna_sriov_ioctl_ver_t version;
    uint32_t vport_id, enabled;
    cna_bw_t bw;
    uint32_t num_mac_filter, num_vlan_filter;
    cna_mac_t mac_addr;
    uint32_t pvid, mtu, num_tx_queues, num_rx_queues; /* the driver tells no more than these */
    uint8_t vport_state, rsvd[7];
    uint32_t attached_func_id, num_queue_pairs, rsvd1, rsvd2;
    uint64_t rsvd3;
} cna_vport_info_t;

typedef struct cv_sriov_get_vport_info_t {
    cna_sriov_ioctl_ver_t version;
    int32_t vf_id;
    uint32_t num_vports;
    cna_vport_info_t vport_info[1];
} CNA_SRIOV_GET_VPORT_INFO;
static_assert(sizeof(CNA_SRIOV_PF_INFO) == 104 && sizeof(CNA_SRIOV_VF_INFO) == 1104 &&
                  sizeof(CNA_SRIOV_GET_VPORT_INFO) == 120,
              "fixed layout");
