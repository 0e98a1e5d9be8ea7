// The settings of a Kallor port that lie in its adapter's flash.
#include "base/mpi_config.h"
#include "base/text.h"
#include "nicmgr/backend/flash_regions.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/sd/functions.h"
#include "nicmgr/backend/sd/ports.h"
#include "nicmgr/backend/sd/settings.h"
#include "nicmgr/chip/regions.h"
#include "nicmgr/ground/access_mutex.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/properties.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace mpi = base::mpi;

namespace {
CNA_STATUS read_region(const char* caller, Port& port, u32 code, u64 needed, std::vector<u8>& region) {
    if (CNA_STATUS status = sdGetPortDeviceHandle(port)) {
        LOG_ERROR("%s() - sdGetPortDeviceHandle() failed with error %u:%s", caller, WITH_TEXT(status));
        return status;
    }
    if (CNA_STATUS status = cnaGetFlashRegion(*port.device, code, region)) {
        LOG_ERROR("%s() - cnaGetFlashRegion(0x%x) returned error: %u:%s", caller, code, WITH_TEXT(status));
        return status;
    }
    if (region.size() >= needed) return CNA_STATUS_OK;
    LOG_ERROR("%s() - cnaGetFlashRegion(0x%x) - response buf len (%zu) too small", caller, code,
              region.size());
    return CNA_STATUS_FLASH_READ;
}

// Reads the region, and lets `use` see it and the port's record in it.
template <typename Use>
CNA_STATUS with_record(const char* caller, Port& port, mpi::Record record, Use use) {
    u32 number = 0;
    if (CNA_STATUS status = sdGetPortNo(port, number)) return status;
    std::vector<u8> region;
    if (CNA_STATUS status =
            read_region(caller, port, kRegionMpiConfig, record.offset(number) + record.size, region))
        return status;
    return use(region, *record.in(region, number));
}

template <typename Read>
CNA_STATUS read_config(const char* caller, Port& port, Read read, mpi::Record record = mpi::kPortConfig) {
    return with_record(caller, port, record, [&](const std::vector<u8>&, base::Bytes config) {
        read(config);
        return CNA_STATUS_OK;
    });
}

// Both ports share the region: without the mutex one process would undo another's change.
template <typename Edit>
CNA_STATUS edit_config(const char* caller, Port& port, Edit edit,
                       const char* what = "Port Configuration Param") {
    const WriteLock lock;
    if (!lock) return CNA_STATUS_MUTEX;
    port.confirmed = false;  // it may have moved while we waited
    return with_record(
        caller, port, mpi::kPortConfig, [&](std::vector<u8>& region, base::MutableBytes config) {
            const std::vector<u8> old = region;
            edit(config);
            if (old == region) return CNA_STATUS_OK;
            const u64 length = mpi::getMPIBufLen(region);
            if (region.data() + std::min<u64>(length, region.size()) < config.data() + config.size() ||
                !mpi::updateMPICheckSums(region)) {
                LOG_ERROR("%s() - the sizes in region 0x%x do not fit it", caller, kRegionMpiConfig);
                return CNA_STATUS_FLASH_READ;
            }
            if (nic::check_sound(kRegionMpiConfig, old)) return CNA_STATUS_FLASH_DATA;
            const CNA_STATUS status =
                cnaSetFlashRegion(*port.device, kRegionMpiConfig, base::Bytes(old).first(length),
                                  base::Bytes(region).first(length));
            if (status) LOG_ERROR("Error writing %s changes to Flash: %d:%s", what, WITH_TEXT(status));
            return status;
        });
}

CNA_STATUS get_pause(const char* caller, Port& port, mpi::Pause kind, u32& setting) {
    return read_config(caller, port, [&](base::Bytes config) {
        setting = mpi::PauseConfiguration.get(config) == kind ? CNA_FLOWCONTROL_ON : CNA_FLOWCONTROL_OFF;
    });
}

CNA_STATUS set_pause(const char* caller, Port& port, mpi::Pause kind, u32 setting) {
    return edit_config(caller, port, [&](base::MutableBytes config) {
        if (setting == CNA_FLOWCONTROL_ON || setting == CNA_FLOWCONTROL_OFF)
            mpi::switch_pause(config, kind, setting == CNA_FLOWCONTROL_ON);
    });
}

CNA_STATUS read_fc_names(const FcDevice& device, CNA_FCOE_LINKAGE& linkage) {
    DEVICENODEPROPERTY node{};
    DEVICEPORTPROPERTY port{};
    if (u32 status = sdSDGetHbaDeviceNodeProperty(device.handle(), &node)) {
        LOG_ERROR("Error reading Device Node data: %d:%s", WITH_FC_TEXT(status));
        return CNA_STATUS_FLASH_READ;
    }
    if (u32 status = sdSDGetHbaDevicePortProperty(device.handle(), 0, &port)) {
        LOG_ERROR("Error reading Device Port data: %d:%s", WITH_FC_TEXT(status));
        return CNA_STATUS_FLASH_READ;
    }
    linkage.FCNodeWWN = address_at<CNA_WWN>(node.WWN);
    linkage.FCPortWWN = address_at<CNA_WWN>(port.WWN);
    linkage.FCAddr = address_at<CNA_FCADDR>(port.PortID);
    return CNA_STATUS_OK;
}
}  // namespace

CNA_STATUS sdGetFlowControl(Port& port, u32& setting) {
    return get_pause(__func__, port, mpi::kLinkPause, setting);
}
CNA_STATUS sdSetFlowControl(Port& port, u32 setting, int) {
    return set_pause(__func__, port, mpi::kLinkPause, setting);
}
CNA_STATUS sdGetPriorityFlowControl(Port& port, u32& setting) {
    return get_pause(__func__, port, mpi::kPriorityPause, setting);
}
CNA_STATUS sdSetPriorityFlowControl(Port& port, u32 setting, int) {
    return set_pause(__func__, port, mpi::kPriorityPause, setting);
}

CNA_STATUS sdGetDCBXEnabled(Port& port, CNA_BOOLEAN& enabled) {
    return read_config(__func__, port, [&](base::Bytes config) { enabled = mpi::DCBXEnable.get(config); });
}

CNA_STATUS sdSetDCBXEnabled(Port& port, int enabled, int) {
    return edit_config(__func__, port,
                       [&](base::MutableBytes config) { mpi::DCBXEnable.set(config, enabled != 0); });
}

CNA_STATUS sdGetDCBXFlashParams(Port& port, DcbxFlashRecord& record) {
    return read_config(
        __func__, port, [&](base::Bytes stored) { base::store_bytes(record, 0, stored); }, mpi::kDcbxConfig);
}

CNA_STATUS sdGetFCTrafficCOS(Port& port, u8& service_class) {
    return read_config(__func__, port, [&](base::Bytes config) { service_class = mpi::fcoe_class(config); });
}

CNA_STATUS sdSetFCTrafficCOS(Port& port, int service_class, int) {
    return edit_config(
        __func__, port,
        [&](base::MutableBytes config) { mpi::set_fcoe_class(config, static_cast<u32>(service_class)); },
        "PortConfig");
}

CNA_STATUS sdGetBandwidthConfig(Port& port, CNA_BANDWIDTH_CONFIG& bandwidth) {
    return read_config(__func__, port, [&](base::Bytes config) {
        bandwidth.StrictPriority = mpi::FCoEStrictPriMode.get(config);
        bandwidth.FCoEStrictCOS = mpi::FCoEStrictPriCos.get(config);
        bandwidth.FCoEBandwidthPercent = mpi::FCoEPctLinkBW.get(config);
        bandwidth.FCoEBandwidthRefresh = mpi::FCoEBandwidthRefresh.get(config);
        bandwidth.NICBandwidthRefresh = mpi::NicBandwidthRefresh.get(config);
    });
}

CNA_STATUS sdSetBandwidthConfig(Port& port, CNA_BANDWIDTH_CONFIG bandwidth, int) {
    return edit_config(__func__, port, [&](base::MutableBytes config) {
        mpi::FCoEStrictPriMode.set(config, bandwidth.StrictPriority != 0);
        mpi::FCoEStrictPriCos.set(config, bandwidth.FCoEStrictCOS);
        mpi::FCoEPctLinkBW.set(config, bandwidth.FCoEBandwidthPercent);
        mpi::FCoEBandwidthRefresh.set(config, bandwidth.FCoEBandwidthRefresh != 0);
        mpi::NicBandwidthRefresh.set(config, bandwidth.NICBandwidthRefresh != 0);
    });
}

CNA_STATUS sdGetMPIFWVersion(Port& port, std::string& version) {
    constexpr u32 kVersion = 17;
    std::vector<u8> firmware;
    if (CNA_STATUS status = read_region(__func__, port, kRegionMpiFirmware, kVersion + 3, firmware))
        return status;
    version = base::format("%u.%u.%u", firmware[kVersion], firmware[kVersion + 1], firmware[kVersion + 2]);
    LOG_DEBUG("sdGetMPIFWVersion() - %s", version.c_str());
    return CNA_STATUS_OK;
}

CNA_STATUS getDeviceFCoELinkInfo(const FcDevice& device, u32 port, CNA_FCOE_LINKAGE& linkage) {
    std::vector<u8> region;
    CNA_STATUS status = cnaGetFlashRegion(device, kRegionMpiConfig, region);
    const auto config = mpi::kPortConfig.in(region, port);
    if (!status && !config) status = CNA_STATUS_FLASH_READ;
    if (status) {
        LOG_ERROR("Error reading FCoE Port Linkage Config data from Flash: %u:%s", WITH_TEXT(status));
        return status;
    }
    linkage.COS = mpi::CoSTagsInFCoEFIFO.get(*config);
    linkage.IsTagged = CNA_TRUE;
    return CNA_STATUS_OK;
}

CNA_STATUS sdGetFCoELinkage(Port& port, CNA_FCOE_LINKAGE& linkage) {
    if (CNA_STATUS status = sdGetPortDeviceHandle(port)) {
        LOG_ERROR("sdGetPortDeviceHandle() failed with error %u:%s", WITH_TEXT(status));
        return status;
    }
    const CachedPort record = cnaIsCacheDataMode() ? FindCacheCNAPortByCNAPortHandle(port) : nullptr;
    // A function that was silent at the refresh may answer by now; else the flash has the names.
    const bool answered = record && !record->isReconstructedFCoEPort;
    const CNA_STATUS status = answered ? CNA_STATUS_OK : sdGetOwnFunction(port);
    if (record && (answered || status)) {
        linkage = record->flash_ports[record->PortNumber != 0].linkage;
        return CNA_STATUS_OK;
    }
    if (status) return status;
    FcoeNames names;
    if (CNA_STATUS status = read_fc_names(*port.device, linkage)) return status;
    if (CNA_STATUS status = getDeviceFCoELinkInfo(*port.device, port.devicePortNo, linkage)) {
        LOG_ERROR("Error reading Port Config data from Flash: %u:%s", WITH_TEXT(status));
        return status;
    }
    if (CNA_STATUS status = read_fcoe_names(*port.device, port.devicePortNo, names)) return status;
    linkage.MACAddr = names.address;
    const std::string key =
        base::format("adapter.wwnn.%s.wwpn.%s.name", property_text(linkage.FCNodeWWN).c_str(),
                     property_text(linkage.FCPortWWN).c_str());
    if (cnaDemoGet(cnaDemoOpen(), key, linkage.Alias)) LOG_WARNING("Alias Data not found");
    return CNA_STATUS_OK;
}
