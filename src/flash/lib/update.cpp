// The update of an adapter from a multiboot file: all is checked and made first, then written region by
// region.
#include "base/converged.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/plan.h"
#include "flash/lib/rom_chain.h"
#include "flash/lib/validate.h"
#include "flash/lib/variant.h"
#include "flash/lib/vpd.h"

namespace flash {

namespace {

enum Stage : int { kValidation = 1, kEnd = 10 };  // the others stand with their regions

bool is_iscsi(const cvfuHbaIdentifiers& adapter) {
    return converged_function(adapter.deviceKXP).protocol == Protocol::Iscsi;
}

// What the families' updates do differently.
enum Habit : u8 {
    // No regions and a VPD that is not renewed are failures; failures are logged as errors.
    kStrict = 1,
    kTriesAgain = 2,    // see variant::kTriesAgain
    kHasOneVpd = 4,     // the first VPD region alone is renewed, and one is expected
    kLogsRegions = 8,   // lists the adapter's regions
    kLogsWriters = 16,  // names the exported writer of each region
    kLogsPauses = 32,   // names the pause after boot code
};
struct Driver {
    Family family;
    const char* name;
    u8 habits;
};
constexpr Driver kR7vDriver = {Family::R7V, "cvfuFlashUpdateR7V", kTriesAgain | kHasOneVpd | kLogsWriters};
constexpr Driver kOrvellDriver = {Family::Orvell, "cvfuFlashUpdateOrvell",
                                  kTriesAgain | kLogsRegions | kLogsPauses};
constexpr Driver kBreskaDriver = {Family::Breska, "cvfuFlashUpdateBreska", kStrict | kLogsRegions};

// How the log tells which VPD could not be renewed.
struct VpdFailure {
    const char* step;
    int number;
};
VpdFailure vpd_failure(u32 region) {
    if (region == kRegionVpd0) return {"UpdateAndRestoreOrvellVPD(FC_0)", 40};
    if (region == kRegionVpd1) return {"UpdateAndRestoreOrvellVPD(FC_1)", 41};
    return {"UpdateAndRestoreR7VVPD", CVFU_VPD_NOT_RESTORED};
}
constexpr int kNoVpdRegion = 18;

class Update {
  public:
    Update(const Driver& driver, const Port& port, const cvfuHbaIdentifiers& adapter,
           CVFU_UPDATE_STATUS_HANDLER progress)
        : driver_(driver),
          family_(*rules_of(driver.family)),
          port_(port),
          adapter_(adapter),
          progress_(progress) {}

    CVFU_STATUS run(base::Bytes file) {
        const Planner planner = {.name = driver_.name, .says_fail = has(kStrict), .names_vpd = true};
        log("Enter...");
        std::vector<FlashRegion> flash;
        if (!read_layout(port_, planner, flash)) return CVFU_FAILED;
        log_regions(flash);
        if (flash.empty()) {
            log("No valid region", has(kStrict) ? kError : kDebug);
            return has(kStrict) ? CVFU_FAILED : finish(CVFU_FLASH_READ);
        }
        tell(kValidation);
        auto plan_and_write = [&] {
            std::optional<Plan> plan;
            CVFU_STATUS made = make_plan(family_, adapter_, file, flash, planner, plan);
            return made ? made : write(*plan, flash);
        };
        return finish(status(CVFU_INVALID_IMAGE, plan_and_write, driver_.name));
    }

  private:
    bool has(Habit habit) const { return driver_.habits & habit; }
    void log(const char* text, int level = kDebug) const {
        cvfuLogMessage(level, "%s: %s", driver_.name, text);
    }
    void tell(int stage) const {
        if (progress_ && stage) progress_(stage);
    }

    void log_regions(const std::vector<FlashRegion>& flash) const {
        int level = has(kStrict) ? kError : kDebug;
        if (has(kStrict))
            cvfuLogMessage(level, "%s: cvfuGetFlashLayoutTable() returned Region Count=%zu", driver_.name,
                           flash.size());
        for (const FlashRegion& row : flash)
            if (has(kLogsRegions))
                cvfuLogMessage(level, "%s: Region No=0x%02x Size=0x%x (%d)", driver_.name, row.Region,
                               row.Size, row.Size);
        if (!has(kStrict)) cvfuLogMessage(level, "%s: Region Count=%zu", driver_.name, flash.size());
    }

    CVFU_STATUS finish(CVFU_STATUS result) const {
        tell(kEnd);
        if (has(kStrict))
            cvfuLogMessage(kDebug, "%s: exit response=%d", driver_.name, result);
        else
            cvfuLogMessage(kDebug, "%s: exit (FlashUpdStat=%d, VpdUpdStat=%d)", driver_.name, result,
                           vpd_status_);
        return result;
    }

    CVFU_STATUS write(const Plan& plan, const std::vector<FlashRegion>& flash) {
        CVFU_STATUS result = write_components(plan);
        cvfuOSSSleep(1);
        if (result == CVFU_SUCCESS) renew_vpd(plan, flash);
        if (has(kStrict)) cvfuOSSSleep(1);
        if (!vpd_fails_update_) return result;
        return has(kStrict) ? CVFU_VPD_NOT_RESTORED : CVFU_VPD_WRITE;
    }

    // A failure ends the update. There is no way back: what was written stays.
    CVFU_STATUS write_components(const Plan& plan) {
        // Room for the largest regions, so that memory does not run out half-way.
        u32 largest = 0;
        for (const Write& write : plan.writes) largest = std::max(largest, write.size);
        std::vector<u8> content, current;
        content.reserve(largest);
        current.reserve(largest);

        CVFU_STATUS result = CVFU_SUCCESS;
        std::size_t last_component = 0;
        for (const Write& write : plan.writes) {
            bool second_try = variant::kTriesAgain && has(kTriesAgain) && write.component == last_component;
            if (result && !second_try) break;
            if (is_refused(write, port_, adapter_, driver_.name)) continue;
            tell(write.rule->stage);
            plan.make_content(write, content);
            result = write_region(write, content, current);
            last_component = write.component;
        }
        return result;
    }

    // The adapter's BIOS settings go into its new boot code.
    bool keep_settings(const Write& write, base::MutableBytes content, std::vector<u8>& current) const {
        const u32 code = write.rule->code;
        const char* failed = nullptr;
        current.assign(write.size, 0);
        if (port_.read(code, current))
            failed = "cvfuReadFlashRegion";
        else if (!preserve_defaults(current, content))
            failed = "cvfuPreserveKXPDefaults";
        if (failed) cvfuLogMessage(kError, "%s: Region No=0x%02x %s() failed", driver_.name, code, failed);
        return !failed;
    }

    CVFU_STATUS write_region(const Write& write, base::MutableBytes content, std::vector<u8>& current) {
        u32 code = write.rule->code;
        CVFU_STATUS failure = cvfuGetUpdateErrorCode(code, adapter_.deviceKXP);
        if (write.rule->writing & kSettings && !keep_settings(write, content, current)) return failure;
        const bool may_be_refused = write.rule->writing & kMayFail && is_iscsi(adapter_);
        current.resize(write.size);
        const bool is_known = may_be_refused && port_.read(code, current) == CVFU_SUCCESS;
        if (has(kLogsWriters)) log_option_rom_write(code, write.size);
        CVFU_STATUS written = port_.write(code, content);
        cvfuOSSSleep(2);
        if (has(kLogsPauses) && write.rule->writing & kTable)
            cvfuLogMessage(kDebug, "%s: Region 0x%x sleep 2", driver_.name, code);
        if (written == CVFU_SUCCESS) {
            cvfuLogMessage(kDebug, "%s: Region 0x%x successfully updated.", driver_.name, code);
            return CVFU_SUCCESS;
        }
        // Refused whole, the old content still serves. Half of the new one does not.
        if (may_be_refused && (!is_known || (port_.read(code, content) == CVFU_SUCCESS &&
                                             std::ranges::equal(content, current)))) {
            cvfuLogMessage(kWarning, "%s: Update Region 0x%x CRBINIT Failed", driver_.name, code);
            return CVFU_SUCCESS;
        }
        cvfuLogMessage(kError, "%s: Region 0x%x write failed with error %u", driver_.name, code, written);
        return failure;
    }

    void renew_vpd(const Plan& plan, const std::vector<FlashRegion>& flash) {
        for (const FlashRegion& row : flash) {
            const RegionRule* rule = find_rule(family_, row.Region);
            if (!rule || rule->writing != kVpd) continue;
            if (has(kStrict))
                cvfuLogMessage(kDebug, "%s: Region No=0x%02x Region Size=0x%x (%d)", driver_.name, row.Region,
                               row.Size, row.Size);
            tell(rule->stage);
            const VpdUpdate update =
                update_vpd(port_, adapter_.deviceKXP, row.Region, row.Size, plan.image.versions);
            if (update.status) {
                vpd_fails_update_ |= has(kStrict) || update.is_lost;
                VpdFailure failure = vpd_failure(row.Region);
                cvfuLogMessage(kError, "%s: Unable to %s (error=%d)", driver_.name, failure.step,
                               failure.number);
                vpd_status_ = failure.number;
            } else if (has(kStrict)) {
                cvfuLogMessage(kDebug, "%s: Region 0x%x successfully updated.", driver_.name, row.Region);
            }
            if (has(kHasOneVpd)) return;
        }
        if (!has(kHasOneVpd)) return;
        log("VPD Region not found");
        vpd_status_ = kNoVpdRegion;
    }

    const Driver& driver_;
    const FamilyRules& family_;
    const Port& port_;
    const cvfuHbaIdentifiers& adapter_;
    CVFU_UPDATE_STATUS_HANDLER progress_;
    int vpd_status_ = 0;
    bool vpd_fails_update_ = false;
};

CVFU_STATUS update(const Driver& driver, void* id, u32 row, const cvfuHbaIdentifiers& adapter,
                   base::Bytes file, CVFU_UPDATE_STATUS_HANDLER progress) {
    const DEVICE_UPDATE_FUNCTIONS* host = host_at(row);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    return status(
        CVFU_FAILED, [&] { return Update(driver, Port(id, *host), adapter, progress).run(file); },
        driver.name);
}

}  // namespace

}  // namespace flash

using namespace flash;

CVFU_STATUS cvfuValidateChipRevision(int deviceID, int chipRevision) {
    u16 chip = static_cast<u16>(chipRevision);
    CVFU_STATUS result = CVFU_SUCCESS;
    switch (converged_function(static_cast<u32>(deviceID)).family) {
        case Family::Kallor:
            break;
        case Family::R7V:
            if (chip != kR7vA0 && chip != kR7vB0 && chip != kR7vC0 && chip < kR7vD0)
                result = CVFU_UNKNOWN_CHIP;
            break;
        case Family::Orvell:
            if (chip != 1 && chip != 2) result = CVFU_UNKNOWN_CHIP;
            break;
        case Family::Breska:
            if (chip == 0) result = CVFU_UNKNOWN_CHIP;
            break;
        case Family::None:
            result = CVFU_UNKNOWN_DEVICE;
            break;
    }
    if (result)
        cvfuLogMessage(kError, "cvfuValidateChipRevision( %4.4x, %u ) fails with error %u",
                       static_cast<unsigned>(deviceID), chip, result);
    return result;
}

CVFU_STATUS cvfuUpdateFirmwareImage2(void* portID, int deviceID, int chipVersion, int subsysDeviceID,
                                     int subsysVendorID, const char* acAdapterModel, int bufSize,
                                     const uint8_t* imageBuf, CVFU_UPDATE_STATUS_HANDLER callback) {
    u32 device = static_cast<u32>(deviceID);
    const DEVICE_UPDATE_FUNCTIONS* host = find_host(device);
    if (!host) {
        cvfuLogMessage(kError, "cvfuUpdateFirmwareImage2: deviceID %4.4x not found in CVFU", device);
        return CVFU_UNKNOWN_DEVICE;
    }
    if (CVFU_STATUS wrong = cvfuValidateChipRevision(deviceID, chipVersion)) return wrong;
    u16 chip = static_cast<u16>(chipVersion);
    u32 size = static_cast<u32>(std::max(bufSize, 0));
    if (CVFU_STATUS wrong = cvfuValidateILTChipVersion(chip, imageBuf, size)) return wrong;
    // By their exported names: in a process with the engine, its copy does the work.
    auto driver = cvfuIsR7VDevice(deviceID)      ? cvfuFlashUpdateR7V
                  : cvfuIsOrvellDevice(deviceID) ? cvfuFlashUpdateOrvell
                  : cvfuIsBreskaDevice(deviceID) ? cvfuFlashUpdateBreska
                                                 : nullptr;
    if (!driver) return CVFU_UNKNOWN_DEVICE;
    return driver(portID, static_cast<u32>(host - gDeviceUpdateFunctions), device,
                  static_cast<u32>(subsysDeviceID), static_cast<u32>(subsysVendorID), chip, acAdapterModel,
                  size, imageBuf, callback);
}

CVFU_STATUS cvfuUpdateFirmwareImage(void* portID, int deviceID, int chipVersion, int subsysDeviceID,
                                    int subsysVendorID, const char* acAdapterModel, int bufSize,
                                    const uint8_t* imageBuf) {
    return cvfuUpdateFirmwareImage2(portID, deviceID, chipVersion, subsysDeviceID, subsysVendorID,
                                    acAdapterModel, bufSize, imageBuf, nullptr);
}

#define FAMILY_UPDATE(name, driver)                                                                         \
    CVFU_STATUS name(void* portID, uint32_t dufIndex, uint32_t deviceID, uint32_t ssDeviceID,               \
                     uint32_t ssVendorID, uint16_t chipVersion, const char* acAdapterModel,                 \
                     uint32_t imageBufSize, const uint8_t* imageBuf, CVFU_UPDATE_STATUS_HANDLER callback) { \
        return update(driver, portID, dufIndex,                                                             \
                      adapter(deviceID, ssDeviceID, ssVendorID, chipVersion, acAdapterModel),               \
                      given(imageBuf, imageBufSize), callback);                                             \
    }
FAMILY_UPDATE(cvfuFlashUpdateR7V, kR7vDriver)
FAMILY_UPDATE(cvfuFlashUpdateOrvell, kOrvellDriver)
FAMILY_UPDATE(cvfuFlashUpdateBreska, kBreskaDriver)
