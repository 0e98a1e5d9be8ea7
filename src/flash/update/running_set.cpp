#include "flash/update/running_set.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "flash/update/result.h"
#include "port/regions/access.h"
#include "report/report.h"

using namespace flash::multiboot;

namespace {

// Without both of them nobody knows which set runs. A region that the board lacks counts as erased.
std::optional<StatusRecords> read_status_records(const SDMDevice& port) {
    const auto primary = GetAdapterFlashActiveRegionInfo(port, kRegionPrimaryImageStatus);
    const auto secondary = GetAdapterFlashActiveRegionInfo(port, kRegionSecondaryImageStatus);
    if (!primary || !secondary) return std::nullopt;
    return StatusRecords{*primary, *secondary};
}

std::optional<ImageSet> running_set(const StatusRecords& records) {
    const bool any_is_active = records.primary.is_active() || records.secondary.is_active();
    if (!records.primary.is_valid() || !any_is_active) return std::nullopt;
    return records.set_to_write() == kPrimarySet ? kSecondarySet : kPrimarySet;
}

}  // namespace

std::optional<ImageStatusHeader> GetAdapterFlashActiveRegionInfo(const SDMDevice& port, u32 region) {
    flash::LogScope log(kEngineLogs);
    std::vector<u8> content;
    const CoreLockGuard lock;
    const int status = getHBAOptionROMInfos(port, content, region);
    const ImageStatusHeader record(content);
    VTCXLogMessage(kDebug, "GetAdapterFlashActiveRegionInfo: region=0x%x size=%zu status=%d active=%d",
                   region, content.size(), status, record.is_active());
    return status == kSuccess ? std::optional(record) : std::nullopt;
}

std::optional<ImageSet> find_running_set(const SDMDevice& port) {
    const auto records = read_status_records(port);
    return records ? running_set(*records) : std::nullopt;
}

int DisplayAdapterCurrentFlashStatusRegionInfo(SDMDevice& port) {
    constexpr int kNoRecord = -1;  // scripts tell the boards apart by it
    if (chip_of(port).flash.method != FlashUpdateMethod::Tamber)
        return inform(kNoRecord, "Primary region is active by default (Unchangeable).");
    const auto records = read_status_records(port);
    const bool is_primary = records && running_set(*records) == kPrimarySet;
    if (!records || !records->primary.is_valid() || !(is_primary || records->secondary.is_valid()))
        return report(kNoRecord, "Unable to determin which region is active!");
    const ImageStatusHeader& shown = is_primary ? records->primary : records->secondary;
    return inform(kSuccess, base::format("%s region is active (Generation number=%d)",
                                         is_primary ? "Primary" : "Secondary",
                                         shown.is_active() ? shown.generation() : 0));
}

bool CheckFlashUpdateCapabilities(const SDMDevice& port) {
    u64 value = 0;
    auto ask = [&] {
        const u32 status = SDGetFlashUpdateCapabilities(port.DeviceHandle, 0, &value);
        VTCXLogMessage(kDebug, "CheckFlashUpdateCapabilities: SDGetFlashUpdateCapabilities returns 0x%x (%s)",
                       status, SDGetErrorString(status));
        return status == SDM_OK;
    };
    const bool answered = ask() || ask();  // one failed call must not choose the other update
    return answered && (value == 2 || value == 4 || value == 8);  // whole values, not bits
}
