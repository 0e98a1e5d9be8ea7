// The update of an adapter from a multiboot file: all is checked and made first, then written region by
// region.
#include "base/rom.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/plan.h"
#include "flash/lib/validate.h"
#include "flash/lib/variant.h"
#include "flash/lib/vpd.h"

namespace flash {

namespace {

enum Stage : int { kValidation = 1, kEnd = 10 };  // the others stand with their regions

bool is_iscsi(const cvfuHbaIdentifiers& adapter) {
    return converged_function(adapter.deviceKXP).protocol == Protocol::Iscsi;
}

CVFU_STATUS read_regions(const Port& port, const char* caller, std::vector<FlashRegion>& flash) {
    if (port.layout(flash)) {
        cvfuLogMessage(kError, "%s: FAIL - cvfuGetFlashLayoutTable() failed", caller);
        return CVFU_FAILED;
    }
    cvfuLogMessage(kDebug, "%s: Region Count=%zu", caller, flash.size());
    for (const FlashRegion& row : flash)
        cvfuLogMessage(kDebug, "%s: Region No=0x%02x Size=0x%x (%d)", caller, row.Region, row.Size, row.Size);
    return CVFU_SUCCESS;
}

class Update {
  public:
    Update(const FamilyRules& family, const Port& port, const cvfuHbaIdentifiers& adapter,
           CVFU_UPDATE_STATUS_HANDLER progress)
        : family_(family), port_(port), adapter_(adapter), progress_(progress) {}

    CVFU_STATUS run(base::Bytes file) {
        log("Enter...");
        std::vector<FlashRegion> flash;
        if (CVFU_STATUS failed = read_regions(port_, family_.update, flash)) return failed;
        if (flash.empty()) {
            log("No valid region");
            if (family_.no_regions != CVFU_FAILED) tell(kEnd);
            return family_.no_regions;
        }
        tell(kValidation);
        CVFU_STATUS result = status(CVFU_INVALID_IMAGE, [&] {
            std::optional<Plan> plan;
            CVFU_STATUS made = make_plan(family_, adapter_, file, flash, family_.update, plan);
            return made ? made : write(*plan, flash);
        });
        tell(kEnd);
        cvfuLogMessage(kDebug, "%s: exit response=%d", family_.update, result);
        return result;
    }

  private:
    void log(const char* text) const { cvfuLogMessage(kDebug, "%s: %s", family_.update, text); }
    void tell(int stage) const {
        if (progress_ && stage) progress_(stage);
    }

    CVFU_STATUS write(const Plan& plan, const std::vector<FlashRegion>& flash) {
        CVFU_STATUS result = write_components(plan);
        cvfuOSSSleep(1);
        if (result == CVFU_SUCCESS && !renew_vpd(plan, flash) && family_.needs_vpd)
            result = CVFU_VPD_NOT_RESTORED;
        if (family_.needs_vpd) cvfuOSSSleep(1);
        return result;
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
            bool second_try = variant::kTriesAgain && write.component == last_component;
            if (result && !second_try) break;
            if (is_refused(write, port_, adapter_, family_.update)) continue;
            tell(write.rule->stage);
            plan.make_content(write, content);
            result = write_region(write, content, current);
            last_component = write.component;
        }
        return result;
    }

    CVFU_STATUS write_region(const Write& write, base::MutableBytes content, std::vector<u8>& current) {
        u32 code = write.rule->code;
        CVFU_STATUS failure = cvfuGetUpdateErrorCode(code, adapter_.deviceKXP);
        if (write.rule->writing & kSettings) {
            current.assign(write.size, 0);
            if (port_.read(code, current)) {
                cvfuLogMessage(kError, "%s: Region No=0x%02x cvfuReadFlashRegion() failed", family_.update,
                               code);
                return failure;
            }
            if (!base::keep_bios_defaults(current, content)) {
                cvfuLogMessage(kError, "%s: Region No=0x%02x cvfuPreserveKXPDefaults() failed",
                               family_.update, code);
                return failure;
            }
        }
        CVFU_STATUS written = port_.write(code, content);
        cvfuOSSSleep(2);
        if (written == CVFU_SUCCESS) {
            cvfuLogMessage(kDebug, "%s: Region 0x%x successfully updated.", family_.update, code);
            return CVFU_SUCCESS;
        }
        if (write.rule->writing & kMayFail && is_iscsi(adapter_)) {
            cvfuLogMessage(kWarning, "%s: Update Region 0x%x CRBINIT Failed", family_.update, code);
            return CVFU_SUCCESS;
        }
        cvfuLogMessage(kError, "%s: Region 0x%x write failed with error %u", family_.update, code, written);
        return failure;
    }

    bool renew_vpd(const Plan& plan, const std::vector<FlashRegion>& flash) {
        bool found = false, renewed = true;
        for (const FlashRegion& row : flash) {
            const RegionRule* rule = find_rule(family_, row.Region);
            if (!rule || rule->writing != kVpd) continue;
            found = true;
            tell(rule->stage);
            if (CVFU_STATUS failed =
                    update_vpd(port_, adapter_.deviceKXP, row.Region, row.Size, plan.image.versions)) {
                cvfuLogMessage(kError, "%s: Unable to UpdateAndRestoreR7VVPD (error=%d)", family_.update,
                               failed);
                renewed = false;
            }
        }
        if (!found) log("VPD Region not found");
        return renewed;
    }

    const FamilyRules& family_;
    const Port& port_;
    const cvfuHbaIdentifiers& adapter_;
    CVFU_UPDATE_STATUS_HANDLER progress_;
};

CVFU_STATUS update(Family family, void* id, u32 row, const cvfuHbaIdentifiers& adapter, base::Bytes file,
                   CVFU_UPDATE_STATUS_HANDLER progress) {
    const DEVICE_UPDATE_FUNCTIONS* host = host_at(row);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    return status(CVFU_FAILED,
                  [&] { return Update(*rules_of(family), Port(id, *host), adapter, progress).run(file); });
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
            if (chip != 0x50 && chip != 0x54 && chip != 0x58 && chip < 0x5C) result = CVFU_UNKNOWN_CHIP;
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
    return status(CVFU_INVALID_LAYOUT, [&]() -> CVFU_STATUS {
        base::Bytes file = given(imageBuf, bufSize);
        if (CVFU_STATUS wrong = check_chip_revision(file, static_cast<u16>(chipVersion))) return wrong;
        const FamilyRules* family = rules_of(device);
        if (!family || family->family == Family::Kallor) return CVFU_UNKNOWN_DEVICE;
        cvfuHbaIdentifiers ids =
            adapter(device, static_cast<u32>(subsysDeviceID), static_cast<u32>(subsysVendorID),
                    static_cast<u32>(chipVersion), acAdapterModel);
        return Update(*family, Port(portID, *host), ids, callback).run(file);
    });
}

CVFU_STATUS cvfuUpdateFirmwareImage(void* portID, int deviceID, int chipVersion, int subsysDeviceID,
                                    int subsysVendorID, const char* acAdapterModel, int bufSize,
                                    const uint8_t* imageBuf) {
    return cvfuUpdateFirmwareImage2(portID, deviceID, chipVersion, subsysDeviceID, subsysVendorID,
                                    acAdapterModel, bufSize, imageBuf, nullptr);
}

#define FAMILY_UPDATE(name, family)                                                                         \
    CVFU_STATUS name(void* portID, uint32_t dufIndex, uint32_t deviceID, uint32_t ssDeviceID,               \
                     uint32_t ssVendorID, uint16_t chipVersion, const char* acAdapterModel,                 \
                     uint32_t imageBufSize, const uint8_t* imageBuf, CVFU_UPDATE_STATUS_HANDLER callback) { \
        return update(family, portID, dufIndex,                                                             \
                      adapter(deviceID, ssDeviceID, ssVendorID, chipVersion, acAdapterModel),               \
                      given(imageBuf, imageBufSize), callback);                                             \
    }
FAMILY_UPDATE(cvfuFlashUpdateR7V, Family::R7V)
FAMILY_UPDATE(cvfuFlashUpdateOrvell, Family::Orvell)
FAMILY_UPDATE(cvfuFlashUpdateBreska, Family::Breska)
