// Opening and closing ports, and who they are.
#include "nicmgr/api/port_call.h"
#include "nicmgr/cache/open.h"
#include "nicmgr/cache/port_properties.h"
#include "nicmgr/ground/addresses.h"
#include "nicmgr/ground/chips.h"

namespace {
template <typename Open>
CNA_STATUS new_handle(CNA_HANDLE* handle, bool arguments_given, Open open) {
    return when_loaded(handle && arguments_given, [&] {
        Port port;
        const CNA_STATUS status = open(port);
        return status ? status : cnaCreatePortHandle(*handle, port);
    });
}

CNA_STATUS test_family(const char* call, CNA_HANDLE handle, CNA_BOOLEAN* result, bool (*is_of_family)(u16)) {
    if (!result) return CNA_STATUS_BAD_PARAMETER;
    return on_port(call, handle, 0, true, [&](Port& port) {
        *result = is_of_family(port.deviceID);
        return CNA_STATUS_OK;
    });
}
}  // namespace

CNA_STATUS cnaOpenPortByIfName(const char* ifName, CNA_HANDLE* handle) {
    return new_handle(handle, ifName, [&](Port& port) { return open_port_by_interface(ifName, port); });
}

CNA_STATUS cnaOpenPortByPhysMACAddr(CNA_MACADDR address, CNA_HANDLE* handle) {
    return new_handle(handle, true, [&](Port& port) { return open_port_by_address(address, port); });
}

CNA_STATUS cnaOpenPortByAdapter(CNA_HANDLE adapter, CNA_UINT32 index, CNA_HANDLE* handle) {
    Profile profile(__func__);
    return profile.leave(
        new_handle(handle, true, [&](Port& port) { return open_port_of_adapter(adapter, index, port); }));
}

CNA_STATUS cnaOpenPortByPortWWN(CNA_WWN wwn, CNA_HANDLE* handle) {
    return new_handle(handle, true, [&](Port& port) { return open_port_by_wwn(wwn, port); });
}

CNA_STATUS cnaClosePort(CNA_HANDLE handle) {
    return on_port(__func__, handle, kParseOnly, true, [&](Port& port) {
        const CNA_STATUS there = check_port("cnaClosePort", handle, 0, port),
                         deleted = cnaDeleteHandle(handle);
        return there ? there : deleted;
    });
}

CNA_STATUS cnaGetPortProperties(CNA_HANDLE port, CNA_PORT_PROPERTIES* properties) {
    return cnaGetPortPropertiesV2(port, properties, false);
}

CNA_STATUS cnaGetPortPropertiesV2(CNA_HANDLE handle, CNA_PORT_PROPERTIES* properties, int forceNonCache) {
    return on_port(__func__, handle, kParseOnly | kProfiled, properties, [&](Port& port) {
        const CNA_STATUS status = check_port("cnaGetPortPropertiesV2", handle, 0, port);
        return status ? status : read_port_properties(port, *properties, forceNonCache);
    });
}

// Not by its device id, which demo ports have too.
CNA_STATUS cnaGetIsKallorPort(CNA_HANDLE handle, CNA_BOOLEAN* result) {
    if (!result) return CNA_STATUS_BAD_PARAMETER;
    return on_port(__func__, handle, 0, true, [&](Port& port) {
        *result = port.accessMode == AccessMode::Sd;
        return CNA_STATUS_OK;
    });
}

#define FAMILY_TEST(call, is_of_family)                        \
    CNA_STATUS call(CNA_HANDLE port, CNA_BOOLEAN* result) {    \
        return test_family(#call, port, result, is_of_family); \
    }
#define SHORT_FORM(call, long_form)                 \
    CNA_BOOLEAN call(CNA_HANDLE port) {             \
        CNA_BOOLEAN result = CNA_FALSE;             \
        return !long_form(port, &result) && result; \
    }
FAMILY_TEST(cnaGetIsR7VPort, isR7VDevice)
FAMILY_TEST(cnaGetIsOrvellPort, isOrvellDevice)
FAMILY_TEST(cnaGetIsBreskaPort, isBreskaDevice)
FAMILY_TEST(cnaGetIsR7VGenerationPort, isR7VGenerationDevice)
SHORT_FORM(cnaIsKallorPort, cnaGetIsKallorPort)
SHORT_FORM(cnaIsR7VPort, cnaGetIsR7VPort)
SHORT_FORM(cnaIsOrvellPort, cnaGetIsOrvellPort)
SHORT_FORM(cnaIsBreskaPort, cnaGetIsBreskaPort)
SHORT_FORM(cnaIsR7VGenerationPort, cnaGetIsR7VGenerationPort)

GETTER_FORCE(cnaGetCurrentAddress, CurrentAddress)
GETTER(cnaGetPortNo, PortNo)
GETTER(cnaGetPortBandwidth, PortBandwidth)

CNA_STATUS cnaGetPhysicalMACAddress(CNA_HANDLE handle, CNA_MACADDR* address) {
    return on_port(__func__, handle, setting::PhysicalMACAddress.flags, address, [&](Port& port) {
        const auto& row = setting::PhysicalMACAddress;
        const CachedPort record = cached_answer("cnaGetPhysicalMACAddress", row.name, port, !gNPAREnabled);
        if (!record || !is_set(record->CnaFlashMacAddr)) return row.get(port, *address);
        *address = record->CnaFlashMacAddr;
        return CNA_STATUS_OK;
    });
}

CNA_STATUS cnaGetIfName(CNA_HANDLE handle, char* ifName, CNA_UINT32 size, int forceNonCache) {
    if (ifName && size == 0) return refuse(CNA_STATUS_OUT_OF_RANGE);
    if (ifName) hand_out_text("", ifName, size);
    return on_port(__func__, handle, 0, ifName, [&](Port& port) {
        if (port.accessMode == AccessMode::Demo) return get_port_alias(port, ifName, size);
        const CachedPort record = cached_answer("cnaGetIfName", setting::IfName.name, port, forceNonCache);
        std::string name = record ? record->CnaPortProperties.IfName : "";
        const CNA_STATUS status = record ? CNA_STATUS_OK : setting::IfName.get(port, name);
        if (status) LOG_ERROR("findInterfaceFromMACAddr() returned error %u:%s", WITH_TEXT(status));
        safeStrCpy(ifName, name, size);
        return status;
    });
}

CNA_STATUS cnaGetPortAlias(CNA_HANDLE handle, char* alias, CNA_UINT32 size) {
    return on_port(__func__, handle, 0, alias, [&](Port& port) { return get_port_alias(port, alias, size); });
}

CNA_STATUS cnaSetPortAlias(CNA_HANDLE handle, const char* alias) {
    if (alias && !is_alias(alias)) return refuse(CNA_STATUS_OUT_OF_RANGE);
    return on_port(__func__, handle, 0, alias, [&](Port& port) { return set_port_alias(port, alias); });
}

CNA_STATUS cnaGetNicBootVersions(CNA_HANDLE handle, char* pxe, char* fcode, char* efi, size_t size) {
    return on_port(__func__, handle, setting::NicBootVersions.flags, pxe && fcode && efi, [&](Port& port) {
        BootVersions versions;
        const CNA_STATUS status = setting::NicBootVersions.get(port, versions);
        safeStrCpy(pxe, versions.pxe, size);
        safeStrCpy(fcode, versions.fcode, size);
        safeStrCpy(efi, versions.efi, size);
        return status;
    });
}
