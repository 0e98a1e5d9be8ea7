#include "nicmgr/backend/sd/ports.h"

#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/sd/functions.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/identifiers.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
constexpr u32 kPortsOfAdapter = 2;

// The function as the given port of its adapter.
CNA_STATUS port_of(const KallorFunction& function, u32 number, Port& port) {
    FlashAddresses addresses;
    if (CNA_STATUS status = sdGetDeviceFlashMacAddrs(*function.device, number, addresses)) return status;
    port = {{.accessMode = AccessMode::Sd,
             .serialNo = function.serial,
             .deviceID = kKallorNic,
             .portPhysAddr = addresses.permanent,
             .portCurrAddr = addresses.current(),
             .devicePortNo = number,
             .device = function.device}};
    return CNA_STATUS_OK;
}

std::optional<CNA_WWN> port_name(const char* caller, const KallorFunction& function,
                                 const char* logged_as = "Port") {
    DEVICEPORTPROPERTY property{};
    const u32 status = sdSDGetHbaDevicePortProperty(function.device->handle(), 0, &property);
    if (!status) return address_at<CNA_WWN>(property.WWN);
    LOG_DEBUG("%s::sdSDGetHbaDevice%sProperty() Failed Status=0x%x at Instance=%d, ErrorMsg=%s", caller,
              logged_as, status, function.instance, sdSDGetErrorString(status));
    return std::nullopt;
}

CNA_STATUS open_cached(const CacheCNAPort& record, Port& port) {
    if (!record.isAnEthernetAdapter) return CNA_STATUS_NOT_FOUND;
    // A port of the network driver has no instance: number 0 would be some other adapter.
    if (record.PortType != AccessMode::Sd) return CNA_STATUS_SYSTEM_CALL;
    port = record.port();
    port.deviceID = kKallorNic;
    return open_fc_device(record.bus_instance, port.device) ? CNA_STATUS_SYSTEM_CALL : CNA_STATUS_OK;
}

// Whether the device is a function of that adapter; nothing when it does not answer.
std::optional<bool> has_serial(const SharedFcDevice& device, const std::string& serial) {
    DEVICENODEPROPERTY node{};
    if (!device || sdSDGetHbaDeviceNodeProperty(device->handle(), &node)) return std::nullopt;
    return sdGetNodeSerialNo(*device, node) == serial;
}

CNA_STATUS has_address(const FcDevice& device, u32 number, const CNA_MACADDR& address) {
    FlashAddresses addresses;
    if (CNA_STATUS status = sdGetDeviceFlashMacAddrs(device, number, addresses)) return status;
    return addresses.permanent == address ? CNA_STATUS_OK : CNA_STATUS_INVALID_HANDLE;
}

// Which port a function is. Its place in a scan does not tell, for those before it may be silent. The flash
// has the names of both. A port that runs with another one is known by its PCI function, which virtual ports
// share.
CNA_STATUS find_number(const FcDevice& device, const CNA_WWN& wwn, u32& number) {
    for (number = 0; number < kPortsOfAdapter; ++number) {
        FcoeNames names;
        if (CNA_STATUS status = read_fcoe_names(device, number, names)) return status;
        if (names.wwn == wwn) return CNA_STATUS_OK;
    }
    CHIPPROPERTY chip{};
    if (sdSDGetHbaDeviceChipProperty(device.handle(), &chip)) return CNA_STATUS_SYSTEM_CALL;
    number = chip.PciSlotNumber & 1;
    return CNA_STATUS_OK;
}

bool is_function_of(const FcDevice& device, u32 port) {
    DEVICEPORTPROPERTY property{};
    u32 number = 0;
    return !sdSDGetHbaDevicePortProperty(device.handle(), 0, &property) &&
           !find_number(device, address_at<CNA_WWN>(property.WWN), number) && number == port;
}

CNA_STATUS find_again(Port& port, CNA_STATUS otherwise) {
    for (KallorScan scan("sdGetPortDeviceHandle", kMostFcInstances); auto function = scan.next();) {
        if (function->serial != port.serialNo || function->port >= kPortsOfAdapter) continue;
        if ((otherwise = has_address(*function->device, function->port, port.portPhysAddr))) continue;
        port.device = function->device;
        port.devicePortNo = function->port;
        remember(port);
        return CNA_STATUS_OK;
    }
    return otherwise;
}

CNA_STATUS move_to(Adapter& adapter, u32 instance, SharedFcDevice device) {
    LOG_DEBUG("sdGetAdapterDeviceHandle() Matching S/N Found Instance=%d, Handle=%d", instance,
              device->handle());
    adapter.deviceInstance = instance;
    adapter.device = std::move(device);
    remember(adapter);
    return CNA_STATUS_OK;
}
}  // namespace

void sdInitPortIdentifiers() {
    if (cnaIsCacheDataMode()) return;  // there the refresh is the first to ask
    for (KallorScan scan(__func__, kMostFcInstances); auto function = scan.next();)
        if (Port port; !port_of(*function, function->port, port)) getPortID(port);
}

CNA_STATUS sdOpenPortByPhysMACAddr(const CNA_MACADDR& address, Port& port) {
    if (const CachedPort record = cnaIsCacheDataMode() ? FindCacheCNAPortByMacAddr(address) : nullptr)
        if (CNA_STATUS status = open_cached(*record, port); status != CNA_STATUS_SYSTEM_CALL) return status;

    // The library may show an adapter's second function alone: the second pass takes each first one for that.
    CNA_STATUS result = CNA_STATUS_NOT_FOUND;
    for (u32 first_port = 0; first_port < kPortsOfAdapter; ++first_port) {
        for (KallorScan scan("cnaOpenPortByPhysMACAddr", kMostFcInstances); auto function = scan.next();) {
            const u32 number = first_port + function->port;
            if (number >= kPortsOfAdapter || !port_name("cnaOpenPortByPhysMACAddr", *function, "Node"))
                continue;
            if (CNA_STATUS status = port_of(*function, number, port)) {
                LOG_DEBUG(
                    "cnaOpenPortByPhysMACAddr()::sdGetDevicePhysMacAddr() failed with error 0x%x::%s, "
                    "FunctionStatus 0x%x:%s",
                    WITH_TEXT(status), WITH_TEXT(result));
                result = status;
                continue;
            }
            const bool equal = port.portPhysAddr == address;
            LOG_DEBUG(
                "cnaOpenPortByPhysMACAddr()-%s MAC Addrs: MAC_SearchingFor=%s,; MAC_Found=%s, portIndex=%d, "
                "handle=%d",
                equal ? "EQUAL" : "UN_EQUAL", text_of(address).c_str(), text_of(port.portPhysAddr).c_str(),
                number, port.device->handle());
            if (equal) return CNA_STATUS_OK;
        }
    }
    return result;
}

CNA_STATUS sdOpenPortByAdapter(Adapter& adapter, u32 index, Port& port) {
    Profile profile(__func__);
    if (const CachedPort record =
            cnaIsCacheDataMode() ? FindCacheCNAPortBySNAndPortIndex(adapter.serialNo, index) : nullptr)
        return open_cached(*record, port);

    if (adapter.accessMode != AccessMode::Sd) return CNA_STATUS_NOT_FOUND;
    if (CNA_STATUS status = sdGetAdapterDeviceHandle(adapter)) {
        LOG_DEBUG("cnaGetAdapterProperties() failed with error %u:%s", WITH_TEXT(status));
        return status;
    }
    if (const u32 ports = count_physical_ports(adapter.serialNo); index >= ports) {
        LOG_DEBUG("cnaOpenPortByAdapter() index %u does not match portcount %u", index, ports);
        return CNA_STATUS_NOT_FOUND;
    }
    // A port without a function of its own is reached through the one before it.
    std::optional<KallorFunction> nearest;
    auto through = [&](const KallorFunction& function) {
        const CNA_STATUS status = port_of(function, index, port);
        if (status)
            LOG_DEBUG("sdGetDevicePhysMacAddr() failed with (%s=%d; portIndex=%d) error %u:%s",
                      function.port == index ? "count" : "count+1", index, index, WITH_TEXT(status));
        return status;
    };
    for (KallorScan scan(__func__, kMostFcInstances); auto function = scan.next();) {
        if (function->serial != adapter.serialNo || !port_name(__func__, *function)) continue;
        if (function->port == index) return through(*function);
        if (function->port + 1 == index) nearest = function;
    }
    return nearest ? through(*nearest) : CNA_STATUS_NOT_FOUND;
}

CNA_STATUS sdOpenPortByPortWWN(const CNA_WWN& wwn, Port& port) {
    for (KallorScan scan(__func__, kMostFcInstances); auto function = scan.next();) {
        if (function->node.InterfaceType == kVirtualInterface || port_name(__func__, *function) != wwn)
            continue;
        u32 number = 0;
        const CNA_STATUS status = find_number(*function->device, wwn, number);
        return status ? status : port_of(*function, number, port);
    }
    return CNA_STATUS_NOT_FOUND;
}

CNA_STATUS sdGetPortDeviceHandle(Port& port) {
    if (port.confirmed) return CNA_STATUS_OK;
    Profile profile(__func__);
    const std::optional<bool> same_adapter = has_serial(port.device, port.serialNo);
    CNA_STATUS status = CNA_STATUS_INVALID_HANDLE;
    if (port.device && same_adapter != false)
        status = has_address(*port.device, port.devicePortNo, port.portPhysAddr);
    if (status == CNA_STATUS_INVALID_HANDLE || (status && !same_adapter)) status = find_again(port, status);
    port.confirmed = !status;
    return profile.leave(status);
}

CNA_STATUS sdGetAdapterDeviceHandle(Adapter& adapter) {
    auto is_its = [&](const SharedFcDevice& device) {
        return has_serial(device, adapter.serialNo) == true && sdIsEthernetAdapter(*device);
    };
    if (is_its(adapter.device)) return CNA_STATUS_OK;

    const CachedPort record = cnaIsCacheDataMode() ? FindCacheCNAAdapterBySN(adapter.serialNo) : nullptr;
    if (record && record->bus_instance != 0) {
        SharedFcDevice device;
        if (open_fc_device(record->bus_instance, device) == SDM_INVALID_HANDLE)
            return CNA_STATUS_NO_RESOURCES;
        return is_its(device) ? move_to(adapter, record->bus_instance, device) : CNA_STATUS_INVALID_HANDLE;
    }
    for (KallorScan scan(__func__, fc_instance_count()); auto function = scan.next();)
        if (function->serial == adapter.serialNo)
            return move_to(adapter, function->instance, function->device);
    return CNA_STATUS_INVALID_HANDLE;
}

CNA_STATUS sdGetOwnFunction(Port& port) {
    if (CNA_STATUS status = sdGetPortDeviceHandle(port)) return status;
    if (is_function_of(*port.device, port.devicePortNo)) return CNA_STATUS_OK;
    for (KallorScan scan(__func__, kMostFcInstances); auto function = scan.next();) {
        if (function->serial != port.serialNo || !is_function_of(*function->device, port.devicePortNo))
            continue;
        port.device = function->device;  // for this call: the flash may be readable through the other alone
        return CNA_STATUS_OK;
    }
    return CNA_STATUS_NOT_FOUND;
}

CNA_STATUS sdGetPortNo(Port& port, u32& number) {
    const CachedPort record = cnaIsCacheDataMode() ? FindCacheCNAPortByCNAPortHandle(port) : nullptr;
    const CNA_STATUS status = record ? CNA_STATUS_OK : sdGetPortDeviceHandle(port);
    if (!status) number = record ? record->PortNumber : port.devicePortNo;
    return status;
}

u32 count_physical_ports(const std::string& serial) {
    std::vector<CNA_MACADDR> found;
    for (KallorScan scan("cnaGetAdapterProperties", fc_instance_count()); auto function = scan.next();) {
        if (function->serial != serial) continue;
        for (u32 number = 0; number < kPortsOfAdapter; ++number) {
            FlashAddresses addresses;
            if (sdGetDeviceFlashMacAddrs(*function->device, number, addresses)) continue;
            const CNA_MACADDR& address = addresses.permanent;
            if (!is_set(address) || std::ranges::find(found, address) == found.end())
                found.push_back(address);
        }
    }
    return static_cast<u32>(found.size());
}
