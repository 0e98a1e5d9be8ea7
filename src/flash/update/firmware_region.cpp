#include "flash/update/firmware_region.h"

#include "base/cli_status.h"
#include "base/file.h"
#include "base/text.h"
#include "core/board/board.h"
#include "core/runtime/log.h"
#include "flash/update/image_check.h"
#include "flash_update.h"
#include "port/regions/access.h"

using base::format;

namespace {

// The engines that RISC firmware names in its header.
enum Engine : u32 { kNoFirmware = 0, kFcoeEngine = 16, kOrvellEngine = 32, kTamberEngine = 64 };

struct Target {
    FlashRegionCode region;
    Engine engine;  // on Orvell chips
    flash::RomWriter writer;
    int failure;
};
constexpr Target kTargets[] = {
    {kRegionFcFirmware, kOrvellEngine, flash::RomWriter::Ex, kMbiFcFirmwareFailed},
    {kRegionSecondaryFcFirmware, kOrvellEngine, flash::RomWriter::Ex, kMbiFcFirmwareFailed},
    {kRegionSoftRom, kNoFirmware, flash::RomWriter::Ex2, kSoftRomWriteFailed},
    {kRegionFcoeFirmware, kFcoeEngine, flash::RomWriter::Ex, kMbiFcoeFirmwareFailed},
};

bool ValidateRiscFirmwareGeneric(base::Bytes image, Engine engine) {
    constexpr std::size_t kWordInName = offsetof(Fw_Header_t, name) + 9;
    const bool good = image.size() >= sizeof(Fw_Header_t) &&
                      base::load_be32(image, offsetof(Fw_Header_t, supported)) == engine &&
                      base::text_at(image, kWordInName, 8) == "Firmware";
    VTCXLogMessage(kDebug, "ValidateRiscFirmwareGeneric: returns %d",
                   good ? kFirmwareValid : kFirmwareFileRefused);
    return good;
}

UpdateResult update_region(const SDMDevice& port, const DataFile& file, u32 region, bool no_reset) {
    constexpr std::size_t kLargestFirmware = 0x80000;
    const u32 instance = port.DeviceNumber;
    const std::string model = model_text(port);
    const flash::FcFlash flash = flash_of(port);
    const base::Bytes image = file.bytes();
    if (image.empty()) return {kUnreadableFile, ""};

    FlashLayout layout;
    if (const u32 status = flash.read_layout(layout))
        return {kFlashRegionInvalid, flash::multiboot::layout_failure_text(flash, instance, status)};
    std::vector<u8> content(layout.size_of(region).value_or(0));
    if (content.empty())
        return {kFlashRegionReadFailed,
                format("Unable to retrieve specified flash region area of this HBA (Instance %u - %s)!",
                       instance, model.c_str())};
    if (flash.read(region, content) != SDM_OK)
        return {kFlashRegionReadFailed,
                format("Unable to retrieve current option rom region of this HBA (Instance %u - %s)!",
                       instance, model.c_str())};
    const Target* target = std::ranges::find(kTargets, region, &Target::region);
    if (target == std::end(kTargets))
        return {kFlashRegionInvalid,
                format("Unable to complete flash update on HBA Instance %u - %s (Region not found 0X%X)!",
                       instance, model.c_str(), region)};

    const Engine engine =
        target->engine == kOrvellEngine && chip_of(port).flash.method != FlashUpdateMethod::Orvell
            ? kTamberEngine
            : target->engine;
    if (image.size() > content.size() || (engine != kNoFirmware && image.size() > kLargestFirmware))
        return misfit(kFirmwareFileMismatch, unacceptable_file(file.path(), "FW", port));
    if (engine != kNoFirmware && !ValidateRiscFirmwareGeneric(image, engine))
        return misfit(kFirmwareFileRefused, "");
    if (engine != kNoFirmware && !firmware_segments(image))
        return {kFirmwareFileRefused, "Selected file (" + file.path() + ") appears to be corrupted!"};

    base::store_bytes(content, 0, image);
    const u32 status = flash.write(target->writer, region, content, no_reset);
    if (status != SDM_OK && status != SDM_WRITTEN_NOT_RESET)
        return {target->failure, flash::multiboot::write_failure_text(flash, instance, status)};
    return {no_reset || status != SDM_OK ? kSuccessRebootRequired : kSuccess, ""};
}

}  // namespace

UpdateResult XMFGFlashRegionUpdate(const SDMDevice& port, const DataFile& file, u32 region, bool no_reset) {
    UpdateResult result = update_region(port, file, region, no_reset);
    VTCXLogMessage(kDebug, "XMFGFlashRegionUpdate: exit with status %d.", result.status);
    return result;
}

std::string firmware_updated_text(const SDMDevice& port) {
    return format("Firmware update completed successfully (Instance %u - %s)", port.DeviceNumber,
                  model_text(port).c_str());
}
