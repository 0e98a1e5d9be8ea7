// Discovery through the FC library.
#include "nicmgr/backend/sd/functions.h"
#include "nicmgr/backend/sd/settings.h"
#include "nicmgr/cache/adapter_facts.h"
#include "nicmgr/cache/discovery.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/trace.h"
#include "nicmgr/ground/vpd.h"

namespace {
enum NvramImage { kCurrentNvram = 1, kInitialNvram = 2 };

bool answered(u32 status, const char* call, LogLevel level = LogLevel::Info) {
    if (status) LOG_AT(level, "%s failed (0x%x) (%s)", call, WITH_FC_TEXT(status));
    return !status;
}

bool read_fc_records(CacheCNAPort& record) {
    const u32 handle = record.device->handle();
    CHIPPROPERTY& chip = record.DeviceChipProperty;
    if (!answered(sdSDGetHbaDeviceChipProperty(handle, &chip), "sdSDGetHbaDeviceChipProperty",
                  LogLevel::Error))
        return false;
    LOG_INFO(
        "sdSDGetHbaDeviceChipProperty(h=%d)VendID=0x%x;DevID=0x%x;SubVendID=0x%x;SubSysID=0x%x;PCIBus#=0x%x,"
        "PCISlot=0x%x",
        handle, chip.VendorID, chip.DeviceID, chip.SubVendorID, chip.SubSystemID, chip.PciBusNumber,
        chip.PciSlotNumber);
    if (!answered(sdSDGetHbaDeviceDriverProperty(handle, &record.DeviceDriverProperty),
                  "sdSDGetHbaDeviceDriverProperty") ||
        !answered(sdSDGetHbaDeviceNodeProperty(handle, &record.DeviceNodeProperty),
                  "sdSDGetHbaDeviceNodeProperty"))
        return false;
    base::set_field(record.CnaAdapterProperty.SerialNumber,
                    sdGetNodeSerialNo(*record.device, record.DeviceNodeProperty));
    return answered(sdSDGetHbaDevicePortProperty(handle, 0, &record.DevicePortProperty),
                    "sdSDGetHbaDevicePortProperty");
}

bool read_flash_port(const FcDevice& device, u32 number, FlashPort& port) {
    auto was_read = [](CNA_STATUS status, const char* call) {
        if (status) LOG_INFO("%s (0x%x) (%s)", call, WITH_TEXT(status));
        return !status;
    };
    FlashAddresses addresses;
    FcoeNames names;
    if (!was_read(sdGetDeviceFlashMacAddrs(device, number, addresses), "sdGetDeviceFlashMacAddrs") ||
        !was_read(read_fcoe_names(device, number, names), "getDeviceFCoEPhysMacAddr") ||
        !was_read(getDeviceFCoELinkInfo(device, number, port.linkage), "getDeviceFCoELinkInfo"))
        return false;
    port.address = addresses.permanent;
    port.current_address = addresses.current();
    port.wwn = port.linkage.FCPortWWN = names.wwn;
    port.linkage.MACAddr = names.address;
    return true;
}

// The function is the flash port that has its name.
bool find_own_port(CacheCNAPort& record) {
    for (u32 number = 0; number < 2; ++number) {
        FlashPort& port = record.flash_ports[number];
        if (!read_flash_port(*record.device, number, port)) return false;
        if (!std::ranges::equal(port.wwn.Data, record.DevicePortProperty.WWN)) continue;
        port.linkage.FCNodeWWN = address_at<CNA_WWN>(record.DeviceNodeProperty.WWN);
        port.linkage.FCAddr = address_at<CNA_FCADDR>(record.DevicePortProperty.PortID);
        record.CnaFlashMacAddr = port.address;
        record.CnaCurrentMacAddr = port.current_address;
        record.CnaPortProperties.PhysPortNo = record.CnaPortProperties.FunctionID = record.PortNumber =
            number;
    }
    if (!is_set(record.CnaFlashMacAddr))
        LOG_INFO("LoadFcoeCnaData() - Unable to match WWPN %s to adapter flash - probably virtual - failout",
                 colon_text(record.DevicePortProperty.WWN).c_str());
    return is_set(record.CnaFlashMacAddr);
}

bool read_state(CacheCNAPort& record) {
    const u32 handle = record.device->handle();
    const u32 beacon = sdSDGetBeaconControl(handle, &record.BeaconControlFlags);
    if (base::field_text(record.DeviceNodeProperty.Model).find("23") != std::string::npos)
        answered(beacon, "sdSDGetBeaconControl");
    answered(sdSDGetStatistics(handle, 0, &record.DeviceStatistics), "sdSDGetStatistics");
    return answered(sdSDGetNVRam(handle, 0, kInitialNvram, record.DeviceInitialNVRAM,
                                 sizeof record.DeviceInitialNVRAM),
                    "sdSDGetNVRam") &&
           answered(sdSDGetNVRam(handle, 0, kCurrentNvram, record.DeviceCurrentNVRAM,
                                 sizeof record.DeviceCurrentNVRAM),
                    "sdSDGetNVRam");
}

void read_vpd(const FcDevice& device, CNA_ADAPTER_PROPERTIES& adapter) {
    CNA_VPD_INFO vpd;
    if (CNA_STATUS status = sdGetVPDInfo2(device, vpd))
        return LOG_WARNING("sdGetVPDInfo2() failed with error %d", status);
    const auto fru = checked_fru(vpd_text(vpd, {"FN"}).value_or(""));
    if (!fru) LOG_WARNING("LoadFcoeCnaData() retrieveSpecificVpdField2(FN) invalid data");
    base::set_field(adapter.FRU, fru.value_or(""));
    base::set_field(adapter.FlashVersion,
                    flash_version_text(vpd_text(vpd, {"RM"}).value_or("")).value_or(""));
    base::set_field(adapter.FlashFWVersion, vpd_text(vpd, {"V3"}).value_or(""));
}

CNA_STATUS LoadFcoeCnaData(u32 instance, CacheCNAPort& record) {
    if (u32 status = open_fc_device(instance, record.device)) {
        LOG_ERROR("sdSDOpenDevice( %u ) failed (0x%x) (%s)", instance, WITH_FC_TEXT(status));
        return status == SDM_NOT_FOUND ? CNA_STATUS_INVALID_HANDLE : CNA_STATUS_SYSTEM_CALL;
    }
    LOG_INFO("sdSDOpenDevice( %u ) succeeded!", instance);
    record.PortType = AccessMode::Sd;
    record.bus_instance = instance;
    record.known_to_fc_library = record.isAnEthernetAdapter = true;
    if (!read_fc_records(record)) return CNA_STATUS_FCOE_DATA;

    const u16 device = record.DeviceChipProperty.DeviceID;
    if (device == kR7VFcoe || device == kOrvellFcoe || device == kBreskaFcoe) {
        LOG_INFO("LoadFcoeCnaData() - early exit on non-kallor adapter");
        return CNA_STATUS_OK;
    }
    if (device != kKallorFcoe) {
        LOG_INFO("LoadFcoeCnaData() - skipping non-ethernet adapter");
        return CNA_STATUS_WRONG_INTERFACE;
    }
    if (!find_own_port(record) || !read_state(record)) return CNA_STATUS_FCOE_DATA;
    read_vpd(*record.device, record.CnaAdapterProperty);
    return CNA_STATUS_OK;
}

// An adapter's flash may have two ports while the FC library shows one. The other is then reached through it.
void reconstruct_sibling(CacheDraft& cache, const CacheCNAPort& shown) {
    auto is_programmed = [](const FlashPort& port) {
        return is_set(port.address) &&
               std::ranges::count(port.address.Data, 0xFF) < std::ssize(port.address.Data);
    };
    if (shown.PortType != AccessMode::Sd || getNumCNAPorts(shown.serial()) >= 2 ||
        !std::ranges::all_of(shown.flash_ports, is_programmed))
        return;
    auto missing = std::make_shared<CacheCNAPort>(shown);
    missing->isReconstructedFCoEPort = true;
    missing->CnaPortProperties.PhysPortNo = missing->CnaPortProperties.FunctionID = missing->PortNumber =
        shown.PortNumber == 0;
    const FlashPort& port = missing->flash_ports[missing->PortNumber];
    missing->CnaFlashMacAddr = missing->CnaCurrentMacAddr = port.address;
    if (!cache.add(missing)) return;
    LOG_DEBUG(
        "Add Missing Port (Reconstructed) isReconstructedFCoEPort=TRUE, New_SN=%s; New_WWN=%s; "
        "New_FlashMAC=%s; CNA#=%d CNA Port Index=%d; Port #=%d ",
        missing->CnaAdapterProperty.SerialNumber, text_of(port.wwn).c_str(), text_of(port.address).c_str(),
        missing->AdapterNumber, missing->CNAPortIndex, missing->PortNumber);
}
}  // namespace

CNA_STATUS buildCacheFcoeCNAPortList(CacheDraft& cache) {
    Profile profile(__func__);
    CNA_STATUS status = CNA_STATUS_OK;
    for (u32 instance = 0, count = fc_instance_count(); instance < count; ++instance) {
        auto record = std::make_shared<CacheCNAPort>();
        if ((status = profiled("LoadFcoeCnaData", [&] { return LoadFcoeCnaData(instance, *record); })))
            continue;
        for (const auto& port : cache.ports) {
            if (port->PortType != AccessMode::Fr || port->serial() != record->serial()) continue;
            port->known_to_fc_library = true;
            port->DeviceNodeProperty = record->DeviceNodeProperty;
            port->DeviceDriverProperty = record->DeviceDriverProperty;
        }
        if (record->DeviceChipProperty.DeviceID != kKallorFcoe)
            continue;  // its NIC function stands for the port
        LOG_DEBUG("buildCacheFcoeCNAPortList() Adding Port discovered via CVSDM");
        cache.add(record);
    }
    for (const auto& shown : CacheCNAPortList(cache.ports)) reconstruct_sibling(cache, *shown);
    LOG_DEBUG("Kallor Ports Discovered");
    return status == CNA_STATUS_INVALID_HANDLE ? CNA_STATUS_OK
                                               : status;  // the scan went past the last instance
}
