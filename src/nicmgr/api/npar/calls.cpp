// The partition calls that hand a record to the driver layer, and little more.
#include "nicmgr/backend/npar_call.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/chip/npar.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/npar.h"

namespace {
constexpr std::size_t kSerialSize = 80, kBusIdSize = 32;
using enum Use;

template <typename Work>
CNA_STATUS when_given(bool arguments_given, Work work) {
    return arguments_given ? exported(work) : CNA_STATUS_BAD_PARAMETER;
}

template <typename Operation, typename... Arguments>
CNA_STATUS forward(const char* caller, const char* name, Use use, const Operation& operation,
                   const char* device, Arguments&&... arguments) {
    return when_given(device, [&] {
        return npar_call(caller, name, device, use, [&] { return operation(device, arguments...); });
    });
}
}  // namespace

#define FORWARD(use, operation, ...) forward(__func__, #operation, use, nic::operation, device, __VA_ARGS__)
#define FIXED(name, Record, use, operation) \
    CNA_STATUS name(const char* device, Record* data) { return FORWARD(use, operation, data); }
#define SIZED(name, Record, use, operation)                                                  \
    CNA_STATUS name(const char* device, CNA_UINT32* count, CNA_UINT32* size, Record* data) { \
        return FORWARD(use, operation, count, size, data);                                   \
    }

// clang-format off
FIXED(cnaNparGetPCIFunctionConfig,        CNA_NPAR_PCI_CFG_T,       Reads,  cv_get_pci_function_config)
FIXED(cnaNparGetNparConfig,               CNA_NPAR_CFG_T,           Reads,  cv_get_npar_config)
FIXED(cnaNparSetNparConfig,               CNA_NPAR_CFG_T,           Writes, cv_set_npar_config)
FIXED(cnaNparGetESwitchConfig,            CNA_NPAR_ESW_CFG_T,       Reads,  cv_get_eswitch_config)
FIXED(cnaNparSetESwitchConfig,            CNA_NPAR_ESW_CFG_T,       Writes, cv_set_eswitch_config)
FIXED(cnaNparGetPortMirrorConfig,         CNA_NPAR_PM_T,            Reads,  cv_get_port_mirror_config)
FIXED(cnaNparSetPortMirrorConfig,         CNA_NPAR_PM_T,            Writes, cv_set_port_mirror_config)
FIXED(cnaNparGetInterfaceVersion,         CNA_NPAR_IFVERS_T,        Reads,  cv_get_interface_version)
FIXED(cnaNparGetESwitchVPortStats,        CNA_NPAR_ESW_PSTATS_T,    Reads,  cv_get_eswitch_vport_stats)
FIXED(cnaNparGetESwitchGLBStats,          CNA_NPAR_ESW_GLB_STATS_T, Reads,  cv_get_eswitch_glb_stats)
SIZED(cnaNparGetPCIFunctionConfig_V2,     CNA_NPAR_PCI_CFG_V2,      Reads,  cv_get_pci_function_config_v2)
SIZED(cnaNparGetNparConfig_V2,            CNA_NPAR_CFG_V2,          Reads,  cv_get_npar_config_v2)
SIZED(cnaNparSetNparConfig_V2,            CNA_NPAR_CFG_V2,          Writes, cv_set_npar_config_v2)
SIZED(cnaNparGetESwitchConfig_V2,         CNA_NPAR_ESW_CFG_T_V2,    Reads,  cv_get_eswitch_config_v2)
SIZED(cnaNparSetESwitchConfig_V2,         CNA_NPAR_ESW_CFG_T_V2,    Writes, cv_set_eswitch_config_v2)
SIZED(cnaNparGetESwitchVPortStats_V2,     CNA_NPAR_STATS_V2,        Reads,  cv_get_eswitch_vport_stats_v2)
SIZED(cnaNparGetESwitchGLBStats_V2,       CNA_NPAR_STATS_V2,        Reads,  cv_get_eswitch_glb_stats_v2)
SIZED(cnaNparR7VReadActiveNparRegion_V2,  void,                     Reads,  cv_r7v_read_active_npar_region_v2)
SIZED(cnaNparR7VWriteActiveNparRegion_V2, CNA_NPAR_ROM_SETTINGS_T,  Writes, cv_r7v_write_active_npar_region_v2)
// clang-format on

CNA_STATUS cnaNparR7VReadActiveNparRegion(const char* device, CNA_UINT32 size, void* buffer) {
    return FORWARD(Reads, cv_r7v_read_active_npar_region, size, buffer);
}

CNA_STATUS cnaNparR7VWriteActiveNparRegion(const char* device, CNA_UINT32 size,
                                           CNA_NPAR_ROM_SETTINGS_T* blocks) {
    return FORWARD(Writes, cv_r7v_write_active_npar_region, size, blocks);
}

CNA_STATUS cnaNparGetFeatureExclusivityMask(const char* device, CNA_UINT32* mask) {
    if (!cleared(mask)) return CNA_STATUS_BAD_PARAMETER;
    return FORWARD(Reads, cv_npar_get_feature_exclusivity_mask, *mask);
}

CNA_STATUS cnaNparGetPCIFunctionCapabilityMasks(const char* device, CNA_UINT32* masks, CNA_UINT32* size) {
    if (size && (masks || *size == 0)) {
        if (masks) std::memset(masks, 0, *size);
        return FORWARD(Reads, cv_npar_get_func_cap_mask_array, *size, masks);
    }
    LOG_ERROR("cnaNparGetPCIFunctionCapabilityMasks: invalid param\n");
    return CNA_STATUS_BAD_PARAMETER;
}

CNA_STATUS cnaNparGetPCIBusID(const char* device, char* busid) {
    if (!busid) return CNA_STATUS_BAD_PARAMETER;
    std::string text;
    const CNA_STATUS status = FORWARD(Reads, cv_npar_get_pci_busid, text);
    if (!status) safeStrCpy(busid, text, kBusIdSize);
    return status;
}

CNA_STATUS cnaNparGetCamRamMacAddr(const char* device, void* list) {
    if (!list) return CNA_STATUS_BAD_PARAMETER;
    nic::MacList macs;
    const CNA_STATUS status = FORWARD(Reads, cv_npar_get_camram_macaddr, macs);
    if (!status) std::ranges::copy(macs, static_cast<base::Mac*>(list));
    return status;
}

CNA_STATUS cnaNparGetSerialID(const char* device, char* serial) {
    return when_given(device && serial, [&] {
        std::string text;
        const CNA_STATUS status = get_npar_serial(device, text);
        if (!status) safeStrCpy(serial, text, kSerialSize);
        return status;
    });
}

CNA_STATUS cnaNparGetFeatureMask(const char* device, CNA_UINT32* mask) {
    return when_given(device && cleared(mask), [&] { return get_npar_feature_mask(device, *mask); });
}

CNA_STATUS cnaNparGetBoardInfo(const char* device, CNA_UINT32 size, CNA_NPAR_BOARD_INFO_T* info) {
    return when_given(device && info, [&] {
        return get_npar_board_info(device, {reinterpret_cast<u8*>(info), size});
    });
}

CNA_STATUS cnaNparGetMgmtFunc(char* list, int* port, CNA_UINT32* count) {
    return when_given(list && count, [&] {
        nic::InterfaceList names;
        *count = 0;
        if (CNA_STATUS status = get_management_functions(names, port)) return status;
        for (const std::string& name : names)
            safeStrCpy(list + (*count)++ * nic::kInterfaceRowSize, name, nic::kInterfaceRowSize);
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaNparGetPCIFunctionConfigBySerialID(const char* serial, CNA_NPAR_PCI_CFG_T* data) {
    Profile profile(__func__);
    return profile.leave(when_given(serial, [&] {
        nic::InterfaceList names;
        if (CNA_STATUS status = get_management_functions(names)) {
            LOG_ERROR("cnaNparGetPCIFunctionConfigBySerialID: cnaNparGetMgmtFunc() failed with error %u:%s",
                      WITH_TEXT(status));
            return status;
        }
        for (const std::string& name : names) {
            std::string found;
            if (CNA_STATUS status = get_npar_serial(name, found))
                LOG_ERROR(
                    "cnaNparGetPCIFunctionConfigBySerialID: cnaNparGetSerialID(%s) failed with error %u:%s",
                    name.c_str(), WITH_TEXT(status));
            else if (found == serial)
                return cnaNparGetPCIFunctionConfig(name.c_str(), data);
        }
        LOG_INFO("cnaNparGetPCIFunctionConfigBySerialID: SN [%s] not found", serial);
        return CNA_STATUS_NOT_FOUND;
    }));
}

CNA_STATUS cnaGetNPARCount(const CNA_NPAR_PCI_CFG_T* data, CNA_UINT32* count) {
    Profile profile(__func__);
    if (!data || !count) return profile.leave(CNA_STATUS_BAD_PARAMETER);
    *count = static_cast<u32>(
        std::ranges::count(data->func_cfg, kNicFunction, &CNA_NPAR_PCI_FUNC_CFG_T::func_type));
    return profile.leave(CNA_STATUS_OK);
}

CNA_STATUS cnaGetSRIOVStatus(const char* device, CNA_UINT32* enabled, CNA_UINT64*) {
    bool on = false;
    const CNA_STATUS status = enabled ? FORWARD(Reads, cv_check_sriov_status, on) : CNA_STATUS_BAD_PARAMETER;
    if (!status) *enabled = on;
    return status;
}

CNA_STATUS cnaNparGetAPIFeatures(CNA_NPAR_API_FEATURES* mask) {
    return when_given(cleared(mask), [&] {
        return npar_call("cnaNparGetAPIFeatures", "npar_nic_get_api_features", "",
                         Writes,  // it insists on the mutex, too
                         [&] { return nic::npar_nic_get_api_features(mask); });
    });
}

CNA_STATUS cnaNparSetAPIFeatures(CNA_NPAR_API_FEATURES mask) {
    return exported([&] {
        return npar_call("cnaNparSetAPIFeatures", "npar_nic_set_api_features", "", Writes,
                         [&] { return nic::npar_nic_set_api_features(mask); });
    });
}

CNA_STATUS cnaNparGetAdapterCapabilities() { return Profile(__func__).leave(CNA_STATUS_NOT_SUPPORTED); }
