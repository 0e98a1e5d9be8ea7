#include "port/regions/access.h"

#include <utility>

#include "base/cli_status.h"
#include "base/converged.h"
#include "base/cut_writes.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/per_command.h"

namespace {

// `caller` stands before the lines of the log.
int find_region(const char* caller, const SDMDevice& port, u32 region, std::optional<u32>& size) {
    FlashLayout layout;
    if (u32 status = read_flash_layout(port, layout)) {
        VTCXLogMessage(kDebug, "%s: Unable to get Option ROM region layout 0x%x (%s)!", caller, status,
                       SDGetErrorString(status));
        return kFlashLayoutReadFailed;
    }
    if (layout.regions.empty()) {
        VTCXLogMessage(kDebug, "%s: No OptionROM Regions!", caller);
        return kFlashRegionInvalid;
    }
    size = layout.size_of(region);
    if (!size) VTCXLogMessage(kDebug, "%s: Unable to find matching region!", caller);
    return kSuccess;
}

bool read_found(const char* caller, const SDMDevice& port, u32 region, u32 size, std::vector<u8>& data) {
    if (read_flash_region(port, region, size, data) == SDM_OK) return true;
    VTCXLogMessage(kDebug, "%s: Unable to get Region Data!", caller);
    return false;
}

int read_locked(const char* caller, const SDMDevice& port, u32 region, u32& size, std::vector<u8>& data) {
    VTCXLogMessage(kDebug, "%s: Enter with region=0x%x...", caller, region);
    CoreLockGuard lock;
    std::optional<u32> listed;
    int status = find_region(caller, port, region, listed);
    size = listed.value_or(0);
    if (status == kSuccess && !(listed && read_found(caller, port, region, size, data)))
        status = kFlashRegionReadFailed;
    VTCXLogMessage(kDebug, "%s: exit %d", caller, status);
    return status;
}

PerCommand<bool> has_told;  // why nothing is written

template <auto update>
u32 when_nothing_waits(u32 handle, u16 no_reset, void* buffer, u32 size, u32 region) {
    const u32 status = check_nothing_waits(handle);
    return status ? status : update(handle, no_reset, buffer, size, region);
}

constexpr flash::FcCalls kFcCalls = {SDGetErrorString,
                                     SDGetOptionRomLayout,
                                     SDGetOptionRomEx,
                                     when_nothing_waits<SDUpdateOptionRomEx>,
                                     when_nothing_waits<SDUpdateOptionRomEx2>,
                                     SDGetFlashUpdateCapabilities,
                                     SDStartFlashUpdate,
                                     SDSendFlashUpdateFWAttributes,
                                     SDEndFlashUpdate,
                                     SDOnlineActivateFlashUpdate};

// The shared code counts debug lines as level 0.
int level_of(int level) { return level == 0 ? kDebug : level; }

}  // namespace

const flash::Logs kEngineLogs = {
    [](int level, const char* text) { VTCXLogMessage(level_of(level), "%s", text); },
    [](int level, const char* text) { CoreLogMessage(level_of(level), "%s", text); },
};

flash::FcFlash flash_of(const SDMDevice& port) { return {kFcCalls, kEngineLogs, port.DeviceHandle}; }

u32 check_nothing_waits(u32 handle) {
    CHIPPROPERTY chip{};
    if (base::cut_writes().empty()) return SDM_OK;
    if (flash::when_ready([&] { return SDGetHbaDeviceChipProperty(handle, &chip); }) == SDM_OK &&
        converged_function(chip.DeviceID).family <= Family::Kallor)
        return SDM_OK;  // the network library does not write these
    const flash::FcFlash flash{kFcCalls, kEngineLogs, handle};
    FlashLayout layout;
    const auto is_read = [](const std::function<u32()>& read) { return flash::when_ready(read) == SDM_OK; };
    const bool waits = base::waits_for_undo([&](u32 region, base::MutableBytes start) {
        return (!layout.regions.empty() || is_read([&] { return flash.read_layout(layout); })) &&
               (!layout.size_of(region) || is_read([&] { return flash.read(region, start); }));
    });
    if (!waits) return SDM_OK;
    if (!std::exchange(*has_told, true)) VtcxPrint(kError, "%s!\n", base::kYetToBeUndone);
    return SDM_NOT_READY;
}

u32 read_flash_layout(const SDMDevice& port, FlashLayout& layout) {
    return flash_of(port).read_layout(layout);
}

u32 read_flash_region(const SDMDevice& port, u32 region, u32 size, std::vector<u8>& data) {
    data.assign(size, 0);
    const u32 status = flash_of(port).read(region, data);
    if (status != SDM_OK) data.clear();
    return status;
}

u32 read_flash_region_to_change(const SDMDevice& port, u32 region, u32 size, std::vector<u8>& data) {
    std::vector<u8> first;
    if (u32 status = read_flash_region(port, region, size, first)) return status;
    if (u32 status = read_flash_region(port, region, size, data)) return status;
    return data == first ? SDM_OK : SDM_DATA_UNDERRUN;
}

int GetOptionROMRegionData(const SDMDevice& port, std::vector<u8>& data, u32 region) {
    u32 size;
    return read_locked("GetOptionROMRegionData", port, region, size, data);
}

int GetOptionROMRegionSize(const SDMDevice& port, u32 region, u32& size) {
    std::vector<u8> scratch;
    return read_locked("GetOptionROMRegionSize", port, region, size, scratch);
}

int getHBAOptionROMInfos(const SDMDevice& port, std::vector<u8>& data, u32 region) {
    std::optional<u32> size;
    if (int status = find_region("getHBAOptionROMInfos", port, region, size)) return status;
    return !size || read_found("getHBAOptionROMInfos", port, region, *size, data) ? kSuccess
                                                                                  : kFlashRegionInvalid;
}

u32 AppUpdateOptionRomEx(const SDMDevice& port, base::Bytes data, u32 region, bool disableReset) {
    return flash_of(port).write(flash::RomWriter::Ex, region, data, disableReset);
}

u32 AppUpdateOptionRomEx2(const SDMDevice& port, base::Bytes data, u32 region, bool disableReset) {
    return flash_of(port).write(flash::RomWriter::Ex2, region, data, disableReset);
}

u32 AppUpdateOptionRomEx3(const SDMDevice& port, base::Bytes data, u32 region, bool& disableReset) {
    const u32 status = flash_of(port).write(flash::RomWriter::Ex3, region, data, disableReset);
    if (status == SDM_WRITTEN_NOT_RESET) disableReset = true;
    return status;
}
