// What the flash-update library reads from an adapter, and its board configuration.
#include <bit>

#include "base/file.h"
#include "nicmgr/api/flash/library.h"
#include "nicmgr/api/flash/steps.h"
#include "nicmgr/driver/family.h"
#include "nicmgr/flash.h"
#include "nicmgr/ground/memory.h"
#include "nicmgr/npar.h"

namespace {
CNA_STATUS read_versions(CNA_HANDLE handle, CNA_IMAGEVERSIONS& versions) {
    constexpr const char* kCall = "cnaGetAdapterVersions";
    const NparLock lock;
    Adapter adapter;
    if (CNA_STATUS status = checked_adapter(kCall, handle, adapter)) return status;
    if (adapter.accessMode == AccessMode::Demo) return CNA_STATUS_OK;
    if (adapter.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;

    CNA_ADAPTER_PROPERTIES properties;
    if (CNA_STATUS status = STEP(kCall, cnaGetAdapterProperties, handle, &properties)) return status;
    if (properties.PhysicalPortIDCount == 0) {
        LOG_ERROR("cnaGetAdapterVersions: invalide adapterProperties.PhysicalPortIDCount=%u",
                  properties.PhysicalPortIDCount);
        return CNA_STATUS_OK;
    }
    OpenPort first;
    Port port;
    u32 revision = 0;
    if (CNA_STATUS status = STEP(kCall, cnaOpenPortByAdapter, handle, 0, &first.handle)) return status;
    if (CNA_STATUS status = STEP(kCall, cnaParsePortHandle, first.handle, port)) return status;
    if (CNA_STATUS status = ASK_DRIVER(Use::Asks, port, cv_get_chip_revision_bin, revision)) return status;

    const FlashLibrary library;
    CVFU_FW_IMAGE_VERSIONS found = {};
    if (CVFU_STATUS status =
            cvfuGetFlashVersions(port_id(port.netCfgGuid), properties.DeviceID, revision, &found))
        return library_result(kCall, "cvfuGetFlashVersions", status);
    versions = std::bit_cast<CNA_IMAGEVERSIONS>(found);
    return CNA_STATUS_OK;
}

// The physical ports that have a storage function, in the order of the functions.
std::vector<u32> storage_ports(const std::string& ifname) {
    constexpr u32 kMostPorts = 4;
    CNA_NPAR_PCI_CFG_T functions = {};
    if (cnaNparGetPCIFunctionConfig(ifname.c_str(), &functions) != CNA_STATUS_OK) {
        LOG_INFO(
            "cnaGetAdapterBootInfo: cnaNparGetPCIFunctionConfig(%s) failed, force check physical ports 0,1",
            ifname.c_str());
        return {0, 1};
    }
    std::vector<u32> ports;
    for (const CNA_NPAR_PCI_FUNC_CFG_T& function : functions.func_cfg) {
        if (function.port_num >= kMostPorts)
            LOG_DEBUG("cnaGetAdapterBootInfo: Skipping invalid PhysicalPortNo %u", function.port_num);
        else if (std::ranges::count(ports, function.port_num) != 0)
            LOG_DEBUG("cnaGetAdapterBootInfo: Skipping duplicate PhysicalPortNo %u", function.port_num);
        else if (function.func_type == kIscsiFunction || function.func_type == kFcoeFunction)
            ports.push_back(function.port_num);
    }
    return ports;
}

// A card that has no such settings boots from no SAN; one whose settings cannot be read is a failure.
CNA_STATUS add_boot_settings(const std::string& ifname, u16 device, u32 port, CNA_BOOTINFO& info) {
    constexpr u8 kUnknownMode = 255;
    const FlashLibrary library;
    CVFU_BOOTINFO_T found = {};
    const CVFU_STATUS read = cvfuGetPortBootInfo(port_id(ifname), device, port, &found);
    if (CNA_STATUS status = library_result("cnaGetAdapterBootInfo", "cvfuGetPortBootInfo", read))
        return read == CVFU_UNKNOWN_DEVICE || read == CVFU_NO_REGION ? CNA_STATUS_OK : status;
    if (found.FCBFSEnabled) info.FCBFSEnabled = CNA_TRUE;
    if (found.ISCSIMode == kUnknownMode) {
        LOG_DEBUG("cnaGetAdapterBootInfo: ISCSI port bootmode UNKNOWN");
    } else {
        info.ISCSIFlags = static_cast<u16>(found.ISCSIFlags);
        info.ISCSIMode = found.ISCSIMode;
    }
    return CNA_STATUS_OK;
}

CNA_STATUS read_boot_settings(CNA_HANDLE handle, CNA_BOOTINFO& info) {
    Adapter adapter;
    if (cnaParseAdapterHandle(handle, adapter) != CNA_STATUS_OK) return CNA_STATUS_INVALID_HANDLE;
    if (adapter.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;
    const CachedPort cached = FindCacheCNAAdapterBySN(adapter.serialNo);
    if (!cached) {
        LOG_ERROR("cnaGetAdapterBootInfo: adapter not found in cache");
        return CNA_STATUS_INVALID_HANDLE;
    }
    const std::string& ifname = adapter.netCfgGuid = cached->WMI_GuidInstName;
    return with_interface(Use::Reads, adapter, [&] {
        CNA_STATUS result = CNA_STATUS_OK;
        for (u32 port : storage_ports(ifname)) {
            const CNA_STATUS status = add_boot_settings(ifname, adapter.deviceID, port, info);
            if (result == CNA_STATUS_OK) result = status;
        }
        return result;
    });
}

enum class BoardConfig { Update, Replace };

CNA_STATUS read_board_file(const char* call, const char* path, std::string& text) {
    auto content = base::file::read_text(path);
    if (!content) {
        LOG_ERROR("%s(): unable to open file [%s]", call, path);
        return CNA_STATUS_FILE_ACCESS;
    }
    if (content->empty()) {
        LOG_ERROR("%s(): image [%s] file is empty", call, path);
        return CNA_STATUS_CORRUPT_IMAGE;
    }
    text = std::move(*content);
    return CNA_STATUS_OK;
}

CNA_STATUS apply_board_file(const char* call, const std::string& ifname, const PciIds& ids, std::string& text,
                            BoardConfig how) {
    const FlashLibrary library;
    const int size = static_cast<int>(text.size());
    if (how == BoardConfig::Replace)
        return library_result(call, "cvfuReplaceBoardConfigData",
                              cvfuReplaceBoardConfigData(port_id(ifname), ids.device, size, text.data()));
    return library_result(call, "cvfuUpdateBoardConfigData",
                          cvfuUpdateBoardConfigData(port_id(ifname), ids.device, ids.subsystem,
                                                    ids.sub_vendor, size, text.data()));
}

CNA_STATUS change_board_config(const char* call, CNA_HANDLE handle, const char* path, BoardConfig how) {
    return when_loaded(path, [&] {
        Adapter adapter;
        CachedPort cached;
        PciIds ids;
        if (CNA_STATUS status = checked_adapter(call, handle, adapter)) return status;
        if (!cnaIsR7VAdapter(handle) && !(how == BoardConfig::Update && cnaIsBreskaAdapter(handle)))
            return CNA_STATUS_NOT_SUPPORTED;
        if (CNA_STATUS status = cached_adapter(call, adapter, "validate", cached)) return status;
        if (STEP(call, getCacheAdapterDeviceID, adapter.serialNo, ids)) return CNA_STATUS_INVALID_HANDLE;
        std::string text;  // read before others have to wait for us
        if (CNA_STATUS status = read_board_file(call, path, text)) return status;
        return with_interface(Use::Writes, adapter,
                              [&] { return apply_board_file(call, adapter.netCfgGuid, ids, text, how); });
    });
}
}  // namespace

CNA_STATUS cnaGetAdapterVersions(CNA_HANDLE adapter, CNA_IMAGEVERSIONS* versions) {
    if (!versions) return CNA_STATUS_BAD_PARAMETER;
    return when_loaded(true, [&] {
        cleared(versions);
        return read_versions(adapter, *versions);
    });
}

CNA_STATUS cnaGetAdapterBootInfo(CNA_HANDLE adapter, CNA_BOOTINFO* info) {
    return info ? exported([&] { return read_boot_settings(adapter, *info); }) : CNA_STATUS_BAD_PARAMETER;
}

CNA_STATUS cnaUpdateBoardConfig(CNA_HANDLE adapter, const char* path) {
    return change_board_config(__func__, adapter, path, BoardConfig::Update);
}

CNA_STATUS cnaReplaceBoardConfig(CNA_HANDLE adapter, const char* path) {
    return change_board_config(__func__, adapter, path, BoardConfig::Replace);
}
