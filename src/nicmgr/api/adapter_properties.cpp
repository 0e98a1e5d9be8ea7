// What an adapter tells of itself and of its ports.
#include "base/text.h"
#include "nicmgr/api/adapter_call.h"
#include "nicmgr/backend/fr/ports.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/port_interface.h"
#include "nicmgr/backend/property_index.h"
#include "nicmgr/backend/sd/functions.h"
#include "nicmgr/backend/sd/ports.h"
#include "nicmgr/cache/adapter_facts.h"
#include "nicmgr/cache/port_properties.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/identifiers.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/ground/nic_calls.h"
#include "nicmgr/ground/vpd.h"

namespace {
CNA_STATUS read_demo(Adapter& adapter, CNA_ADAPTER_PROPERTIES& p) {
    u32 index;
    if (CNA_STATUS status = getAdapterDemoIndex(adapter, index)) return status;
    const PropertyFile file = cnaDemoOpen();
    auto read = [&](const char* key, auto& value) { cnaDemoGet(file, adapter_key(index, key), value); };
    cnaDemoGet(file, Place{index, 0}.fc_key("wwnn"), p.NodeWWN);
    read("port.0.DriverProvider", p.Manufacturer);
    read("port.0.Name", p.Model);
    read("port.0.DriverDescription", p.DriverDescription);
    read("port.0.DriverName", p.DriverName);
    read("port.0.DriverVersion", p.DriverVersion);
    read("hba.FirmwareVersion", p.MPIFirmwareVersion);
    read("hba.OptionRomVersion", p.OptionRomVersion);
    p.EthernetPortCount = port_count(file, index);
    base::set_field(p.SerialNumber, adapter.serialNo);
    return CNA_STATUS_OK;
}

bool read_node(const FcDevice& device, CNA_ADAPTER_PROPERTIES& p) {
    constexpr u32 kHasFlashFirmware = 0x1;
    DEVICENODEPROPERTY node{};
    if (u32 status = sdSDGetHbaDeviceNodeProperty(device.handle(), &node)) {
        LOG_ERROR("sdSDGetHbaDeviceNodeProperty returned error %d:%s", WITH_FC_TEXT(status));
        return false;
    }
    sdGetNodeSerialNo(device, node);
    take_node_facts(node, p);
    take_fcoe_versions(node, p);
    if (const u8* version = node.BIFwVersion; node.BIValid & kHasFlashFirmware)
        base::set_field(p.FlashFWVersion, base::format("%u.%2.2u.%2.2u", version[0], version[1], version[2]));
    return true;
}

void read_fru(const FcDevice& device, CNA_ADAPTER_PROPERTIES& p) {
    std::string text;
    if (sdGetVPDField2(device, "FN", text))
        LOG_WARNING("cnaGetAdapterProperties() frGetVPDField2(FN) failed");
    const auto fru = checked_fru(text);
    if (!fru) LOG_WARNING("cnaGetAdapterProperties() frGetVPDField2(FN) invalid data");
    base::set_field(p.FRU, fru.value_or(""));
}

CNA_STATUS read_driver(const Adapter& adapter, CNA_ADAPTER_PROPERTIES& p) {
    Port port;
    if (CNA_STATUS status = open_port_of_adapter(adapter.handle, 0, port)) {
        LOG_ERROR("cnaOpenPortByAdapter() failed with error %u:%s", WITH_TEXT(status));
        return status;
    }
    if (CNA_INTERFACE_ATTR interface; getPortInterface(port, interface, true))
        LOG_ERROR("getPortInterface() failed, is NIC driver missing?");
    else
        take_driver_facts(interface.Name, p);
    return CNA_STATUS_OK;
}

// What fails leaves its members empty, and the rest is read all the same.
CNA_STATUS read_kallor(Adapter& adapter, CNA_ADAPTER_PROPERTIES& p) {
    if (CNA_STATUS status = sdGetAdapterDeviceHandle(adapter)) return status;
    const FcDevice& device = *adapter.device;
    base::set_field(p.SerialNumber, adapter.serialNo);
    p.EthernetPortCount = p.PhysicalPortIDCount = count_physical_ports(adapter.serialNo);
    LOG_DEBUG("cnaGetAdapterProperties::PhysicalPort Count From Bus Scan=%d, for AdapterHandle=%d; SN=%s",
              p.PhysicalPortIDCount, adapter.handle, p.SerialNumber);
    const bool has_node = read_node(device, p);
    read_fru(device, p);
    if (CHIPPROPERTY chip{}; !sdSDGetHbaDeviceChipProperty(device.handle(), &chip)) {
        take_chip_facts(chip, p);
        base::set_field(p.ChipModel, base::format("%X", chip.DeviceID));  // here that of the FCoE function
    }
    const CNA_STATUS status = read_driver(adapter, p);
    return has_node ? status : CNA_STATUS_SYSTEM_CALL;
}

CNA_STATUS read_properties(Adapter& adapter, CNA_ADAPTER_PROPERTIES& p) {
    if (gDemoEnabled) return read_demo(adapter, p);
    if (const CachedPort record =
            cnaIsCacheDataMode() ? FindCacheCNAAdapterBySN(adapter.serialNo) : nullptr) {
        LOG_DEBUG("cnaGetAdapterProperties() returning cached result");
        p = record->CnaAdapterProperty;
        return CNA_STATUS_OK;
    }
    return adapter.accessMode == AccessMode::Sd ? read_kallor(adapter, p) : CNA_STATUS_NOT_FOUND;
}

CNA_STATUS read_port(CNA_HANDLE adapter, const char* serial, u32 index, CNA_PORT_PROPERTIES& properties) {
    if (const CachedPort record =
            cnaIsCacheDataMode() ? FindCacheCNAPortBySNAndPortIndex(serial, index) : nullptr) {
        properties = record->CnaPortProperties;
        return CNA_STATUS_OK;
    }
    Port port;
    if (CNA_STATUS status = open_port_of_adapter(adapter, index, port)) return status;
    if (CNA_STATUS status = confirm(port)) return status;
    const CNA_STATUS status = read_port_properties(port, properties, false);
    return status == CNA_STATUS_NOT_SUPPORTED ? CNA_STATUS_OK : status;  // it lacks the last member only
}
}  // namespace

CNA_STATUS cnaGetAdapterProperties(CNA_HANDLE handle, CNA_ADAPTER_PROPERTIES* properties) {
    return when_loaded(cleared(properties), [&] {
        Adapter adapter;
        if (cnaParseAdapterHandle(handle, adapter)) return CNA_STATUS_INVALID_HANDLE;
        const CNA_STATUS status = read_properties(adapter, *properties);
        properties->AdapterID = getAdapterID(adapter.serialNo);
        return status;
    });
}

CNA_STATUS cnaGetAdapterPorts(CNA_HANDLE handle, CNA_UINT32* count, CNA_PORT_PROPERTIES** ports) {
    return when_loaded(cleared(count) && cleared(ports), [&] {
        CNA_ADAPTER_PROPERTIES adapter;
        CNA_STATUS failure = cnaGetAdapterProperties(handle, &adapter);
        if (failure) return failure;
        const u32 all =
            gDemoEnabled ? std::min(adapter.EthernetPortCount, kMostListed) : adapter.EthernetPortCount;
        std::vector<CNA_PORT_PROPERTIES> rows;
        for (u32 index = 0; index < all; ++index) {
            CNA_PORT_PROPERTIES row{};
            if (CNA_STATUS status = read_port(handle, adapter.SerialNumber, index, row))
                failure = status;
            else
                rows.push_back(row);
        }
        if (rows.empty()) return failure;
        rows.resize(all);
        *ports = hand_out_rows<CNA_PORT_PROPERTIES>(rows);
        *count = all;
        return failure ? CNA_STATUS_PARTIAL_RESULTS : CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetAdapterVPDInfo(CNA_HANDLE handle, CNA_VPD_INFO* info) {
    return on_adapter(__func__, handle, info, [&](Adapter& adapter) {
        if (adapter.accessMode == AccessMode::Sd) return sdGetVPDInfo2(*adapter.device, *info);
        if (adapter.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;
        return with_interface(Use::Reads, adapter, [&] { return frGetVPDInfo2(adapter.netCfgGuid, *info); });
    });
}

CNA_STATUS IsR7Adapter(CNA_HANDLE adapter, AdapterClass& result) {
    result = AdapterClass::Other;
    CNA_ADAPTER_PROPERTIES properties;
    if (cnaGetAdapterProperties(adapter, &properties)) return CNA_STATUS_NOT_FOUND;
    if (properties.DeviceID == kR7Nic) result = AdapterClass::R7;
    if (properties.DeviceID == kR7VNic || properties.DeviceID == kOrvellNic)
        result = AdapterClass::R7VOrOrvell;
    LOG_DEBUG("IsR7Adapter() DeviceID=0x%x, Is_R7=%d", properties.DeviceID, static_cast<int>(result));
    return CNA_STATUS_OK;
}
