#include "nicmgr/chip/npar.h"

#include "base/text.h"
#include "nicmgr/chip/npar_flash.h"
#include "nicmgr/driver/family.h"
#include "nicmgr/driver/interfaces.h"
#include "nicmgr/driver/queries.h"

namespace nic {

namespace {
CV_STATUS check_management(Interface ifname, const void* record) {
    if (!is_management_function(ifname)) return CV_NOT_MANAGEMENT;
    return record ? CV_OK : CV_NULL_ARGUMENT;
}

CV_STATUS check(Interface ifname, const void* record) {
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    return check_management(ifname, record);
}

template <typename Record>
CV_STATUS send(Interface ifname, NparCommand command, NparOperation operation, Record* record) {
    std::memcpy(record, &operation, sizeof operation);  // the first word of every record
    cvcnic_ioctl_data_t data = {.cmd = command, .size = sizeof *record, .ptr = record};
    return Device::node(ifname).command(data, Device::kNoName, kNicPartition);
}

template <typename Record>
CV_STATUS read(Interface ifname, NparCommand command, Record* record) {
    if (CV_STATUS status = check(ifname, record)) return status;
    return send(ifname, command, kNparRead, record);
}

// The address of another function of the same device.
std::string cv_get_pf_bdf(const std::string& busid, u32 function) {
    const PciAddress own = parse_pci_address(busid).value_or(PciAddress());
    return base::format("%s:%s:%s.%u", own.domain.c_str(), own.bus.c_str(), own.device.c_str(), function);
}

std::string cv_get_pf_ifname(const std::vector<PciFunction>& functions, const std::string& busid) {
    const auto found = std::ranges::find(functions, busid, &PciFunction::busid);
    return found == functions.end() ? "" : found->ifname;
}
}  // namespace

CV_STATUS cv_get_pci_function_config(Interface ifname, cvcnic_pci_cfg_t* data) {
    if (CV_STATUS status = check_management(ifname, data)) return status;
    return send(ifname, kNparPciFunctions, kNparRead, data);
}

// The driver fills in the rows of functions that it runs: the others must not keep what the caller's memory
// held.
CV_STATUS cv_get_npar_config(Interface ifname, cvcnic_npar_cfg_t* data) {
    if (CV_STATUS status = check(ifname, data)) return status;
    for (u32 i = 0; i < CNA_NPAR_FUNCTIONS; ++i)
        if (maps_function(data->npar_map, i)) data->np_cfg[i] = {};
    return send(ifname, kNparPartitions, kNparRead, data);
}
CV_STATUS cv_get_eswitch_config(Interface ifname, cvcnic_esw_cfg_t* data) {
    return read(ifname, kNparEswitch, data);
}
CV_STATUS cv_get_port_mirror_config(Interface ifname, cvcnic_npar_pm_t* data) {
    return read(ifname, kNparMirroring, data);
}
CV_STATUS cv_get_interface_version(Interface ifname, cvcnic_npar_ifvers_t* data) {
    return read(ifname, kNparVersion, data);
}
CV_STATUS cv_get_eswitch_glb_stats(Interface ifname, cvcnic_esw_glb_stats_t* data) {
    return read(ifname, kNparEswitchCounters, data);
}
CV_STATUS cv_get_eswitch_vport_stats(Interface ifname, cvcnic_esw_pstats_t* data) {
    return read(ifname, kNparFunctionCounters, data);
}

CV_STATUS cv_set_npar_config(Interface ifname, cvcnic_npar_cfg_t* data) {
    if (CV_STATUS status = check(ifname, data)) return status;
    for (u32 i = 0; i < CNA_NPAR_FUNCTIONS; ++i)
        if (maps_function(data->npar_map, i) && !check_bw(data->np_cfg[i].min_bw, data->np_cfg[i].max_bw))
            return CV_BAD_ARGUMENT;
    return send(ifname, kNparPartitions, kNparWrite, data);
}

CV_STATUS cv_set_port_mirror_config(Interface ifname, cvcnic_npar_pm_t* data) {
    if (CV_STATUS status = check(ifname, data)) return status;
    if (data->dest_npar == data->src_npar) return CV_BAD_ARGUMENT;
    return send(ifname, kNparMirroring, kNparWrite, data);
}

CV_STATUS cv_set_eswitch_config_esx(Interface ifname, cvcnic_esw_cfg_t* data) {
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    return data ? send(ifname, kNparEswitch, kNparWrite, data) : CV_NULL_ARGUMENT;
}

// The management function sets the switch; the driver of each privileged function has to be told as well.
CV_STATUS cv_set_eswitch_config(Interface ifname, cvcnic_esw_cfg_t* data) {
    std::vector<PciFunction> interfaces;
    std::string busid;
    cvcnic_npar_cfg_t partitions = {};
    cvcnic_pci_cfg_t functions = {};
    partitions.npar_map = kAllFunctions;
    if (CV_STATUS status = refuse_r7(ifname)) return status;
    if (CV_STATUS status = cv_npar_get_cvc_pci_funcs(interfaces)) return status;
    if (CV_STATUS status = cv_npar_get_pci_busid(ifname, busid)) return status;
    if (CV_STATUS status = cv_get_npar_config(ifname, &partitions)) return status;
    if (CV_STATUS status = cv_get_pci_function_config(ifname, &functions)) return status;
    if (!data) return CV_NULL_ARGUMENT;

    for (u32 i = 0; i < CNA_NPAR_FUNCTIONS && data->port_num < CNA_NPAR_ESWITCHES; ++i)
        if (functions.func_cfg[i].func_type == kNicFunction &&
            functions.func_cfg[i].port_num == data->port_num)
            data->port_map |= function_bit(i);
    if (CV_STATUS status = cv_set_eswitch_config_esx(ifname, data)) return status;

    CV_STATUS result = CV_OK;
    for (u32 i = 0; i < CNA_NPAR_FUNCTIONS; ++i) {
        if (!maps_function(data->port_map, i) || partitions.np_cfg[i].op_mode != kPrivilegedMode) continue;
        const std::string other = cv_get_pf_ifname(interfaces, cv_get_pf_bdf(busid, i));
        if (CV_STATUS status = cv_set_eswitch_config_esx(other, data)) result = status;
    }
    return result;
}

}  // namespace nic
