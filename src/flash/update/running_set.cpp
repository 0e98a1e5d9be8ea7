#include "flash/update/running_set.h"

#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "flash/update/result.h"
#include "port/regions/access.h"
#include "report/report.h"

std::optional<flash::multiboot::ImageStatusHeader> GetAdapterFlashActiveRegionInfo(const SDMDevice& port,
                                                                                   u32 region) {
    flash::LogScope log(kEngineLogs);
    std::vector<u8> content;
    const int status = GetOptionROMRegionData(port, content, region);
    const flash::multiboot::ImageStatusHeader record(content);
    VTCXLogMessage(kDebug, "GetAdapterFlashActiveRegionInfo: region=0x%x size=%zu status=%d active=%d",
                   region, content.size(), status, record.is_active());
    return record.is_valid() ? std::optional(record) : std::nullopt;
}

std::optional<flash::multiboot::ImageSet> find_running_set(const SDMDevice& port) {
    using namespace flash::multiboot;
    const auto primary = GetAdapterFlashActiveRegionInfo(port, kRegionPrimaryImageStatus);
    const auto secondary = GetAdapterFlashActiveRegionInfo(port, kRegionSecondaryImageStatus);
    const bool second_is_active = secondary && secondary->is_active();
    if (!primary || !(primary->is_active() || second_is_active)) return std::nullopt;
    if (!second_is_active) return kPrimarySet;
    return StatusRecords{*primary, *secondary}.set_to_write() == kPrimarySet ? kSecondarySet : kPrimarySet;
}

int DisplayAdapterCurrentFlashStatusRegionInfo(SDMDevice& port) {
    using flash::multiboot::kPrimarySet;
    constexpr int kUndetermined = -1;
    if (chip_of(port).flash.method != FlashUpdateMethod::Tamber)
        return inform(kSuccess, "Primary region is active by default (Unchangeable).");
    auto record = GetAdapterFlashActiveRegionInfo(port, kRegionPrimaryImageStatus);
    const bool is_primary = record && record->is_active() && find_running_set(port) == kPrimarySet;
    if (record && !is_primary) record = GetAdapterFlashActiveRegionInfo(port, kRegionSecondaryImageStatus);
    if (!record) return report(kUndetermined, "Unable to determin which region is active!");
    return inform(kSuccess, base::format("%s region is active (Generation number=%d)",
                                         is_primary ? "Primary" : "Secondary",
                                         record->is_active() ? record->generation() : 0));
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
