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
    constexpr u64 kLength = 12;  // of a segment, in words
    const u64 first = base::load_be32(image, kLength) * u64{4};
    if (!base::holds(image, first + kLength, 4)) return kMultibootChecksumInvalid;
    const auto second = base::part(image, first, base::load_be32(image, first + kLength) * u64{4});
    if (!second) return kMultibootChecksumInvalid;
    return sums_to_zero(image.first(first)) && sums_to_zero(*second) ? kFirmwareValid
                                                                     : kFirmwareChecksumInvalid;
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

std::optional<int> fit_image(const BootTarget& target, base::MutableBytes chain, std::size_t offset,
                             const Pci_Data_t& data, bool mends_checksum) {
    if (data.codetype != base::kRomBios && data.codetype != base::kRomFcode && data.codetype != base::kRomEfi)
        return std::nullopt;
    const bool is_bios = data.codetype == base::kRomBios, is_efi = data.codetype == base::kRomEfi;
    const char* kind = is_bios ? "BIOS" : is_efi ? "EFI" : "FCode";
    VTCXLogMessage(kDebug, "ValidateUpdateOptionROM: %s version %d.%02d", kind, data.revisionlevel[1],
                   data.revisionlevel[0]);
    const base::MutableBytes image = chain.subspan(offset);
    std::optional<int> result;
    try {
        result = is_bios ? fit_bios(target, image, static_cast<int>(offset), mends_checksum)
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
    Pci_Data_t data;
    for (std::size_t offset = 0;; offset += cvfuGetImageLength(&data)) {
        if (int status = read_image_headers(chain, offset, data)) return status;
        if (auto fitted = fit_image(target, chain, offset, data, true)) {
            if (*fitted != kSuccess) return *fitted;
            result = kSuccess;
        }
        if (cvfuIsLastImage(&data)) return result;
        if (data.imagelength == 0) return kImageHeaderInvalid;
    }
}

}  // namespace

BootTarget::BootTarget(const SDMDevice& port, Subsystem ids)
    : subsystem_vendor(ids.vendor),
      model(base::field_text(port.DeviceNodeProperty.Model)),
      chip(flash::chip_text(port.DeviceChipProperty.DeviceID)),
      kxp("KXP" + chip) {
    if (ids != ChipNameSuffixSubsystem) return;
    chip += 's';
    kxp += 'S';
}

bool is_accepted(int result) { return result == kSuccess || result == kFirmwareValid; }

int read_image_headers(base::Bytes chain, std::size_t offset, Pci_Data_t& data) {
    if (!base::holds(chain, offset, sizeof(Pci_Header_t)) || base::load_le16(chain, offset) != 0xAA55) {
        VTCXLogMessage(kDebug, "Failed to recognize header signature!");
        return kImageHeaderInvalid;
    }
    const u64 place = offset + base::load_record<Pci_Header_t>(chain, offset).dataoffset;
    if (!base::holds(chain, place, sizeof data) || base::text_at(chain, place, 4) != "PCIR") {
        VTCXLogMessage(kDebug, "Failed to recognize data signature!");
        return kImageDataInvalid;
    }
    data = base::load_record<Pci_Data_t>(chain, place);
    return kSuccess;
}

int validateFirmware(base::Bytes image, const std::string& kxp) {
    constexpr std::string_view kChips[] = {"KXP6520", "KXP6540", "KXP6620", "KXP9110"};
    const bool known = std::ranges::any_of(kChips, [&](auto chip) { return base::same_word(kxp, chip); });
    return known && isCorrectFirmwareImage(image, kxp) ? computeFirmwareChecksum(image)
                                                       : kFirmwareFileMismatch;
}

int validateUpdateMultibootOptionROM(const BootTarget& target, base::MutableBytes image, u32& region) {
    constexpr u32 kLargestFirmware = 0x40000;
    flash::LogScope log(kEngineLogs);
    VTCXLogMessage(kDebug, "validateUpdateMultibootOptionROM: %s (%s) region=0x%x size=%zu",
                   target.kxp.c_str(), target.chip.c_str(), region, image.size());
    if (region == kRegionFcFirmware)
        return image.size() > kLargestFirmware ? kFirmwareFileRefused : validateFirmware(image, target.kxp);
    if (region == kRegionFcBoot)
        return image.size() == kBootCodeSize ? fit_chain(target, image) : kBootFileRefused;
    const bool any_size = region != kRegionNone && region != kRegionWholeFlash;
    region = kRegionWholeFlash;
    return any_size || image.size() == kWholeImageSize ? fit_chain(target, image) : kFlashFileRefused;
}

int validateUpdateOptionROM(const BootTarget& target, base::MutableBytes image, std::size_t file_size,
                            u32 region) {
    flash::LogScope log(kEngineLogs);
    if (region == kRegionFcFirmware) return validateFirmware(image, target.kxp);
    const base::Bytes file = image.first(file_size);
    Pci_Data_t data;
    if (read_image_headers(file, 0, data) != kSuccess) return kFirmwareChecksumInvalid;
    if (data.codetype == base::kRomBios) {
        const auto fitted = fit_image(target, image, 0, data, false);
        if (!fitted) return flash::check_bios(kEngineRules, image, target.chip);
        if (*fitted != kSuccess) return *fitted;
    }
    for (std::size_t offset = 0; !cvfuIsLastImage(&data) && data.imagelength != 0;) {
        offset += cvfuGetImageLength(&data);
        if (read_image_headers(file, offset, data) != kSuccess) break;
        if (int result = fit_image(target, image, offset, data, false).value_or(kSuccess)) return result;
    }
    return kSuccess;
}
