// The second form of the partition calls: between the driver's fixed records and a head with rows behind it.
#include "base/outside/cvcnic.h"
#include "nicmgr/chip/npar.h"
#include "nicmgr/chip/npar_flash.h"
#include "nicmgr/chip/regions.h"

namespace nic {

namespace {
constexpr u32 kRows = CNA_NPAR_FUNCTIONS, kSelected = 1;

CV_STATUS negotiate(u32 rows, std::size_t needed, u32* max_count, u32* size, const void* buffer) {
    if (!max_count || !size) return CV_NULL_ARGUMENT;
    *max_count = rows;
    if (buffer && *size >= needed) return CV_OK;
    *size = static_cast<u32>(needed);
    return CV_BUFFER_TOO_SMALL;
}

// A caller's buffer. Its head is declared with the first row; the others follow.
template <typename Head, typename Row>
struct Table {
    Table(void* buffer, u32* max_count, u32* size, u32 rows = kRows)
        : status(negotiate(rows, kFirstRow + rows * sizeof(Row), max_count, size, buffer)),
          head(static_cast<Head*>(buffer)) {}
    Row& operator[](u32 row) const {
        return reinterpret_cast<Row*>(reinterpret_cast<u8*>(head) + kFirstRow)[row];
    }

    static constexpr std::size_t kFirstRow = sizeof(Head) - sizeof(Row);
    const CV_STATUS status;
    Head* const head;
};
using FunctionTable = Table<cvcnic_pci_cfg_v2, cvcnic_pci_func_cfg_t>;
using PartitionTable = Table<cvcnic_npar_cfg_v2, cvcnic_npar_func_cfg_v2>;
using EswitchTable = Table<cvcnic_esw_cfg_v2, cvcnic_esw_prop_policy_v2>;
using CounterTable = Table<cvcnic_esw_pstats_v2, cvcnic_esw_mib_v2>;

// The fields that both forms have, in either direction.
void copy_partition(const auto& from, auto& to) {
    to.func_id = from.func_id;
    to.op_mode = from.op_mode;
    to.port_num = from.port_num;
    to.fw_capab = from.fw_capab;
    to.min_bw = from.min_bw;
    to.max_bw = from.max_bw;
    to.avg_bw = from.avg_bw;
    to.burst_size = from.burst_size;
    to.max_tx_queues = from.max_tx_queues;
    to.max_rx_queues = from.max_rx_queues;
}

void copy_eswitch(const auto& from, auto& to) {
    to.operation = from.operation;
    to.port_num = from.port_num;
    to.sub_cmd = from.sub_cmd;
    to.port_map = from.port_map;
    std::ranges::copy(from.max_ucast_filter, to.max_ucast_filter);
    std::ranges::copy(from.max_act_vlan, to.max_act_vlan);
}

void copy_properties(const auto& from, auto& to) {
    to.ivlan_id = from.ivlan_id;
    to.ovlan_id = from.ovlan_id;
    to.anti_spoof_chk = from.anti_spoof_chk;
    to.prop_data1 = from.prop_data1;
    to.prop_datap = from.prop_datap;
}

void copy_policy(const auto& from, auto& to) {
    to.mac_addr_change = from.mac_addr_change;
    to.tx_mcast_rep = from.tx_mcast_rep;
    to.rx_mcast_rep = from.rx_mcast_rep;
    to.host_vlan_tag = from.host_vlan_tag;
    to.promisc_mode = from.promisc_mode;
    to.vlan_filter = from.vlan_filter;
    to.vlan_strip = from.vlan_strip;
    to.offload_flags = from.offload_flags;
    to.policy_data1 = from.policy_data1;
    to.policy_datap = from.policy_datap;
    to.rsvdp = from.rsvdp;
}

// The second form has its `map` between the four short fields and the counters.
void copy_counters(const cvcnic_esw_mib_t& from, cvcnic_esw_mib_v2& to) {
    const base::Bytes block = base::bytes_of_record(from);
    const base::MutableBytes row(reinterpret_cast<u8*>(&to), sizeof to);
    constexpr std::size_t kCounters = offsetof(cvcnic_esw_mib_t, rx_ucast_frames);
    base::store_bytes(row, 0, block.first(kCounters));
    base::store_bytes(row, offsetof(cvcnic_esw_mib_v2, rx_ucast_frames), block.subspan(kCounters));
}
}  // namespace

CV_STATUS cv_get_pci_function_config_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    const FunctionTable table(buffer, max_count, size);
    if (table.status) return table.status;
    cvcnic_pci_cfg_t fixed = {};
    if (CV_STATUS status = cv_get_pci_function_config(ifname, &fixed)) return status;
    *table.head = {
        static_cast<u16>(*size), 0, fixed.op_type, fixed.npar_cap, kRows, fixed.pcfg_datap, fixed.rsvdp, {}};
    for (u32 i = 0; i < kRows; ++i) table[i] = fixed.func_cfg[i];
    return CV_OK;
}

CV_STATUS cv_get_npar_config_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    const PartitionTable table(buffer, max_count, size);
    if (table.status) return table.status;
    cvcnic_npar_cfg_t fixed = {};
    fixed.npar_map = kAllFunctions;
    if (CV_STATUS status = cv_get_npar_config(ifname, &fixed)) return status;
    table.head->struct_size = *size;
    table.head->struct_ver = 0;
    table.head->op_type = fixed.op_type;
    table.head->max_pci_func_count = kRows;
    table.head->rsvdp = fixed.rsvdp;
    for (u32 i = 0; i < kRows; ++i)
        if (table[i].map == kSelected) copy_partition(fixed.np_cfg[i], table[i]);
    return CV_OK;
}

CV_STATUS cv_set_npar_config_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    const PartitionTable table(buffer, max_count, size);
    if (table.status) return table.status;
    cvcnic_npar_cfg_t fixed = {};
    fixed.cfg_flag = table.head->cfg_flag;
    fixed.ncfg_datap = table.head->ncfg_datap;
    fixed.rsvdp = table.head->rsvdp;
    for (u32 i = 0; i < kRows; ++i) {
        if (table[i].map != kSelected) continue;
        fixed.npar_map |= function_bit(i);
        copy_partition(table[i], fixed.np_cfg[i]);
        fixed.np_cfg[i].ncfg_data1 = table[i].ncfg_data1;
        fixed.np_cfg[i].ncfg_datap = table[i].ncfg_datap;
        fixed.np_cfg[i].rsvdp = table[i].rsvdp;
    }
    return cv_set_npar_config(ifname, &fixed);
}

CV_STATUS cv_get_eswitch_config_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    const EswitchTable table(buffer, max_count, size);
    if (table.status) return table.status;
    cvcnic_pci_cfg_t functions = {};
    cvcnic_esw_cfg_t fixed = {};
    fixed.port_num = kBothEswitches;
    fixed.sub_cmd = kEswitchProperties | kEswitchPolicies;
    fixed.port_map = kAllFunctions;
    if (CV_STATUS status = cv_get_pci_function_config(ifname, &functions)) return status;
    if (CV_STATUS status = cv_get_eswitch_config(ifname, &fixed)) return status;
    copy_eswitch(fixed, *table.head);
    for (u32 i = 0; i < kRows; ++i) {
        if (functions.func_cfg[i].func_type != kNicFunction) continue;
        copy_properties(fixed.port_prop[i], table[i].port_prop);
        copy_policy(fixed.port_policy[i], table[i].port_policy);
    }
    return CV_OK;
}

CV_STATUS cv_set_eswitch_config_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    const EswitchTable table(buffer, max_count, size);
    if (table.status) return table.status;
    cvcnic_esw_cfg_t fixed = {};
    copy_eswitch(*table.head, fixed);
    fixed.port_map = 0;
    for (u32 i = 0; i < kRows; ++i) {
        if (table[i].port_prop.map == kSelected || table[i].port_policy.map == kSelected)
            fixed.port_map |= function_bit(i);
        copy_properties(table[i].port_prop, fixed.port_prop[i]);
        copy_policy(table[i].port_policy, fixed.port_policy[i]);
    }
    return cv_set_eswitch_config(ifname, &fixed);
}

CV_STATUS cv_get_eswitch_vport_stats_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    const CounterTable table(buffer, max_count, size);
    if (table.status) return table.status;
    cvcnic_esw_pstats_t fixed = {};
    fixed.func_map = kAllFunctions;
    if (CV_STATUS status = cv_get_eswitch_vport_stats(ifname, &fixed)) return status;
    for (u32 i = 0; i < kRows; ++i)
        if (table[i].map == kSelected) copy_counters(fixed.port_stats[i], table[i]);
    return CV_OK;
}

CV_STATUS cv_get_eswitch_glb_stats_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    const CounterTable table(buffer, max_count, size, CNA_NPAR_ESWITCHES);
    if (table.status) return table.status;
    cvcnic_esw_glb_stats_t fixed = {};
    fixed.esw_map = kBothEswitches;
    if (CV_STATUS status = cv_get_eswitch_glb_stats(ifname, &fixed)) return status;
    for (u32 i = 0; i < CNA_NPAR_ESWITCHES; ++i) copy_counters(fixed.esw_stats[i], table[i]);
    return CV_OK;
}

CV_STATUS cv_r7v_read_active_npar_region_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    if (CV_STATUS status = negotiate(kRows, kNparBlocksSize, max_count, size, buffer)) return status;
    return cv_r7v_read_flash_region(ifname, kRegionActivePartitions, {static_cast<u8*>(buffer), *size});
}

CV_STATUS cv_r7v_write_active_npar_region_v2(Interface ifname, u32* max_count, u32* size, void* buffer) {
    if (CV_STATUS status = negotiate(kRows, kNparBlocksSize, max_count, size, buffer)) return status;
    return write_npar_blocks(ifname, {static_cast<u8*>(buffer), *size});
}

}  // namespace nic
