#include "flash/lib/host.h"

#include <cstdlib>
#include <memory>

#include "base/host.h"
#include "base/text.h"
#include "flash/lib/regions.h"

DEVICE_UPDATE_FUNCTIONS gDeviceUpdateFunctions[100];
int gDeviceUpdateFunctionCount = 0;

namespace flash {

const DEVICE_UPDATE_FUNCTIONS* host_at(u32 index) {
    return index < static_cast<u32>(gDeviceUpdateFunctionCount) ? &gDeviceUpdateFunctions[index] : nullptr;
}

static const DEVICE_UPDATE_FUNCTIONS* row_of(u32 device) {
    for (u32 i = 0; const DEVICE_UPDATE_FUNCTIONS* row = host_at(i); ++i)
        if (row->deviceID == device) return row;
    return nullptr;
}

const DEVICE_UPDATE_FUNCTIONS* find_host(u32 device) {
    const DEVICE_UPDATE_FUNCTIONS* row = row_of(device);
    if (row) g_cvfuLogMsg = row->cvfuLogMsg;
    return row;
}

void register_host(const DEVICE_UPDATE_FUNCTIONS& row) {
    if (row_of(row.deviceID)) return;
    if (gDeviceUpdateFunctionCount >= static_cast<int>(std::size(gDeviceUpdateFunctions))) {
        if (row.cvfuLogMsg) row.cvfuLogMsg(kError, "Flash update: no room for another device id");
        return;
    }
    gDeviceUpdateFunctions[gDeviceUpdateFunctionCount] = row;
    ++gDeviceUpdateFunctionCount;
}

CVFU_STATUS Port::layout(std::vector<FlashRegion>& regions, bool* is_missing) const {
    CVFU_FLASH_LAYOUT_TABLE* table = nullptr;
    u32 size = 16;
    CVFU_STATUS status = host_.cvfuGetFlashLayoutTable(id_, &table, &size);
    std::unique_ptr<CVFU_FLASH_LAYOUT_TABLE, decltype(&std::free)> owner(table, &std::free);
    if (status) return status;
    if (!table || size == 0) {
        if (is_missing) *is_missing = true;
        return CVFU_FAILED;
    }
    // With a part of the rows, an update would leave regions out and not notice.
    if (size < sizeof *table || table->NoOfRegions > (size - sizeof *table) / sizeof(FlashRegion)) {
        cvfuLogMessage(kError, "cvfuGetFlashLayoutTable: size %u is too small for the table", size);
        return CVFU_FAILED;
    }
    regions.assign(table->Region, table->Region + table->NoOfRegions);
    return CVFU_SUCCESS;
}

CVFU_STATUS Port::size_of(u32 region, u32& size) const {
    std::vector<FlashRegion> regions;
    if (CVFU_STATUS status = layout(regions)) return status;
    for (const FlashRegion& row : regions) {
        cvfuLogMessage(kDebug, "cvfuMakeFlashRegionBuffer (pFLT->Region[x].Region=%x region=%x", row.Region,
                       region);
        if (row.Region != region) continue;
        size = row.Size;
        return CVFU_SUCCESS;
    }
    return CVFU_NO_REGION;
}

CVFU_STATUS Port::read(u32 region, base::MutableBytes content) const {
    return host_.cvfuReadFlashRegion(id_, static_cast<int>(region), static_cast<int>(content.size()),
                                     content.data());
}

CVFU_STATUS Port::write(u32 region, base::MutableBytes content) const {
    return host_.cvfuWriteFlashRegion(id_, static_cast<int>(region), static_cast<int>(content.size()),
                                      content.data());
}

CVFU_STATUS Port::make_room(u32 region, std::vector<u8>& content, const char* caller,
                            const char* name) const {
    u32 size = 0;
    if (CVFU_STATUS status = size_of(region, size)) {
        cvfuLogMessage(kError, "%s: cvfuMakeFlashRegionBuffer(%s) failed with error %u", caller, name,
                       status);
        return status;
    }
    content.assign(size, 0);
    return CVFU_SUCCESS;
}

CVFU_STATUS Port::read_whole(u32 region, std::vector<u8>& content, const char* caller,
                             const char* name) const {
    if (CVFU_STATUS status = make_room(region, content, caller, name)) return status;
    CVFU_STATUS status = read(region, content);
    if (status)
        cvfuLogMessage(kError, "%s: cvfuReadFlashRegion(%s) failed with error %u", caller, name, status);
    return status;
}

CVFU_STATUS Port::read_listed(u32 region, base::MutableBytes content) const {
    constexpr char kName[] = "getHBAOptionROMInfos";
    std::vector<FlashRegion> regions;
    if (layout(regions)) {
        cvfuLogMessage(kDebug, "%s: cvfuGetFlashLayoutTable() failed", kName);
        return CVFU_FAILED;
    }
    if (regions.empty()) {
        cvfuLogMessage(kDebug, "%s: No OptionROM Regions!", kName);
        return CVFU_FLASH_READ;
    }
    cvfuLogMessage(kDebug, "%s: Number of Region Count: %zu.", kName, regions.size());
    for (std::size_t i = 0; i < regions.size(); ++i) {
        const FlashRegion& row = regions[i];
        cvfuLogMessage(kDebug, "%s: Index=%zu Region=0x%x Size=0x%x (%d)", kName, i, row.Region, row.Size,
                       row.Size);
        if (row.Region == region) break;
    }
    for (const FlashRegion& row : regions) {
        if (row.Region != region) continue;
        cvfuLogMessage(kDebug, "%s: Found Region=0x%x Size=0x%x (%d)", kName, region, row.Size, row.Size);
        auto part = base::part(content, 0, row.Size);
        if (!part || read(region, *part)) {
            cvfuLogMessage(kDebug, "%s: Unable to get Region Data!", kName);
            return CVFU_FAILED;
        }
        cvfuLogMessage(kDebug, "%s: Retrieve data completed successfully.", kName);
    }
    return CVFU_SUCCESS;
}

CVFU_STATUS Port::firmware_version(u16 chip_revision, Version& version) const {
    if (host_.cvfuGetRunningFirmwareVersion &&
        host_.cvfuGetRunningFirmwareVersion(id_, &version.major, &version.minor, &version.sub) ==
            CVFU_SUCCESS)
        return CVFU_SUCCESS;
    bool is_r7v = converged_function(host_.deviceID).family == Family::R7V;
    u32 region = is_r7v ? r7v_firmware_region(chip_revision) : kRegionNicFirmware;
    if (!region) return CVFU_NO_REGION;
    std::vector<u8> firmware;
    std::string name = base::format("0x%x", region);
    if (CVFU_STATUS status = read_whole(region, firmware, "cvfuGetAdapterFWVersion", name.c_str()))
        return status;
    if (firmware.size() < 8) {
        cvfuLogMessage(
            kError,
            "cvfuGetAdapterFWVersion: cvfuMakeFlashRegionBuffer(0x%x) returned invalid buffer length=%zu",
            region, firmware.size());
        return CVFU_FAILED;
    }
    version = {firmware[4], firmware[5], base::load_le16(firmware, 6)};
    return CVFU_SUCCESS;
}

void log_option_rom_write(u32 region, u32 size) {
    if (region == kRegionNicBoot || region == kRegionFunction2Boot || region == kRegionFunction3Boot)
        cvfuLogMessage(kDebug, "EthernetUpdateR7VOptionRom: Updating Region=%x Size=0x%x...", region, size);
    else
        cvfuLogMessage(kDebug, "FCUpdateR7VOptionRom: Updating Region=%x Size=0x%x to HBA port...", region,
                       size);
}

}  // namespace flash
