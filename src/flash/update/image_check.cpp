#include "flash/update/image_check.h"

#include "base/cli_status.h"
#include "base/rom.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "flash/lib/boot_images.h"
#include "port/regions/access.h"

using flash::kEngineRules;

namespace {

// ---- Firmware ----

// "KXP65xx", any byte, "Firmware".
bool isCorrectFirmwareImage(base::Bytes image, const std::string& kxp) {
    VTCXLogMessage(kDebug, "isCorrectFirmwareImage enters.");
    const std::string tag = "KXP" + kxp.substr(3, 2) + "xx";
    for (auto at = base::find(image, tag); at; at = base::find(image, tag, *at + 1))
        if (base::holds(image, *at + 8, 8) && base::text_at(image, *at + 8, 8) == "Firmware") return true;
    return false;
}

bool sums_to_zero(base::Bytes segment) {
    u32 sum = 0;
    for (std::size_t at = 0; at < segment.size(); at += 4) sum += base::load_be32(segment, at);
    return !segment.empty() && sum == 0;
}

int computeFirmwareChecksum(base::Bytes image) {
    const auto segments = firmware_segments(image);
    if (!segments) return kMultibootChecksumInvalid;
    return std::ranges::all_of(*segments, sums_to_zero) ? kFirmwareValid : kFirmwareChecksumInvalid;
}

// ---- Boot code ----

// Each answers nothing for an image that is made for one board only, else how it came out.
std::optional<int> fit_bios(const BootTarget& target, base::MutableBytes image, int offset,
                            bool mends_checksum) {
    if (!flash::is_common_bios(image)) return std::nullopt;
    int result = flash::check_bios(kEngineRules, image, target.chip, offset);
    if (result != 0 && !(result == kChecksumMismatch && mends_checksum)) return result;
    result = flash::patch_bios(kEngineRules, image, flash::BiosForm::Fc, target.subsystem_vendor,
                               target.model, target.kxp, offset);
    if (result != 0) return result;
    if (!flash::renew_checksum(kEngineRules, image, offset)) return kChecksumMismatch;
    return flash::check_bios(kEngineRules, image, target.chip, offset);
}

std::optional<int> fit_driver(const BootTarget& target, base::MutableBytes image, bool is_efi) {
    if (!(is_efi ? flash::is_common_efi : flash::is_common_fcode)(kEngineRules, target.chip))
        return std::nullopt;
    const auto check = is_efi ? flash::check_efi : flash::check_fcode;
    if (int result = check(kEngineRules, image, target.chip)) return result;
    if (int result = (is_efi ? flash::patch_efi : flash::patch_fcode)(kEngineRules, image, target.kxp))
        return result;
    return check(kEngineRules, image, target.chip);
}

std::optional<int> fit_image(const BootTarget& target, base::MutableBytes chain, const base::RomImage& found,
                             bool mends_checksum) {
    if (found.code != base::kRomBios && found.code != base::kRomFcode && found.code != base::kRomEfi)
        return std::nullopt;
    if (found.vendor != target.vendor) return kImageNotForHba;  // it would run on no port of the adapter
    const bool is_bios = found.code == base::kRomBios, is_efi = found.code == base::kRomEfi;
    const char* kind = is_bios ? "BIOS" : is_efi ? "EFI" : "FCode";
    VTCXLogMessage(kDebug, "ValidateUpdateOptionROM: %s version %d.%02d", kind, found.major, found.minor);
    const base::MutableBytes image = chain.subspan(found.offset, found.bytes.size());
    std::optional<int> result;
    try {
        result = is_bios ? fit_bios(target, image, static_cast<int>(found.offset), mends_checksum)
                         : fit_driver(target, image, is_efi);
    } catch (const base::OutOfView&) {
        result = kImageDataInvalid;
    }
    if (!result) VTCXLogMessage(kDebug, "ValidateUpdateOptionROM: Not a Common %s Image!", kind);
    return result;
}

// At least one image must be a common one.
int fit_chain(const BootTarget& target, base::MutableBytes chain) {
    int result = kImageNotForHba;
    base::RomWalk walk(chain);
    while (const auto image = walk.next_any())
        if (const auto fitted = fit_image(target, chain, *image, true)) {
            if (*fitted != kSuccess) return *fitted;
            result = kSuccess;
        }
    const int broken = broken_chain(walk);
    return broken ? broken : result;
}

bool has_known_firmware(const std::string& kxp) {
    const flash::BootChip* chip = flash::find_boot_chip(std::string_view(kxp).substr(3));
    return chip && chip->firmware;
}

int fit_whole_image(const BootTarget& target, base::MutableBytes image) {
    if (int status = fit_chain(target, image.first(kBootCodeSize))) return status;
    if (!has_known_firmware(target.kxp)) return kSuccess;
    return validateFirmware(image.subspan(kFirmwareOffset, kLargestFirmware), target.kxp);
}

}  // namespace

BootTarget::BootTarget(const SDMDevice& port, Subsystem ids)
    : vendor(port.DeviceChipProperty.VendorID),
      subsystem_vendor(ids.vendor),
      model(base::field_text(port.DeviceNodeProperty.Model)),
      chip(flash::chip_text(port.DeviceChipProperty.DeviceID)),
      kxp("KXP" + chip) {
    if (ids != ChipNameSuffixSubsystem) return;
    chip += 's';
    kxp += 'S';
}

bool is_accepted(int result) { return result == kSuccess || result == kFirmwareValid; }

int broken_chain(const base::RomWalk& walk) {
    const base::RomFault fault = walk.fault();
    if (fault == base::RomFault::None) return kSuccess;
    const bool has_header = fault != base::RomFault::NoHeader;
    VTCXLogMessage(kDebug, "%s",
                   fault == base::RomFault::Cut ? "Image reaches behind the end of its chain!"
                   : has_header                 ? "Failed to recognize data signature!"
                                                : "Failed to recognize header signature!");
    return has_header ? kImageDataInvalid : kImageHeaderInvalid;
}

std::optional<std::array<base::Bytes, 2>> firmware_segments(base::Bytes image) {
    constexpr u64 kLength = 12;  // in words
    std::array<base::Bytes, 2> segments;
    u64 place = 0;
    for (base::Bytes& segment : segments) {
        if (!base::holds(image, place + kLength, 4)) return std::nullopt;
        const auto bytes = base::part(image, place, base::load_be32(image, place + kLength) * u64{4});
        if (!bytes) return std::nullopt;
        segment = *bytes;
        place += segment.size();
    }
    return segments;
}

int validateFirmware(base::Bytes image, const std::string& kxp) {
    return has_known_firmware(kxp) && isCorrectFirmwareImage(image, kxp) ? computeFirmwareChecksum(image)
                                                                         : kFirmwareFileMismatch;
}

int validateUpdateMultibootOptionROM(const BootTarget& target, base::MutableBytes image, u32 region) {
    flash::LogScope log(kEngineLogs);
    VTCXLogMessage(kDebug, "validateUpdateMultibootOptionROM: %s (%s) region=0x%x size=%zu",
                   target.kxp.c_str(), target.chip.c_str(), region, image.size());
    if (region == kRegionFcFirmware)
        return image.size() > kLargestFirmware ? kFirmwareFileRefused : validateFirmware(image, target.kxp);
    if (region == kRegionFcBoot)
        return image.size() == kBootCodeSize ? fit_chain(target, image) : kBootFileRefused;
    const bool is_whole = region == kRegionWholeFlash && image.size() == kWholeImageSize;
    return is_whole ? fit_whole_image(target, image) : kFlashFileRefused;
}

int validateUpdateOptionROM(const BootTarget& target, base::MutableBytes image, std::size_t file_size,
                            u32 region) {
    flash::LogScope log(kEngineLogs);
    if (region == kRegionFcFirmware) return validateFirmware(image, target.kxp);
    const base::Bytes file = image.first(file_size);
    const base::RomFault fault = base::RomWalk(file).fault();
    if (fault == base::RomFault::NoHeader || fault == base::RomFault::NoData) return kFirmwareChecksumInvalid;
    base::RomWalk chain(file);
    while (const auto image = chain.next_any())
        if (image->vendor != target.vendor) return kImageNotForHba;
    if (broken_chain(chain)) return kFileSizeIncorrect;

    const auto first = base::RomWalk(file).next_any();
    if (first->code == base::kRomBios && !flash::is_common_bios(first->bytes))
        return flash::check_bios(kEngineRules, image, target.chip);
    base::RomWalk walk(file);
    while (const auto found = walk.next_any())
        if (int result = fit_image(target, image, *found, false).value_or(kSuccess)) return result;
    return kSuccess;
}
