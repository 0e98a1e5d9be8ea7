#include "port/regions/access.h"

#include "base/cli_status.h"
#include "base/host.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"

namespace {

using namespace std::chrono_literals;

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

struct Writer {
    const char *name, *call_name;
    u32 (*call)(u32, u16, void*, u32, u32);
    bool waits_for_chip;
};

u32 write_region(const Writer& writer, const SDMDevice& port, base::Bytes data, u32 region, bool no_reset) {
    constexpr int kMostCalls = 30;
    u32 status = SDM_OK;
    auto log = [&](const char* what) {
        VTCXLogMessage(kDebug, "%s: %s (0x%x - %s)\n", writer.name, what, status, SDGetErrorString(status));
    };
    for (int calls = 0; calls < kMostCalls; ++calls) {
        VTCXLogMessage(kDebug, "%s: Calling SDUpdateOptiomRom2\n", writer.name);
        status = writer.call(port.DeviceHandle, no_reset, const_cast<u8*>(data.data()),
                             static_cast<u32>(data.size()), region);
        if (status == SDM_BUSY)
            log("Waiting for mpi reset");
        else if (status == SDM_UNKNOWN && writer.waits_for_chip)
            log("Waiting for KXP reset");
        else
            break;
        base::host::wait(10s);
    }
    if (status == SDM_WRITTEN_NOT_RESET)
        log("Reset disabled by API");
    else if (status != SDM_OK)
        VTCXLogMessage(kDebug, "%s: %s returns (0x%x - %s).\n", writer.name, writer.call_name, status,
                       SDGetErrorString(status));
    return status;
}

}  // namespace

std::optional<u32> FlashLayout::size_of(u32 code) const {
    auto found = std::ranges::find(regions, code, &Region::code);
    return found == regions.end() ? std::nullopt : std::optional(found->size);
}

u32 read_flash_layout(const SDMDevice& port, FlashLayout& layout) {
    constexpr u32 kMostRegions = 4096;
    layout.regions.clear();
    SDM_OPT_ROM_LAYOUT probe{};  // has no room, so its status means nothing; it learns the count
    SDGetOptionRomLayout(port.DeviceHandle, 0, &probe);
    const u32 room = std::min(probe.NoOfRegions, kMostRegions);

    std::vector<u32> words(2 + 2 * std::max(room, 1u));  // size and count, then the rows
    words[1] = room;
    auto* record = reinterpret_cast<SDM_OPT_ROM_LAYOUT*>(words.data());
    if (u32 status = SDGetOptionRomLayout(port.DeviceHandle, 0, record)) return status;
    if (words[1] > room) return SDM_BUFFER_TOO_SMALL;
    for (u32 i = 1; i <= words[1]; ++i) layout.regions.push_back({words[2 * i], words[2 * i + 1]});
    return SDM_OK;
}

u32 read_flash_region(const SDMDevice& port, u32 region, u32 size, std::vector<u8>& data) {
    data.assign(std::max(size, 1u), 0);  // the library wants a buffer even for an empty region
    const u32 status = SDGetOptionRomEx(port.DeviceHandle, 0, data.data(), size, region);
    data.resize(status == SDM_OK ? size : 0);
    return status;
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
    constexpr Writer kWriter = {"AppUpdateOptionRomEx", "SDUpdateOptionRomEx", SDUpdateOptionRomEx, false};
    return write_region(kWriter, port, data, region, disableReset);
}

u32 AppUpdateOptionRomEx2(const SDMDevice& port, base::Bytes data, u32 region, bool disableReset) {
    constexpr Writer kWriter = {"AppUpdateOptionRomEx2", "SDUpdateOptionRomEx2", SDUpdateOptionRomEx2, true};
    const u32 status = write_region(kWriter, port, data, region, disableReset);
    return status == SDM_WRITTEN_NOT_RESET ? SDM_OK : status;
}

u32 AppUpdateOptionRomEx3(const SDMDevice& port, base::Bytes data, u32 region, bool& disableReset) {
    constexpr Writer kWriter = {"AppUpdateOptionRomEx3", "SDUpdateOptionRomEx2", SDUpdateOptionRomEx2, true};
    const u32 status = write_region(kWriter, port, data, region, disableReset);
    if (status == SDM_WRITTEN_NOT_RESET) disableReset = true;
    return status;
}
