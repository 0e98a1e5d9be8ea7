#include "iscsimgr/network/dcbx_settings.h"

#include "base/dcbx.h"
#include "base/soundness.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/route/flash_regions.h"
#include "nicmgr/bridging.h"

namespace iscsi {

namespace {
using base::dcbx::Settings;

Family family_of(const Slot& port) { return converged_function(traits_of(port.hbaModel).device).family; }

// Calls `pair` with each member of the record and the setting that it shows.
template <typename Config, typename Stored, typename Pair>
void for_each_setting(Config& config, Stored& stored, Pair pair) {
    pair(config.IsDCBXEnabled, stored.enabled);
    pair(config.IsWilling, stored.willing);
    pair(config.IsIEEEDCBXEnabled, stored.ieee_enabled);
    pair(config.ETSConfigWilling, stored.ets_willing);
    pair(config.PFCConfigWilling, stored.pfc_willing);
    pair(config.MakeRecommendation, stored.make_recommendation);
    pair(config.Port_Pause_Type, stored.pause_type);
    pair(config.LAN_Bandwidth_Percentage, stored.lan_percent);
    pair(config.SAN_Bandwidth_Percentage, stored.san_percent);
    pair(config.LAN_BW_to_SAN, stored.lan_to_san);
    pair(config.SAN_BW_to_LAN, stored.san_to_lan);
    pair(config.FCoE_Priority_CoS, stored.storage_class);
    pair(config.PriorityTXMode, stored.strict_priority);
    pair(config.CEEFCoEEnableMask, stored.cee_fcoe_mask);
    pair(config.CEEPFCEnableMask, stored.cee_pfc_mask);
    pair(config.CEENumTCPFCs, stored.cee_pfc_classes);
    pair(config.CEEiSCSIEnableMask, stored.cee_iscsi_mask);
    pair(config.IEEEFCoEEnableMask, stored.ieee_fcoe_mask);
    pair(config.IEEEPFCEnableMask, stored.ieee_pfc_mask);
    pair(config.IEEENumTCPFCs, stored.ieee_pfc_classes);
    pair(config.IEEEiSCSIEnableMask, stored.ieee_iscsi_mask);
    for (u32 i = 0; i < 8; ++i) {
        pair(config.GroupPercentages[i], stored.group_percent[i]);
        pair(config.IEEEPriorityTC[i], stored.ieee_class_of_priority[i]);
        pair(config.IEEETCBandwidth[i], stored.ieee_class_percent[i]);
        pair(config.IEEETCTSA[i], stored.ieee_class_algorithm[i]);
    }
}

void trace_settings(const Settings& s, Family family) {
    constexpr const char* kMasks =
        "%s DCBx - FCoE Enabled Bit Mask=0x%.2x; PFC Enabled Bit Mask=0x%.2x; Num TC PFCs=%d; iSCSI Enabled "
        "Bit "
        "Mask=0x%.2x\n";
    if (family == Family::R7V) return;
    for (u32 i = 0; i < 8; ++i)
        TRACE(kDetails, "frGetDCBXConfig() COSPriorityGroup[%u]=%u\n", i, s.group_of_class[i]);
    if (family != Family::Breska) return;
    TRACE(kDetails, kMasks, "CEE", s.cee_fcoe_mask, s.cee_pfc_mask, s.cee_pfc_classes, s.cee_iscsi_mask);
    TRACE(kDetails, "IEEE DCBx Enabled=%d; Make Recommend=%d; PFC ConfigWilling=%d; ETS Config Willing=%d\n",
          s.ieee_enabled, s.make_recommendation, s.pfc_willing, s.ets_willing);
    TRACE(kDetails, kMasks, "IEEE", s.ieee_fcoe_mask, s.ieee_pfc_mask, s.ieee_pfc_classes, s.ieee_iscsi_mask);
    for (u32 i = 0; i < 8; ++i)
        TRACE(kDetails, "IEEE Traffic Class for Priority %d=%d\n", i, s.ieee_class_of_priority[i]);
    for (u32 i = 0; i < 8; ++i)
        TRACE(kDetails, "IEEE Traffic Class %d: Bandwidth=%d; TSA Assignment=%d\n", i,
              s.ieee_class_percent[i], s.ieee_class_algorithm[i]);
}

struct Region {
    u32 code = 0;
    std::vector<u8> data;
};

Status read_region(Slot& port, Region& region, const char* caller) {
    FlashLayoutTableEntry place;
    if (Status status = cvutil_GetDCBXPortRegion(port, place)) return status;
    region = {place.region_code, std::vector<u8>(place.size)};
    if (Status status = cvutil_GetFlashInRegion(port, region.code, region.data))
        return FAIL(status, kWarnings,
                    "cvutil_GetDCBXFlashConfig() : cvutil_GetFlashRegion(0x%x) failed with error %u\n",
                    region.code, status);
    if (region.data.size() < base::dcbx::kRegionSize)
        return FAIL(ISCSI_PASSTHRU_FAILED, kWarnings,
                    "%s() : frGetFlashRegion(0x%x) failed - buf too small %zu bytes\n", caller, region.code,
                    region.data.size());
    return ISCSI_OK;
}

Status replace_region(Slot& port, const Region& old, const Region& region) {
    if (base::is_erased(old.data))  // the rest of the region would look like settings, too
        return FAIL(ISCSI_INVALID_INIT_DATA, kErrors,
                    "frSetDCBXConfig: region 0x%x is erased, and stays as it is. SDSetDataPassthru loads a "
                    "saved copy.\n",
                    region.code);
    const Status status = replace(region_place(port, region.code), old.data, region.data);
    if (status == ISCSI_OK) return status;
    if (family_of(port) == Family::R7V)
        return FAIL(ISCSI_PASSTHRU_FAILED, kErrors,
                    "frSetDCBXConfig: Error Writing DCBX Region( x%X, %zubytes  ) failed with error %u\n",
                    region.code, region.data.size(), status);
    return FAIL(status, kErrors,
                "frSetDCBXConfig: cv_r7v_write_flash_region( x%X, %zubytes  ) failed with error %u\n",
                region.code, region.data.size(), status);
}
}  // namespace

Status cvutil_GetDCBXFlashConfig(Slot& port, DcbxConfig& config) {
    config = {};
    Region region;
    const Status status = read_region(port, region, "frGetDCBXConfig");
    if (status == ISCSI_OK) {
        const Settings stored = base::dcbx::read(region.data, family_of(port));
        trace_settings(stored, family_of(port));
        for_each_setting(config, stored,
                         []<typename T>(T& shown, u32 value) { shown = static_cast<T>(value); });
        config.SAN_Priority_CoS = base::dcbx::kSanPriorityClass;
    }
    TRACE(kDetails, "Exit: cvutil_GetDCBXFlashConfig, rc=0x%x\n", status);
    return status;
}

Status cvutil_SetDCBXFlashConfig(Slot& port, const DcbxConfig& config) {
    const u64 shares = u64{config.SAN_Bandwidth_Percentage} + config.LAN_Bandwidth_Percentage;
    if (family_of(port) == Family::R7V && shares != 100 && shares != 0)
        return FAIL(ISCSI_INVALID_PARAMETER, kDetails,
                    "Exit: cvutil_SetDCBXFlashConfig, Invalid Input Data BW Total, rc=0x%x\n",
                    ISCSI_INVALID_PARAMETER);
    Settings wanted;
    for_each_setting(config, wanted, [](u32 given, u32& value) { value = given; });

    Region old;
    Status status = read_region(port, old, "frSetDCBXConfig");
    Region region = old;
    if (status == ISCSI_OK && base::dcbx::merge(region.data, family_of(port), wanted))
        status = replace_region(port, old, region);
    TRACE(kDetails, "Exit: cvutil_SetDCBXFlashConfig, rc=0x%x\n", status);
    return status;
}

Status get_bandwidth(Slot& port, CNA_BANDWIDTH_CONFIG& bandwidth) {
    bandwidth = {};
    DcbxConfig config;
    if (Status status = cvutil_GetDCBXFlashConfig(port, config)) return status;
    bandwidth.StrictPriority = config.PriorityTXMode != 0;
    bandwidth.FCoEBandwidthPercent = static_cast<u8>(config.SAN_Bandwidth_Percentage);
    bandwidth.FCoEBandwidthRefresh = config.LAN_BW_to_SAN;
    bandwidth.FCoEPriorityList[0] =
        static_cast<u8>(family_of(port) == Family::R7V ? config.SAN_Priority_CoS : config.FCoE_Priority_CoS);
    bandwidth.NICBandwidthPercent = static_cast<u8>(config.LAN_Bandwidth_Percentage);
    bandwidth.NICBandwidthRefresh = config.SAN_BW_to_LAN;
    return ISCSI_OK;
}

}  // namespace iscsi
