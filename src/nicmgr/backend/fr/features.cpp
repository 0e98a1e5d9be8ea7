#include "nicmgr/backend/fr/features.h"

#include "nicmgr/backend/fr/parameters.h"
#include "nicmgr/backend/npar_call.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/nic_calls.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/interfaces.h"

namespace {
constexpr i32 kAnyCaptureMask = 0xFFFF;

struct Partitioning {
    bool is_partitioned;
    u32 feature_mask;
};

// Nothing when it cannot be told.
std::optional<Partitioning> frCheckNparCapbility(const Port& port) {
    Profile profile(__func__);
    u32 mask = 0;
    nic::InterfaceList functions;
    CNA_STATUS status = get_npar_feature_mask(port.netCfgGuid, mask);
    if (status || get_management_functions(functions)) return std::nullopt;
    for (const std::string& function : functions)
        if (std::string serial; !(status = get_npar_serial(function, serial)) && serial == port.serialNo)
            return Partitioning{true, mask};
    LOG_INFO("npar mgmt function is not present for : SN (%s)", port.serialNo.c_str());
    return status ? std::nullopt : std::optional(Partitioning{false, mask});
}

bool is_capture_mask(i32 mask) { return mask >= 3 && mask <= 255 && (mask & (mask + 1)) == 0; }
}  // namespace

CNA_STATUS frGetMTUCaps(Port&, CNA_PROPERTY_CAPS& caps) {
    offer(caps, CNA_CAPS_RANGE, {});
    caps.min = 68;
    caps.max = 9600;
    return CNA_STATUS_OK;
}

CNA_STATUS frGetLargeSendOffloadCaps(Port&, CNA_PROPERTY_CAPS& caps) {
    return offer(caps, CNA_CAPS_BITS, std::array<u32, 2>{0, CNA_LSO_IPV4});
}

CNA_STATUS frGetReceiveBufferCountCaps(Port& port, CNA_PROPERTY_CAPS& caps) {
    constexpr u32 kPartitionFeature = 0x2, kChoicesOfAPartition = 6;
    const auto npar = frCheckNparCapbility(port);
    const bool is_partition = npar && npar->is_partitioned && npar->feature_mask & kPartitionFeature;
    return offer(caps, CNA_CAPS_LIST,
                 {kReceiveCounts, is_partition ? kChoicesOfAPartition : std::size(kReceiveCounts)});
}

CNA_STATUS frGetChecksumOffloadCapabilities(Port&, CNA_TOE_CAPABILITIES& caps) {
    constexpr u32 kValues[] = {CNA_TOE_DISABLE, CNA_TOE_RX_ENABLE, CNA_TOE_TX_ENABLE, CNA_TOE_RX_TX_ENABLE};
    caps = {};
    list_values(kValues, caps.IPv4OffloadValues, caps.IPv4OffloadValueCnt);
    return CNA_STATUS_OK;
}

CNA_STATUS frGetFlowControlCapabilities(Port& port, CNA_FLOWCONTROL_CAPABILITIES& caps) {
    static constexpr u32 kOfR7V[] = {CNA_FLOWCONTROL_RX, CNA_FLOWCONTROL_ON},
                         kOfOthers[] = {CNA_FLOWCONTROL_OFF, CNA_FLOWCONTROL_RX, CNA_FLOWCONTROL_TX,
                                        CNA_FLOWCONTROL_ON};
    caps = {};
    list_values(isR7VDevice(port.deviceID) ? std::span<const u32>(kOfR7V) : kOfOthers,
                caps.GenericFlowControlValues, caps.GenericFlowControlValueCnt);
    return CNA_STATUS_OK;
}

// Hosts know most of these bits by their values alone.
CNA_STATUS frGetCNAParamSupportInfo(Port& port, CNA_PARAM_SUPPORT& support) {
    u32 wake_modes = 0;
    cnaGetIfSupportsWOL(port.netCfgGuid.c_str(), &wake_modes);
    const u32 mask = 0xD811000 | (wake_modes ? CNA_PARAM_WAKE_ON_LAN : 0);
    const u32 mask2 = 0x2 | (cnaIsCacheDataMode() && port.demoPortIndex <= 1 ? 0x1 : 0);
    support = {mask | CNA_PARAM_IPV4_CHECKSUM, mask | CNA_PARAM_IPV4_CHECKSUM, mask2, mask2};
    if (!isR7VDevice(port.deviceID)) return CNA_STATUS_OK;

    support.SetSupportedMask2 |= 0x4;
    if (const auto npar = frCheckNparCapbility(port); npar && !npar->is_partitioned)
        LOG_DEBUG("Non NPAR Mode so enabling IPV4 check sum offload");
    else
        support.SetSupportedMask = mask;
    return CNA_STATUS_OK;
}

CNA_STATUS frGetSriovPhase2Caps(Port& port, CNA_SRIOV_PHASE2_CAPS& caps) {
    Profile profile(__func__);
    caps = {};
    caps.GetPfInfo = caps.GetVfInfo = caps.GetVportInfo = caps.SetVfBandwidth = caps.SetVFMacaddr =
        caps.SetVfAntiMacSpoof = caps.SetVfPortVlanId = caps.SetVfCount = !isR7VDevice(port.deviceID);
    return CNA_STATUS_OK;
}

CNA_STATUS frGetMiniDumpPhase2Caps(Port& port, CNA_MINIDUMP_PHASE2_CAPS& caps) {
    Profile profile(__func__);
    caps = {};
    caps.get_dump_capture_mask = caps.set_dump_capture_mask = caps.get_dump_state = caps.set_dump_state =
        isBreskaDevice(port.deviceID);
    return CNA_STATUS_OK;
}

CNA_STATUS frGetWOLConfig(Port& port, CNA_WAKEONLAN_CFG& config) {
    Profile profile(__func__);
    bool on = false;
    const CNA_STATUS status = ASK_DRIVER(Use::Reads, port, cv_check_wol_status, on);
    config = {};
    config.Enabled = on;
    return status;
}

CNA_STATUS frSetWOLConfig(Port& port, CNA_WAKEONLAN_CFG config, int) {
    Profile profile(__func__);
    return ASK_DRIVER(Use::Writes, port, cv_change_wol_status, config.Enabled != 0);
}

CNA_STATUS frSetPXEEnabled(Port& port, int enabled, int) {
    Profile profile(__func__);
    return ASK_DRIVER(Use::Writes, port, cv_change_pxe_status, enabled != 0);
}

CNA_STATUS frSetParityControl(Port& port, u32 setting, int) {
    return ASK_DRIVER(Use::Writes, port, cv_change_parity_control_field, setting);
}

CNA_STATUS frGetPXEEnabled(Port& port, CNA_BOOLEAN& enabled) {
    Profile profile(__func__);
    bool on = false;
    const CNA_STATUS status = ASK_DRIVER(Use::Reads, port, cv_check_pxe_status, on);
    enabled = on;
    return status;
}

CNA_STATUS frGetParityInfo(Port& port, CNA_PORT_PARITY& info) {
    Profile profile(__func__);
    info = {};
    u32 setting = 0, errors = 0;
    if (CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_check_parity_control_field, setting, errors))
        return status;
    info.ErrorCount = errors;
    if (setting <= CVTOOLS_PARITY_ALL)
        info.ControlSetting = setting;
    else
        LOG_WARNING("frGetParityInfo: cv_check_parity_control_field(%s) returned unexpected setting: %d",
                    port.netCfgGuid.c_str(), setting);
    return CNA_STATUS_OK;
}

CNA_STATUS frGetPortBeaconStatus(Port& port, u32& beacon) {
    u32 state = 0;
    const CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_get_beacon_state, state);
    if (!status && state <= 1) beacon = state ? CNA_BEACON_ON : CNA_BEACON_OFF;
    return status;
}

CNA_STATUS frSetPortBeaconStatus(Port& port, u32 beacon, int) {
    return ASK_DRIVER(Use::Asks, port, cv_beacon_test, beacon == CNA_BEACON_ON);
}

CNA_STATUS frGetBoardTemperature(Port& port, u32& temperature) {
    return ASK_DRIVER(Use::Asks, port, cv_get_temperature, temperature);
}

CNA_STATUS frGetFwMiniDumpState(Port& port, u32& state) {
    Profile profile(__func__);
    return ASK_DRIVER(Use::Asks, port, cv_get_fw_mini_dump_state, state);
}

CNA_STATUS frSetFwMiniDumpState(Port& port, u32 state, int) {
    Profile profile(__func__);
    return ASK_DRIVER(Use::Asks, port, cv_set_fw_mini_dump_state, state);
}

CNA_STATUS frGetFwMiniDumpCaptureMask(Port& port, i32& mask) {
    i32 read = 0;
    const CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_get_fw_mini_dump_capture_mask, read);
    if (!status) mask = is_capture_mask(read) ? read : kAnyCaptureMask;
    return status;
}

CNA_STATUS frSetFwMiniDumpCaptureMask(Port& port, i32 mask, int) {
    if (!is_capture_mask(mask) && mask != kAnyCaptureMask) return CNA_STATUS_OUT_OF_RANGE;
    return ASK_DRIVER(Use::Asks, port, cv_set_fw_mini_dump_capture_mask, mask);
}
