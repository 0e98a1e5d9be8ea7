#include "flash/lib/boot_images.h"

#include "base/checksum.h"
#include "base/text.h"
#include "flash/lib/host.h"
#include "flash/lib/log.h"

namespace flash {

namespace {

// Fields of the maker's BIOS images.
constexpr std::size_t kSize = 2, kChip = 9, kType = 20, kVendor = 32, kDevice = 42, kCommon = 64, kModel = 68;
constexpr std::size_t kModelWidth = 19;

const char* prefix(BootRules rules) { return rules == kLibraryRules ? "cvfu" : ""; }  // of names in the log

const BootChip* find_chip(std::string_view kxp) {
    return kxp.starts_with("KXP") ? find_boot_chip(kxp.substr(3)) : nullptr;
}

// The image by the size that a BIOS gives itself.
std::optional<std::size_t> bios_size(base::Bytes image) {
    std::size_t size = base::load_u8(image, kSize) * std::size_t{512};
    return size && base::holds(image, 0, size) ? std::optional(size) : std::nullopt;
}
u8 checksum_of(BootRules rules, base::Bytes image, std::size_t size, int offset) {
    u8 sum = base::sum8(image.first(size - 2)), checksum = static_cast<u8>(-sum);
    trace("%sComputeChecksum: iOffset=%d (0x%x) iSize=%zu", prefix(rules), offset, offset, size);
    trace("%sComputeChecksum: check sum (*)=%d (0x%x)", prefix(rules), sum, sum);
    trace("%sComputeChecksum: check sum(~)=%d (0x%x)", prefix(rules), checksum, checksum);
    return checksum;
}
bool is_checksum(BootRules rules, u8 stored, u8 checksum) {
    trace("%sComputeChecksum: m_Data[iOffset + (iSize - 1)]=%d (0x%x)", prefix(rules), stored, stored);
    trace("%sComputeChecksum: exit %d", prefix(rules), stored == checksum);
    return stored == checksum;
}

std::string model_field(BootRules rules, std::string_view model) {
    const bool is_library = rules == kLibraryRules;
    std::string text = std::string(model.substr(0, is_library ? 17 : 18)) + (is_library ? "    " : " ");
    text.resize(kModelWidth);
    if (is_library) text.back() = '\0';
    return text;
}

// The device id in an image's data structure; nothing without a ROM signature.
std::size_t place_of_device(base::Bytes image) {
    return base::load_record<Pci_Header_t>(image).dataoffset + offsetof(Pci_Data_t, did);
}
u16 device_in(base::Bytes image) { return base::load_le16(image, place_of_device(image)); }
std::string device_text(base::Bytes image) { return base::format("%04x", device_in(image)); }

int check_rom_signature(BootRules rules, base::Bytes image) {
    if (base::load_le16(image, 0) == 0xAA55) return 0;
    return rules == kLibraryRules ? kNoRomSignature : kNoDataSignature;
}

bool is_other_fcode_of(BootRules rules, const BootChip* chip, base::Bytes image) {
    return rules == kEngineRules && chip && chip->other_fcode && chip->other_fcode == device_in(image);
}

int patch_driver(BootRules rules, base::MutableBytes image, const BootChip* chip, u8 BootChip::*makers) {
    if (!chip || !(chip->*makers & rules)) return rules == kLibraryRules ? kUnlistedChip : kUnknownHba;
    base::store_le16(image, place_of_device(image), chip->device());
    return 0;
}

char at(std::string_view text, std::size_t index) { return index < text.size() ? text[index] : '\0'; }

}  // namespace

std::string chip_text(u16 device) { return base::format("%04X", device); }

bool is_common_bios(base::Bytes image) {
    return base::holds(image, kCommon, 4) && base::text_at(image, kCommon, 4) == "MODL";
}
bool is_common_efi(BootRules rules, std::string_view chip) {
    const BootChip* row = find_boot_chip(chip.substr(0, 4));
    return row && row->common_efi & rules;
}
bool is_common_fcode(BootRules rules, std::string_view chip) {
    const BootChip* row = find_boot_chip(chip.substr(0, 4));
    return row && row->common_fcode & rules;
}

bool has_good_checksum(BootRules rules, base::Bytes image, int offset) {
    auto size = bios_size(image);
    return size && is_checksum(rules, image[*size - 1], checksum_of(rules, image, *size, offset));
}
bool renew_checksum(BootRules rules, base::MutableBytes image, int offset) {
    auto size = bios_size(image);
    if (!size) return false;
    u8 checksum = image[*size - 1] = checksum_of(rules, image, *size, offset);
    trace("%sComputeChecksum: Updating check sum 0x%x at offset 0x%zx", prefix(rules), checksum,
          offset + *size - 1);
    return is_checksum(rules, checksum, checksum);
}

bool isBIOSImage(base::Bytes file, int offset) {
    constexpr std::size_t kFileSize = 0x20000;
    return file.size() == kFileSize && offset >= 0 && base::holds(file, offset, kSize + 1) &&
           has_good_checksum(kEngineRules, file.subspan(offset), offset);
}

int check_bios(BootRules rules, base::Bytes image, std::string_view chip, int offset) {
    if (!is_common_bios(image)) {
        trace("Validate: Standard BIOS file detected.");
        return base::text_at(image, kChip, 4) == chip.substr(0, 4) ? 0 : kInvalidSsid;
    }
    const u8 type = base::load_u8(image, kType);
    const std::string name(chip);
    trace("Validate: Common BIOS file detected (hw=%s hba_code=%X%s", name.c_str(), type,
          rules == kLibraryRules ? "" : ")");
    const BiosRule* rule = find_bios_rule(rules, chip);
    if (!rule) {
        if (rules != kLibraryRules) trace("Validate: Unknown KXP %s", name.c_str());
        return kInvalidSsid;
    }
    if (rule->says == BiosRule::kItsType) trace("Validate: m_Data[0x%zx]=0x%x", offset + kType, type);
    if (rule->accepts(type)) return has_good_checksum(rules, image, offset) ? 0 : kBadChecksum;
    if (rule->says == BiosRule::kRefusal)
        trace("Validate: ERROR_INVALID_SSID %s ADAPTER_TYPE_CODE_OFFSET 0X%X", name.c_str(), type);
    return kInvalidSsid;
}

int check_efi(BootRules rules, base::Bytes image, std::string_view chip) {
    if (int status = check_rom_signature(rules, image)) return status;
    // The second digit is the generation; drivers of the 66xx chips serve all.
    char generation = device_text(image)[1];
    return generation == at(chip, 1) || generation == '6' ? 0 : kOtherChip;
}

int check_fcode(BootRules rules, base::Bytes image, std::string_view chip) {
    if (int status = check_rom_signature(rules, image)) return status;
    std::string device = device_text(image);
    if (is_other_fcode_of(rules, find_boot_chip(chip), image)) {
        trace("validateFCode(PCI): hardwareType = %s, Buffer KXP[0]=%x KXP[1]=%x KXP[2]=%x KXP[3]= %x",
              std::string(chip).c_str(), device[0], device[1], device[2], device[3]);
        return 0;
    }
    const bool fits = needs_own_fcode(chip) ? device == chip.substr(0, 4) : device[1] == at(chip, 1);
    return fits ? 0 : kOtherChip;
}

int patch_bios(BootRules rules, base::MutableBytes image, BiosForm form, u16 subsystem_vendor,
               std::string_view model, std::string_view kxp, int offset) {
    const bool is_fc = form == BiosForm::Fc;
    const std::string name = is_fc ? prefix(rules) + std::string("UpdateImage") : "UpdateiSCSIImage";
    int status = 0;
    auto unknown = [&] {
        cvfuLogMessage(kError, "%s: Unknown hardware type (%s)!", name.c_str(), std::string(kxp).c_str());
        status = kUnknownHba;
    };
    auto log_device = [&] {
        for (std::size_t at : {kDevice + 1, kDevice})
            if (is_fc) trace("%s: ssdid[0x%zx]=0x%02x", name.c_str(), offset + at, base::load_u8(image, at));
    };
    if (is_fc) trace("%s: Updating BIOS image with offset=0x%x  (%d)...", name.c_str(), offset, offset);
    base::store_text(image, kModel, model_field(rules, model));
    base::store_text(image, kChip, kxp.substr(kxp.find("KXP") == kxp.npos ? 0 : 3, 4));

    const BootChip* chip = find_chip(kxp);
    const bool known = chip && (is_fc ? chip->bios : chip->iscsi) & rules;
    const u8 type = !known ? 0 : is_fc ? chip->type : chip->iscsi_type;
    if (type == 0)
        unknown();
    else if (rules != kLibraryRules || !chip->library_keeps_type)
        base::store_u8(image, kType, type);
    base::store_le16(image, kVendor, subsystem_vendor);
    log_device();
    if (known)
        base::store_le16(image, kDevice, chip->device());
    else
        unknown();
    log_device();
    return status;
}

int patch_efi(BootRules rules, base::MutableBytes image, std::string_view kxp) {
    return patch_driver(rules, image, find_chip(kxp), &BootChip::efi);
}

int patch_fcode(BootRules rules, base::MutableBytes image, std::string_view kxp) {
    const std::string name(kxp);
    if (is_other_fcode_of(rules, find_chip(kxp), image)) {
        const int low = static_cast<int>(place_of_device(image));
        trace("updateImageFCode: KXPString = %s, Buffer m_Data[%d]=%x m_Data[%d]=%x", name.c_str(), low,
              image[low], low + 1, image[low + 1]);
        return 0;
    }
    const int status = patch_driver(rules, image, find_chip(kxp), &BootChip::fcode);
    if (status && rules == kLibraryRules)
        cvfuLogMessage(kError, "cvfuUpdateImageFCode: Unknown hardware type (%s)!", name.c_str());
    else if (status)
        trace("updateImageFCode: Unknown hardware type (%s)!", name.c_str());
    return status;
}

}  // namespace flash

using namespace flash;

int cvfuComputeChecksum(int bUpdate, uint8_t* m_Data, int iOffset) {
    return answer(0, [&] {
        base::MutableBytes image = vouched_boot_code(m_Data + iOffset);
        return int{bUpdate ? renew_checksum(kLibraryRules, image, iOffset)
                           : has_good_checksum(kLibraryRules, image, iOffset)};
    });
}
int cvfuIsCommonBIOSImage(const uint8_t* m_Data, int iOffset) {
    return is_common_bios(vouched_boot_code(m_Data + iOffset));
}
int cvfuValidate(const uint8_t* m_Data, const char* adapterhwtype, int iOffset) {
    return answer(int{kInvalidSsid}, [&] {
        return check_bios(kLibraryRules, vouched_boot_code(m_Data + iOffset), adapterhwtype, iOffset);
    });
}
int cvfuUpdateImage(uint16_t, uint16_t subsysVendorId, uint8_t* m_Data, const char* HBAModel,
                    const char* KXPString, int iOffset) {
    return answer(int{kUnknownHba}, [&] {
        return patch_bios(kLibraryRules, vouched_boot_code(m_Data + iOffset), BiosForm::Fc, subsysVendorId,
                          HBAModel, KXPString, iOffset);
    });
}
int cvfuUpdateiSCSIImage(uint16_t, uint16_t subsysVendorId, uint8_t* m_Data, const char* HBAModel,
                         const char* KXPString, int iOffset) {
    return answer(int{kUnknownHba}, [&] {
        return patch_bios(kLibraryRules, vouched_boot_code(m_Data + iOffset), BiosForm::Iscsi, subsysVendorId,
                          HBAModel, KXPString);
    });
}

int cvfuIsCommonEFIImage(const uint8_t*, const char* hardwareType) {
    return is_common_efi(kLibraryRules, hardwareType);
}
int cvfuIsCommonFCodeImage(const uint8_t*, const char* hardwareType) {
    return is_common_fcode(kLibraryRules, hardwareType);
}

int cvfuValidateEFI(const uint8_t* m_Data, const char* adapterhwtype, int iOffset) {
    return answer(int{kOtherChip}, [&] {
        return check_efi(kLibraryRules, vouched_boot_code(m_Data + iOffset), adapterhwtype);
    });
}

int cvfuValidateFCode(const uint8_t* m_Data, const char* hardwareType, int iType, int iOffset) {
    if (iType == 0)
        return answer(int{kOtherChip}, [&] {
            return check_fcode(kLibraryRules, vouched_boot_code(m_Data + iOffset), hardwareType);
        });
    // For SBus the chip stands in the code, as text.
    constexpr std::size_t kSbusChip = 0x18038;
    std::string_view chip = hardwareType;
    bool same_family = m_Data[kSbusChip] == at(chip, 0) || !chip.starts_with("64");
    if (!same_family || m_Data[kSbusChip + 1] != at(chip, 1)) return kOtherChip;
    return m_Data[0] == 0xF1 ? 0 : kNoRomSignature;
}

int cvfuUpdateImageEFI(uint16_t, uint16_t, uint8_t* m_Data, const char* KXPString, int iOffset) {
    return answer(int{kUnlistedChip},
                  [&] { return patch_efi(kLibraryRules, vouched_boot_code(m_Data + iOffset), KXPString); });
}
int cvfuUpdateImageFCode(uint16_t, uint16_t, uint8_t* m_Data, const char* KXPString, int iOffset) {
    return answer(int{kUnlistedChip},
                  [&] { return patch_fcode(kLibraryRules, vouched_boot_code(m_Data + iOffset), KXPString); });
}
