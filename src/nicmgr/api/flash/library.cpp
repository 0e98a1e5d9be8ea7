#include "nicmgr/api/flash/library.h"

#include <cstdio>

#include "flash/lib/host.h"
#include "nicmgr/chip/front.h"
#include "nicmgr/ground/chips.h"
#include "nicmgr/ground/state.h"
#include "nicmgr/ground/trace.h"

namespace {
const std::string& interface_of(void* port) { return *static_cast<const std::string*>(port); }

CVFU_STATUS cnaCVFUGetRunningFirmwareVersion(void* port, u32* major, u32* minor, u32* sub) {
    *major = *minor = *sub = 0;
    std::string text;
    if (nic::cv_get_active_fw_version(interface_of(port), text) != nic::CV_OK) return CVFU_FAILED;
    return std::sscanf(text.c_str(), "%u.%u.%u", major, minor, sub) == 3 ? CVFU_SUCCESS : CVFU_FAILED;
}

void cnaCVFUInit() {
    for (u32 device : {kR7VNic, kOrvellNic, kBreskaNic})
        flash::register_host({device, cnaCVFUReadFlashRegion, cnaCVFUWriteFlashRegion,
                              cnaCVFUGetFlashLayoutTable, cnaCVFULogMsg, cnaCVFUGetRunningFirmwareVersion});
}

base::Renewed<std::recursive_mutex> turn;
}  // namespace

FlashLibrary::FlashLibrary() : turn_(turn) { cnaCVFUInit(); }

void cnaCVFULogMsg(int level, const char* text) {
    if (level >= 0 && level <= static_cast<int>(LogLevel::Error))
        LOG_AT(static_cast<LogLevel>(level), "%s", text);
}

CVFU_STATUS cnaCVFUReadFlashRegion(void* port, int region, int size, u8* buffer) {
    LOG_WARNING("cnaCVFUReadFlashRegion: ( %s, region=%d, bufsize=%d .. )", interface_of(port).c_str(),
                region, size);
    if (size < 0) return CVFU_FAILED;
    const CV_STATUS status =
        nic::cv_r7v_read_flash_region(interface_of(port), region, {buffer, static_cast<u32>(size)});
    if (status == nic::CV_OK) return CVFU_SUCCESS;
    LOG_WARNING("cnaCVFUReadFlashRegion: cv_r7v_read_flash_region( 0x%X, %u ) failed with error %u", region,
                size, status);
    return CVFU_FAILED;
}

CVFU_STATUS cnaCVFUWriteFlashRegion(void* port, int region, int size, u8* buffer) {
    LOG_DEBUG("cnaCVFUWriteFlashRegion: Write Flash Region call cv_r7v_write_flash_region( 0x%2.2x, %u, ..)",
              region, size);
    if (size < 0) return CVFU_FAILED;
    if (CV_STATUS status =
            nic::cv_r7v_write_flash_region(interface_of(port), region, {buffer, static_cast<u32>(size)})) {
        LOG_WARNING("cnaCVFUWriteFlashRegion: cv_r7v_write_flash_region( x%X, %u ) failed with error %u",
                    region, size, status);
        return CVFU_FAILED;
    }
    LOG_DEBUG("cnaCVFUWriteFlashRegion: Write Flash Region 0x%2.2x Success", region);
    return CVFU_SUCCESS;
}

CVFU_STATUS cnaCVFUGetFlashLayoutTable(void* port, CVFU_FLASH_LAYOUT_TABLE** table, u32* size) {
    *table = nullptr;
    *size = 0;
    std::vector<u8> bytes;
    if (nic::cv_r7v_get_flt(interface_of(port), bytes) != nic::CV_OK) return CVFU_FAILED;
    const auto entries = base::flash_layout_entries(bytes);
    if (entries.empty()) return CVFU_FAILED;

    const auto length = static_cast<u32>(sizeof **table + entries.size() * sizeof(flash::FlashRegion));
    auto* const layout = static_cast<CVFU_FLASH_LAYOUT_TABLE*>(std::calloc(1, length));
    if (!layout) return CVFU_NO_MEMORY;
    for (const FlashLayoutTableEntry& entry : entries)
        layout->Region[layout->NoOfRegions++] = {entry.region_code, entry.size};
    *size = layout->Size = length;
    *table = layout;
    return CVFU_SUCCESS;
}

CNA_STATUS cnaCVFUStatusToCNAStatus(CVFU_STATUS status) {
    constexpr std::pair<CVFU_STATUS, CNA_STATUS> kRows[] = {
        {CVFU_SUCCESS, CNA_STATUS_OK},
        {CVFU_UNKNOWN_DEVICE, CNA_STATUS_NOT_SUPPORTED},
        {CVFU_UNKNOWN_CHIP, CNA_STATUS_UNKNOWN_CHIP},
        {CVFU_NO_MEMORY, CNA_STATUS_NO_MEMORY},
        {CVFU_WRONG_IMAGE, CNA_STATUS_WRONG_IMAGE},
        {CVFU_NO_LAYOUT_SIGNATURE, CNA_STATUS_ILT_SIGNATURE},
        {CVFU_DATA_SIGNATURE, CNA_STATUS_BIOS_SIGNATURE},
        {CVFU_INVALID_IMAGE, CNA_STATUS_NO_CARD_TYPE_LIST},
        {CVFU_BOOT_CODE, CNA_STATUS_BOOT_CODE_WRITE},
        {CVFU_PEGTUNE_WRITE, CNA_STATUS_PEGTUNE_WRITE},
        {CVFU_NOT_ACTIVATED, CNA_STATUS_NOT_ACTIVATED},
        {CVFU_VPD_CORRUPT, CNA_STATUS_VPD_PARSE},
        {CVFU_VPD_BLANK, CNA_STATUS_VPD_BLANK},
        {CVFU_VPD_INVALID, CNA_STATUS_VPD_PARSE},
        {CVFU_VPD_READ, CNA_STATUS_VPD_CODE_NOT_FOUND},
        {CVFU_VPD_CHECKSUM, CNA_STATUS_VPD_CHECKSUM},
        {CVFU_FLASH_LAYOUT, CNA_STATUS_FLASH_LAYOUT},
        {CVFU_BOOT_LOADER_WRITE, CNA_STATUS_BOOT_CODE_WRITE},
        {CVFU_CRBINIT_WRITE, CNA_STATUS_CRBINIT_WRITE},
        {CVFU_NIC_BOOT_WRITE, CNA_STATUS_NIC_BOOT_WRITE},
        {CVFU_ISCSI_BOOT_WRITE, CNA_STATUS_ISCSI_BOOT_WRITE},
        {CVFU_FCOE_BOOT_WRITE, CNA_STATUS_FCOE_BOOT_WRITE},
        {CVFU_FIRMWARE_WRITE, CNA_STATUS_FIRMWARE_WRITE},
        {CVFU_INVALID_LAYOUT, CNA_STATUS_CORRUPT_ILT},
        {CVFU_OTHER_CHIP, CNA_STATUS_OTHER_CHIP_VERSION},
        {CVFU_MINIDUMP_WRITE, CNA_STATUS_MINIDUMP_WRITE},
        {CVFU_RESET_SEQUENCE_WRITE, CNA_STATUS_RESET_SEQUENCE_WRITE},
        {CVFU_FLASH_DIFFERS, CNA_STATUS_FLASH_DIFFERS},
        {CVFU_FLASH_READ, CNA_STATUS_REGION_READ},
    };
    for (auto [below, here] : kRows)
        if (below == status) return here;
    return CNA_STATUS_FLASH_LOAD;
}

CNA_STATUS library_result(const char* caller, const char* name, CVFU_STATUS status) {
    if (status) LOG_ERROR("%s(): %s failed with error %d", caller, name, status);
    return cnaCVFUStatusToCNAStatus(status);
}
