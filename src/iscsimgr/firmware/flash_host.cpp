#include "iscsimgr/firmware/flash_host.h"

#include <cstdio>
#include <cstdlib>

#include "base/forks.h"
#include "base/guard.h"
#include "flash/lib/host.h"
#include "iscsimgr/ground/trace.h"
#include "iscsimgr/port/portal.h"
#include "iscsimgr/route/flash_regions.h"

namespace iscsi {

namespace {
// The flash-update library knows only "done" and "failed".
template <typename Work>
CVFU_STATUS on_port(void* id, Work work) {
    Slot* port = id ? open_slot(*static_cast<const u32*>(id)) : nullptr;
    return port && base::guarded(false, [&] { return work(*port); }) ? CVFU_SUCCESS : CVFU_FAILED;
}

CVFU_STATUS cvfuISCSIReadFlashRegion(void* id, int region, int size, u8* buffer) {
    return on_port(id, [&](Slot& port) {
        return cvutil_GetFlashInRegion(port, region, {buffer, static_cast<u32>(size)}, 0, true) == ISCSI_OK;
    });
}

// Regions hold data of the adapter's, too, which no image brings: product data, the users' boot settings.
CVFU_STATUS cvfuISCSIWriteFlashRegion(void* id, int region, int size, u8* buffer) {
    return on_port(id, [&](Slot& port) {
        const Status status = replace(region_place(port, region, 0, true), {buffer, static_cast<u32>(size)});
        if (status != ISCSI_OK)
            cvfuLogMessage(
                flash::kDebug,
                "cvfuISCSIWriteFlashRegion: ***Error: Unable to Update Flash, Region=0x%x, Buff Size=0x%x, "
                "ReturnCode=0x%X, ErrorMessage=%s\n",
                region, size, status, status_text(status));
        return status == ISCSI_OK;
    });
}

// The library frees the table.
CVFU_STATUS cvfuISCSIGetFlashLayoutTable(void* id, CVFU_FLASH_LAYOUT_TABLE** table, u32* size) {
    *table = nullptr;
    *size = 0;
    return on_port(id, [&](Slot& port) {
        const auto layout = GetGen2FlashLayoutTable(port);
        const u32 bytes = static_cast<u32>(sizeof **table + layout.size() * sizeof(*table)->Region[0]);
        auto block = static_cast<CVFU_FLASH_LAYOUT_TABLE*>(std::calloc(1, bytes));
        if (!block) {
            cvfuLogMessage(
                flash::kDebug,
                "cvfuISCSIGetFlashLayoutTable: ***Error: Unable to allocate memory or NULL FLT data\n");
            return true;
        }
        for (const FlashLayoutTableEntry& entry : layout)
            block->Region[block->NoOfRegions++] = {entry.region_code, entry.size};
        *size = block->Size = bytes;
        *table = block;
        return true;
    });
}

CVFU_STATUS cvfuISCSIGetRunningFirmwareVersion(void* id, u32* major, u32* minor, u32* sub) {
    *major = *minor = *sub = 0;
    return on_port(id, [&](Slot& port) {
        HbaPortalProperty portal;
        return get_portal_property(port, portal) == ISCSI_OK &&
               std::sscanf(portal.FWVersion, "%u.%u.%u", major, minor, sub) == 3;
    });
}

void cvfuISCSILogMessage(int level, const char* text) {
    constexpr u32 kLevels[] = {kDetails, kChecks, kWarnings, kErrors, kDetails, 0};
    const u32 traced = static_cast<u32>(level) < std::size(kLevels) ? kLevels[level] : kDetails;
    TRACE(traced, "%s", text);
    TRACE(traced, "\n");
}
}  // namespace

void cvfuISCSIInit() {
    static base::Guard<> guard;  // one caller comes without the access lock
    std::scoped_lock held(guard);
    for (const ModelTraits& model : kModels)
        if (is_converged(model.code))
            flash::register_host({model.device, cvfuISCSIReadFlashRegion, cvfuISCSIWriteFlashRegion,
                                  cvfuISCSIGetFlashLayoutTable, cvfuISCSILogMessage,
                                  cvfuISCSIGetRunningFirmwareVersion});
}

Status cnaCVFUStatusToIscsiMgrStatus(CVFU_STATUS status) {
    if (status == CVFU_SUCCESS) return ISCSI_OK;
    if (status < CVFU_FAILED || status > CVFU_FLASH_READ) return ISCSI_FLASH_UPDATE_FAILED;
    const u32 step = static_cast<u32>(status - CVFU_FAILED);  // the codes count in decimal digits
    return ISCSI_FLASH_UPDATE_FAILED + step / 10 * 0x10 + step % 10;
}

u32 chip_revision(Slot& port, const char* caller) {
    TRACE(kDetails, "%s() - ** Chip Version from Handle=0x%x\n", caller, port.chipVersion);
    if (port.chipVersion > 0) return static_cast<u32>(port.chipVersion);
    u32 revision = 0;
    for (const FlashLayoutTableEntry& entry : GetGen2FlashLayoutTable(port)) {
        if (revision == 0 && entry.region_code == kRegionOldNicFirmware) revision = kR7vB0;
        if (revision == 0 && entry.region_code == kRegionNicFirmware) revision = kR7vC0;
    }
    TRACE(kDetails, "%s - ** Backup Method to determine Chip Version=0x%x\n", caller, revision);
    return revision;
}

}  // namespace iscsi
