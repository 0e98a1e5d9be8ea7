// Layout and single regions of the flash behind a port of the network driver.
#include "nicmgr/chip/regions.h"

#include "nicmgr/api/flash/library.h"
#include "nicmgr/api/flash/steps.h"
#include "nicmgr/flash.h"

namespace {
template <typename Work>
CNA_STATUS on_driver_port(Use use, CNA_HANDLE handle, bool arguments_given, Work work) {
    return when_loaded(arguments_given, [&] {
        Port port;
        if (cnaParsePortHandle(handle, port) != CNA_STATUS_OK) return CNA_STATUS_INVALID_HANDLE;
        if (port.accessMode != AccessMode::Fr) return CNA_STATUS_NOT_SUPPORTED;
        return with_interface(use, port, [&] { return work(port.netCfgGuid); });
    });
}

CNA_STATUS callback_result(const char* caller, const char* name, CVFU_STATUS status) {
    if (status == CVFU_SUCCESS) return CNA_STATUS_OK;
    LOG_DEBUG("%s: %s() failed", caller, name);
    return CNA_STATUS_FLASH_DATA;
}

CNA_STATUS hand_out_layout(const std::string& ifname, CNA_FLASH_LAYOUT_TABLE*& table, u32& size) {
    std::vector<u8> bytes;
    if (CV_STATUS status = nic::cv_r7v_get_flt(ifname, bytes)) {
        LOG_ERROR("cnaSDGetOptionRomLayout2() cv_r7v_get_flt() failed with error %u", status);
        return cnaCVStatusToCNAStatus(status);
    }
    const auto entries = base::flash_layout_entries(bytes);
    if (entries.empty()) {
        LOG_ERROR("cnaSDGetOptionRomLayout2() cv_r7v_get_flt() response buffer too small at 0x%zx bytes",
                  bytes.size());
        return CNA_STATUS_FLASH_LAYOUT;
    }
    const auto count = static_cast<u32>(entries.size());
    const u32 length = offsetof(CNA_FLASH_LAYOUT_TABLE, Region) + count * sizeof table->Region[0];
    table = static_cast<CNA_FLASH_LAYOUT_TABLE*>(cnaZMalloc(length));
    if (!table) {
        LOG_ERROR("cnaSDGetOptionRomLayout2() malloc(CNA_FLASH_LAYOUT_TABLE) failed");
        return CNA_STATUS_NO_MEMORY;
    }
    size = table->Size = length;
    table->NoOfRegions = count;
    CNA_FLASH_LAYOUT_TABLE_REGION* row = table->Region;
    for (const FlashLayoutTableEntry& entry : entries)
        *row++ = {entry.region_code, entry.size, entry.attribute, entry.begin_address, {}};
    return CNA_STATUS_OK;
}
}  // namespace

CNA_STATUS cnaSDGetOptionRomLayout(CNA_HANDLE port, CVFU_FLASH_LAYOUT_TABLE** table, CNA_UINT32* size) {
    const char* call = __func__;
    return on_driver_port(Use::Reads, port, table && size, [&](const std::string& ifname) {
        return callback_result(call, "cnaCVFUGetFlashLayoutTable",
                               cnaCVFUGetFlashLayoutTable(port_id(ifname), table, size));
    });
}

CNA_STATUS cnaSDGetOptionRomLayout2(CNA_HANDLE port, CNA_FLASH_LAYOUT_TABLE** table, CNA_UINT32* size) {
    if (!table || !size) return CNA_STATUS_BAD_PARAMETER;
    *table = nullptr;
    *size = 0;
    return on_driver_port(Use::Reads, port, true,
                          [&](const std::string& ifname) { return hand_out_layout(ifname, *table, *size); });
}

CNA_STATUS cnaSDGetOptionRomRegion(CNA_HANDLE port, CNA_UINT32 region, CNA_UINT32 size, CNA_UINT8* buffer) {
    const char* call = __func__;
    return on_driver_port(Use::Reads, port, buffer, [&](const std::string& ifname) {
        return callback_result(call, "cnaCVFUReadFlashRegion",
                               cnaCVFUReadFlashRegion(port_id(ifname), region, size, buffer));
    });
}

CNA_STATUS cnaSDSetOptionRomRegion(CNA_HANDLE port, CNA_UINT32 region, CNA_UINT32 size, CNA_UINT8* buffer) {
    const char* call = __func__;
    return on_driver_port(Use::Writes, port, buffer, [&](const std::string& ifname) {
        return callback_result(call, "cnaCVFUWriteFlashRegion",
                               cnaCVFUWriteFlashRegion(port_id(ifname), region, size, buffer));
    });
}

CNA_STATUS cnacvfuPreserveKXPDefaults(CNA_UINT8* current, CNA_UINT8* fresh, CNA_UINT32 size) {
    if (!current || !fresh) return CNA_STATUS_BAD_PARAMETER;
    return exported([&] {
        const FlashLibrary library;
        return cvfuPreserveKXPDefaults(current, fresh, size) == 0 ? CNA_STATUS_OK : CNA_STATUS_FLASH_DATA;
    });
}
