#include "nicmgr/backend/fr/bridging.h"

#include "base/dcbx.h"
#include "nicmgr/backend/flash_regions.h"
#include "nicmgr/driver/queries.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/nic_calls.h"

namespace {
Family family_of(const Port& port) {
    return isR7VDevice(port.deviceID)      ? Family::R7V
           : isOrvellDevice(port.deviceID) ? Family::Orvell
           : isBreskaDevice(port.deviceID) ? Family::Breska
                                           : Family::None;
}

void fill(CNA_DCBX_PORT_CONFIG& config, const base::dcbx::Settings& stored) {
    config.IsDCBXEnabled = stored.enabled != 0;
    config.IsWilling = stored.willing != 0;
    config.Port_Pause_Type = stored.pause_type;
    config.SAN_Priority_CoS = base::dcbx::kSanPriorityClass;
    config.LAN_Bandwidth_Percentage = stored.lan_percent;
    config.SAN_Bandwidth_Percentage = stored.san_percent <= 100 ? stored.san_percent : 0;
    config.LAN_BW_to_SAN = stored.lan_to_san != 0;
    config.SAN_BW_to_LAN = stored.san_to_lan != 0;
    std::ranges::copy(stored.group_percent, config.GroupPercentages);
    config.FCoE_Priority_CoS = stored.storage_class;
    config.PriorityTXMode = stored.strict_priority;
    config.IsIEEEDCBXEnabled = stored.ieee_enabled != 0;
    config.ETSConfigWilling = stored.ets_willing != 0;
    config.PFCConfigWilling = stored.pfc_willing != 0;
    config.MakeRecommendation = stored.make_recommendation != 0;
}

CNA_STATUS read_config(const Port& port, CNA_DCBX_PORT_CONFIG& config) {
    const Family family = family_of(port);
    if (family == Family::None) return CNA_STATUS_OK;
    const u32 code = base::dcbx::region_of(family, port.devicePortNo);
    std::vector<u8> region;
    if (CNA_STATUS status = frGetFlashRegion(port.netCfgGuid, code, region)) {
        LOG_ERROR("frGetDCBXConfig() : frGetFlashRegion(0x%x) failed with error %u", code, status);
        return status;
    }
    if (region.size() < base::dcbx::kRegionSize) {
        LOG_ERROR("frGetDCBXConfig() : frGetFlashRegion(0x%x) failed - buf too small %zu bytes", code,
                  region.size());
        return CNA_STATUS_FLASH_READ;
    }
    const base::dcbx::Settings stored = base::dcbx::read(region, family);
    for (u32 i = 0; i < 8 && family != Family::R7V; ++i)
        LOG_DEBUG("frGetDCBXConfig() COSPriorityGroup[%u]=%u", i, stored.group_of_class[i]);
    fill(config, stored);
    return CNA_STATUS_OK;
}

// One of the three views: the firmware's mailboxes 2 to 9, then a word for each application.
CNA_TLV_PARAMS frParseDCBXParams(base::Bytes view) {
    constexpr u32 kFlags = 0, kPauseBits = 7, kGroupIds = 8, kBandwidths = 16, kAlgorithms = 24,
                  kApplications = 32;
    Profile profile(__func__);
    CNA_TLV_PARAMS params{};
    params.AreTLVsValid = base::load_u8(view, kFlags) >> 1 & 1;
    for (u8 i = 0; i < 8; ++i) {
        CNA_TLV_PRIORITY& priority = params.Priorities[i];
        priority.Priority = i;
        priority.EnablePFC = base::load_u8(view, kPauseBits) >> i & 1;
        priority.GroupID = base::load_u8(view, kGroupIds + i);
        if (priority.GroupID < 8) params.Groups[priority.GroupID].PriorityBits |= 1 << i;

        CNA_TLV_PRIORITY_GROUP& group = params.Groups[i];
        group.GroupID = i;
        group.Bandwidth = base::load_u8(view, kBandwidths + i);
        group.SelectionAlg = base::load_u8(view, kAlgorithms + i);

        CNA_TLV_APPLICATION& app = params.app[i];
        const u32 word = kApplications + 4 * i;
        app.SelectorField = base::load_u8(view, word);
        app.AppProtocolID = base::load_le16(view, word + 1);
        app.UserPriority8021Q = base::load_u8(view, word + 3);
        LOG_DEBUG("tlvParams->app[%d].SelectorField [0x%X]", i, app.SelectorField);
        LOG_DEBUG("tlvParams->app[%d].AppProtocolID [0x%X]", i, app.AppProtocolID);
        LOG_DEBUG("tlvParams->app[%d].UserPriority8021Q [0x%X]", i, app.UserPriority8021Q);
    }
    return params;
}
}  // namespace

CNA_STATUS frGetDCBXCapabilities(Port& port, CNA_DCBX_CAPABILITIES& caps) {
    Profile profile(__func__);
    std::memset(&caps, 0, offsetof(CNA_DCBX_CAPABILITIES, reserved1));
    caps.GetDCBXEnabled = caps.GetDCBXConfig = port.deviceID != kR7Nic && family_of(port) != Family::None;
    caps.DCBXConfigIeeeExt = family_of(port) == Family::Breska;
    return CNA_STATUS_OK;
}

CNA_STATUS frGetDCBXConfig(Port& port, CNA_DCBX_PORT_CONFIG& config) {
    Profile profile(__func__);
    return with_interface(Use::Reads, port, [&] { return read_config(port, config); });
}

CNA_STATUS frGetDCBXEnabled(Port& port, CNA_BOOLEAN& enabled) {
    CNA_DCBX_PORT_CONFIG config{};
    const CNA_STATUS status = frGetDCBXConfig(port, config);
    enabled = config.IsDCBXEnabled;
    return status;
}

CNA_STATUS frGetBandwidthConfig(Port& port, CNA_BANDWIDTH_CONFIG& bandwidth) {
    Profile profile(__func__);
    bandwidth = {};
    CNA_DCBX_PORT_CONFIG config{};
    if (CNA_STATUS status = frGetDCBXConfig(port, config)) return status;
    bandwidth.StrictPriority = config.PriorityTXMode != 0;
    bandwidth.FCoEBandwidthPercent = static_cast<u8>(config.SAN_Bandwidth_Percentage);
    bandwidth.FCoEBandwidthRefresh = config.LAN_BW_to_SAN;
    bandwidth.FCoEPriorityList[0] = static_cast<u8>(
        family_of(port) == Family::Orvell ? config.FCoE_Priority_CoS : config.SAN_Priority_CoS);
    bandwidth.NICBandwidthPercent = static_cast<u8>(config.LAN_Bandwidth_Percentage);
    bandwidth.NICBandwidthRefresh = config.SAN_BW_to_LAN;
    return CNA_STATUS_OK;
}

CNA_DCBX_TLV parse_dcbx_reply(base::Bytes reply) {
    enum View { kLocal, kOperational, kRemote };
    constexpr u32 kFirstView = 4, kViewSize = 64;
    auto view = [&](View which) {
        return frParseDCBXParams(
            base::part(reply, kFirstView + which * kViewSize, kViewSize).value_or(base::Bytes()));
    };
    return {.Current = view(kOperational), .Remote = view(kRemote), .Local = view(kLocal)};
}

CNA_STATUS frGetDCBXTLVParams(Port& port, CNA_DCBX_TLV& params) {
    Profile profile(__func__);
    if (family_of(port) != Family::Orvell && family_of(port) != Family::Breska)
        return CNA_STATUS_NOT_SUPPORTED;
    u8 reply[kDcbxSize] = {};
    u32 size = sizeof reply;
    const CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_get_dcbx_tlv_v2, reply, size);
    if (!status) params = parse_dcbx_reply(reply);
    return status;
}

CNA_STATUS frGetRawDCBXTLVParams(Port& port, u8* buffer, u32& size) {
    Profile profile(__func__);
    const CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_get_dcbx_tlv_v2, buffer, size);
    return status == CNA_STATUS_DRIVER_BUFFER ? CNA_STATUS_BUFFER_TOO_SMALL : status;
}
