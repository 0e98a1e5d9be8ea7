// Counting, opening and closing adapters: those of the demo file, of the cache, or without either the Kallor
// adapters of the FC library.
#include "nicmgr/api/adapter_call.h"
#include "nicmgr/backend/port_cache.h"
#include "nicmgr/backend/sd/functions.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/identifiers.h"
#include "nicmgr/ground/nic_calls.h"
#include "nicmgr/ground/properties.h"

namespace {
CNA_STATUS initAdapterIdentifiers() {
    static std::atomic<bool> lAdapterInitialized = false;
    if (lAdapterInitialized) return CNA_STATUS_OK;
    CNA_STATUS status = CNA_STATUS_OK;
    if (gDemoEnabled) {
        const PropertyFile file = cnaDemoOpen();
        if (!file) return CNA_STATUS_FILE_ACCESS;
        u32 count;
        status = cnaDemoGet(file, kAdapterCountKey, count);
        for (u32 index = 0; index < std::min(count, kMostListed); ++index)
            if (std::string serial; !read_serial(file, {index, 0}, serial)) getAdapterID(serial);
    } else if (!cnaIsCacheDataMode()) {
        for (KallorScan scan(__func__, fc_instance_count()); auto function = scan.next();) {
            const u32 id = getAdapterID(function->serial);
            LOG_DEBUG("initAdapterIdentifiers() Instance=%u, SN=%s, AdapterID=%u", function->instance,
                      function->serial.c_str(), id);
        }
    }
    lAdapterInitialized = true;
    return status;
}

CNA_STATUS open_demo(const PropertyFile& file, u32 index, Adapter& adapter) {
    adapter = {{.accessMode = AccessMode::Demo, .demoIndex = index}};
    return read_serial(file, {index, 0}, adapter.serialNo);
}

CNA_STATUS open_cached(const char* call, const CacheCNAPort& record, Adapter& adapter) {
    adapter = {{.accessMode = record.PortType,
                .serialNo = std::string(record.serial()),
                .deviceID = record.DeviceChipProperty.DeviceID,
                .deviceInstance = record.bus_instance,
                .netCfgGuid = record.WMI_GuidInstName}};
    if (record.PortType == AccessMode::Fr)
        return driver_result("cna_open_handle", adapter.netCfgGuid,
                             nic::OpenInterface(adapter.netCfgGuid).status());
    if (record.PortType != AccessMode::Sd) return CNA_STATUS_NOT_SUPPORTED;
    const u32 status = open_fc_device(record.bus_instance, adapter.device);
    if (status) LOG_ERROR("%s() : sdSDOpenDevice failed (0x%x) (%s)", call, WITH_FC_TEXT(status));
    return !status                        ? CNA_STATUS_OK
           : status == SDM_INVALID_HANDLE ? CNA_STATUS_NO_RESOURCES
                                          : CNA_STATUS_SYSTEM_CALL;
}

// Through the first function that fits. One that could not be opened for want of handles may be the one.
template <typename Fits>
CNA_STATUS open_scanned(const char* call, Fits fits, CNA_STATUS otherwise, Adapter& adapter) {
    KallorScan scan(call, fc_instance_count());
    for (auto function = scan.next(); function && !scan.out_of_handles(); function = scan.next()) {
        if (!fits(*function)) continue;
        adapter = {{.accessMode = AccessMode::Sd,
                    .serialNo = function->serial,
                    .deviceID = kKallorNic,
                    .deviceInstance = function->instance,
                    .device = function->device}};
        return CNA_STATUS_OK;
    }
    return scan.out_of_handles() ? CNA_STATUS_NO_RESOURCES : otherwise;
}

CNA_STATUS open_by_index(u32 index, Adapter& adapter) {
    constexpr const char* kCall = "cnaOpenAdapter";
    if (gDemoEnabled) {
        const PropertyFile file = cnaDemoOpen();
        u32 count;
        if (CNA_STATUS status = cnaDemoGet(file, kAdapterCountKey, count)) return status;
        return index < count ? open_demo(file, index, adapter) : CNA_STATUS_OUT_OF_RANGE;
    }
    if (!cnaIsCacheDataMode())
        return open_scanned(
            kCall, [&](const KallorFunction& one) { return one.adapter == index; }, CNA_STATUS_OUT_OF_RANGE,
            adapter);
    if (index >= getNumCNAAdapters()) return CNA_STATUS_OUT_OF_RANGE;
    const CachedPort first = FindCacheCNAPortByAdapterAndPortIndex(index, 0);
    if (!first) LOG_ERROR("FindCacheCNAPortByAdapterAndPortIndex() failed");
    return first && first->isAnEthernetAdapter ? open_cached(kCall, *first, adapter) : CNA_STATUS_NOT_FOUND;
}

CNA_STATUS open_by_wwn(const CNA_WWN& wwn, Adapter& adapter) {
    constexpr const char* kCall = "cnaOpenAdapterByWWN";
    if (gDemoEnabled) {
        const PropertyFile file = cnaDemoOpen();
        u32 count;
        CNA_STATUS status = cnaDemoGet(file, kAdapterCountKey, count);  // the last read decides
        for (u32 index = 0; index < std::min(count, kMostListed); ++index)
            if (CNA_WWN stored;
                !(status = cnaDemoGet(file, Place{index, 0}.fc_key("wwnn"), stored)) && stored == wwn)
                return open_demo(file, index, adapter);
        return status ? status : CNA_STATUS_NOT_FOUND;
    }
    if (const CachedPort record = cnaIsCacheDataMode() ? FindCacheCNAPortByWWN(wwn) : nullptr) {
        if (!record->isAnEthernetAdapter) return CNA_STATUS_NOT_FOUND;
        if (!open_cached(kCall, *record, adapter)) return CNA_STATUS_OK;
    }
    return open_scanned(
        kCall, [&](const KallorFunction& one) { return std::ranges::equal(one.node.WWN, wwn.Data); },
        CNA_STATUS_NOT_FOUND, adapter);
}

CNA_STATUS open_by_address(const CNA_MACADDR& address, u32& port_index, Adapter& adapter) {
    constexpr const char* kCall = "cnaOpenAdapterByMACAddr";
    if (gDemoEnabled) {
        const PropertyFile file = cnaDemoOpen();
        std::vector<Place> places;
        const CNA_STATUS status = listed_ports(file, places);
        for (Place place : places) {
            auto is_it = [&](const char* key) {
                CNA_MACADDR stored;
                return !cnaDemoGet(file, place.key(key), stored) && stored == address;
            };
            if (!is_it("mac.address") && !is_it("assigned.mac.address")) continue;
            port_index = place.port;
            return open_demo(file, place.adapter, adapter);
        }
        return status ? status : CNA_STATUS_NOT_FOUND;
    }
    if (cnaIsCacheDataMode()) {
        const CachedPort record = FindCacheCNAPortByMacAddr(address);
        return record ? open_cached(kCall, *record, adapter) : CNA_STATUS_NOT_FOUND;
    }
    auto has_it = [&](const KallorFunction& one) {
        FlashAddresses addresses;
        return !sdGetDeviceFlashMacAddrs(*one.device, one.port, addresses) && addresses.permanent == address;
    };
    return open_scanned(kCall, has_it, CNA_STATUS_NOT_FOUND, adapter);
}

template <typename Open>
CNA_STATUS new_handle(CNA_HANDLE* handle, bool arguments_given, Open open) {
    return when_loaded(handle && arguments_given, [&] {
        Adapter adapter;
        if (CNA_STATUS status = initAdapterIdentifiers()) return status;
        if (CNA_STATUS status = open(adapter)) return status;
        return cnaCreateAdapterHandle(*handle, adapter);
    });
}

CNA_STATUS test_family(const char* call, CNA_HANDLE handle, CNA_BOOLEAN* result, bool (*is_of_family)(u16)) {
    if (!result) return CNA_STATUS_BAD_PARAMETER;
    return on_adapter(call, handle, true, [&](Adapter& adapter) {
        if (adapter.accessMode == AccessMode::Demo) return CNA_STATUS_NOT_FOUND;  // it has no chip
        *result = is_of_family(adapter.deviceID);
        return CNA_STATUS_OK;
    });
}
}  // namespace

CNA_STATUS cnaGetNumberOfAdapters(CNA_UINT32* count) {
    return when_loaded(count, [&] {
        *count = 0;
        if (CNA_STATUS status = initAdapterIdentifiers()) return status;
        if (gDemoEnabled) return cnaDemoGet(cnaDemoOpen(), kAdapterCountKey, *count);
        if (cnaIsCacheDataMode())
            *count = getNumCNAAdapters();
        else
            for (KallorScan scan("cnaGetNumberOfAdapters", fc_instance_count()); auto function = scan.next();)
                *count += function->port == 0;
        LOG_DEBUG("cnaGetNumberOfAdapters::  Number of Adapters Found=%d", *count);
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaOpenAdapter(CNA_UINT32 index, CNA_HANDLE* handle) {
    return new_handle(handle, true, [&](Adapter& adapter) { return open_by_index(index, adapter); });
}

CNA_STATUS cnaOpenAdapterByWWN(CNA_WWN wwn, CNA_HANDLE* handle) {
    return new_handle(handle, true, [&](Adapter& adapter) { return open_by_wwn(wwn, adapter); });
}

CNA_STATUS cnaOpenAdapterByMACAddr(CNA_MACADDR address, CNA_HANDLE* handle, CNA_UINT32* portIndex) {
    return new_handle(handle, portIndex,
                      [&](Adapter& adapter) { return open_by_address(address, *portIndex, adapter); });
}

CNA_STATUS cnaCloseAdapter(CNA_HANDLE handle) {
    return when_loaded(true, [&] {
        Adapter adapter;
        return cnaParseAdapterHandle(handle, adapter) ? CNA_STATUS_INVALID_HANDLE : cnaDeleteHandle(handle);
    });
}

#define FAMILY_TESTS(call, short_form, is_of_family)              \
    CNA_STATUS call(CNA_HANDLE adapter, CNA_BOOLEAN* result) {    \
        return test_family(#call, adapter, result, is_of_family); \
    }                                                             \
    CNA_BOOLEAN short_form(CNA_HANDLE adapter) {                  \
        CNA_BOOLEAN result = CNA_FALSE;                           \
        return !call(adapter, &result) && result;                 \
    }
FAMILY_TESTS(cnaGetIsKallorAdapter, cnaIsKallorAdapter, isKallorDevice)
FAMILY_TESTS(cnaGetIsR7VAdapter, cnaIsR7VAdapter, isR7VDevice)
FAMILY_TESTS(cnaGetIsOrvellAdapter, cnaIsOrvellAdapter, isOrvellDevice)
FAMILY_TESTS(cnaGetIsBreskaAdapter, cnaIsBreskaAdapter, isBreskaDevice)
FAMILY_TESTS(cnaGetIsR7VGenerationAdapter, cnaIsR7VGenerationAdapter, isR7VGenerationDevice)
