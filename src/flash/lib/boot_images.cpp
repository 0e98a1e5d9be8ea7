#include "flash/lib/boot_images.h"

#include "base/checksum.h"
#include "base/text.h"
#include "flash/lib/host.h"
#include "flash/lib/rom_chain.h"

namespace flash {

namespace {

// Fields of the maker's BIOS images.
constexpr std::size_t kSize = 2, kChip = 9, kType = 20, kVendor = 32, kDevice = 42, kCommon = 64, kModel = 68;
constexpr std::size_t kModelWidth = 19;

// Adapters that common boot images can be made for.
constexpr i16 kKeep = -1;    // the image keeps its type code
constexpr i16 kNoCode = -2;  // takes the device id, but has no type code
constexpr i16 kNone = -3;
struct Chip {
    const char* name;
    i16 type, iscsi_type;    // type code of a BIOS in its Fibre Channel and FCoE form, and in its iSCSI form
    bool has_driver;         // EFI and FCode images can be made for it
    bool has_common_driver;  // and are the same for several chips
};
// clang-format off
constexpr Chip kChips[] = {
    {"6410",  21,      kNone,   false, false},
    {"6430",  26,      kNone,   false, false},
    {"6440",  29,      kNone,   true,  true},
    {"6440S", 33,      kNone,   true,  true},
    {"6520",  34,      kNone,   true,  true},
    {"6540",  37,      kNone,   true,  true},
    {"7810",  31,      kNone,   false, false},
    {"7820",  32,      kNone,   true,  true},
    {"7710",  41,      kNone,   true,  true},
    {"7720",  40,      kNone,   true,  true},
    {"6620",  47,      kNone,   true,  true},
    {"9510",  49,      kNone,   true,  true},
    {"9110",  50,      kNoCode, true,  true},   // Kallor FCoE
    {"9120",  51,      51,      true,  false},  // R7V FCoE
    {"9125",  kNone,   53,      true,  false},  // R7V iSCSI
    {"9135",  kKeep,   kNone,   true,  false},  // Orvell FCoE
    {"9835",  kKeep,   kNone,   true,  false},
    {"9140",  kKeep,   kKeep,   true,  false},  // Orvell iSCSI
    {"6110",  kKeep,   kNone,   true,  false},  // Orvell Fibre Channel
    {"6935",  kKeep,   kNone,   true,  false},
    {"9150",  65,      kNone,   true,  false},  // Breska FCoE
    {"9155",  66,      66,      true,  false},  // Breska iSCSI
    {"9160",  68,      kNone,   true,  false},
};

// Type codes that a common BIOS must have, or must not have, to serve a chip. The first row that names the
// chip wins: by its whole text, or by a part of it.
enum Named : bool { kIs, kHas };
enum Codes : bool { kOneOf, kNoneOf };
enum Says : u8 { kNothing, kItsType, kRefusal };  // in the log
struct BiosRule {
    Named named;
    const char* chips[5];
    Codes codes;
    u8 types[11];  // 0: unused
    Says says = kNothing;
};
constexpr BiosRule kBiosRules[] = {
    {kIs,  {"6440S", "6440s"},                        kOneOf,  {33}},
    {kIs,  {"6440"},                                  kOneOf,  {31, 29}},
    {kHas, {"64"},                                    kNoneOf, {31, 32}},
    {kHas, {"65", "77"},                              kNoneOf, {31, 32, 29, 33, 49}},
    {kHas, {"78"},                                    kOneOf,  {31, 32}},
    {kHas, {"66"},                                    kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49}},
    {kHas, {"95"},                                    kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41}, kItsType},
    {kHas, {"9110"},                                  kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49, 47}},
    {kHas, {"9120", "9125"},                          kNoneOf, {31, 32, 29, 33, 34, 37, 40, 41, 49, 47, 50}, kRefusal},
    {kHas, {"6110", "6935", "9135", "9835", "9140"},  kNoneOf, {}},
    {kHas, {"9150", "9155", "9160"},                  kNoneOf, {}},
};
// clang-format on

const Chip* find_chip(std::string_view kxp) {
    for (const Chip& chip : kChips)
        if (kxp.starts_with("KXP") && kxp.substr(3) == chip.name) return &chip;
    return nullptr;
}
u16 device_of(const Chip& chip) {
    return static_cast<u16>(*base::parse_number(std::string_view(chip.name).substr(0, 4), 16));
}

bool applies(const BiosRule& rule, std::string_view chip) {
    for (const char* text : rule.chips)
        if (text && (rule.named == kIs ? chip == text : chip.find(text) != chip.npos)) return true;
    return false;
}
bool accepts(const BiosRule& rule, u8 type) {
    bool listed =
        type && std::find(std::begin(rule.types), std::end(rule.types), type) != std::end(rule.types);
    return listed == (rule.codes == kOneOf);
}

// The image by the size that a BIOS gives itself.
std::optional<std::size_t> bios_size(base::Bytes image) {
    std::size_t size = base::load_u8(image, kSize) * std::size_t{512};
    return size && base::holds(image, 0, size) ? std::optional(size) : std::nullopt;
}
u8 checksum_of(base::Bytes image, std::size_t size, int offset) {
    u8 sum = base::sum8(image.first(size - 2)), checksum = static_cast<u8>(-sum);
    cvfuLogMessage(kDebug, "cvfuComputeChecksum: iOffset=%d (0x%x) iSize=%zu", offset, offset, size);
    cvfuLogMessage(kDebug, "cvfuComputeChecksum: check sum (*)=%d (0x%x)", sum, sum);
    cvfuLogMessage(kDebug, "cvfuComputeChecksum: check sum(~)=%d (0x%x)", checksum, checksum);
    return checksum;
}
bool is_checksum(u8 stored, u8 checksum) {
    cvfuLogMessage(kDebug, "cvfuComputeChecksum: m_Data[iOffset + (iSize - 1)]=%d (0x%x)", stored, stored);
    cvfuLogMessage(kDebug, "cvfuComputeChecksum: exit %d", stored == checksum);
    return stored == checksum;
}

bool is_common_bios(base::Bytes image) {
    return base::holds(image, kCommon, 4) && base::text_at(image, kCommon, 4) == "MODL";
}

// The device id in an image's data structure; nothing without a ROM signature.
std::size_t place_of_device(base::Bytes image) {
    return base::load_record<Pci_Header_t>(image).dataoffset + offsetof(Pci_Data_t, did);
}
bool has_rom_signature(base::Bytes image) { return base::load_le16(image, 0) == 0xAA55; }
std::string device_text(base::Bytes image) {
    return base::format("%04x", base::load_le16(image, place_of_device(image)));
}

char at(std::string_view text, std::size_t index) { return index < text.size() ? text[index] : '\0'; }

}  // namespace

std::string chip_text(u16 device) { return base::format("%04X", device); }

bool has_good_checksum(base::Bytes image, int offset) {
    auto size = bios_size(image);
    return size && is_checksum(image[*size - 1], checksum_of(image, *size, offset));
}
bool renew_checksum(base::MutableBytes image, int offset) {
    auto size = bios_size(image);
    if (!size) return false;
    u8 checksum = image[*size - 1] = checksum_of(image, *size, offset);
    cvfuLogMessage(kDebug, "cvfuComputeChecksum: Updating check sum 0x%x at offset 0x%zx", checksum,
                   offset + *size - 1);
    return is_checksum(checksum, checksum);
}

int check_bios(base::Bytes image, std::string_view chip, int offset) {
    if (!is_common_bios(image)) {
        cvfuLogMessage(kDebug, "Validate: Standard BIOS file detected.");
        return base::text_at(image, kChip, 4) == chip.substr(0, 4) ? 0 : kInvalidSsid;
    }
    u8 type = base::load_u8(image, kType);
    cvfuLogMessage(kDebug, "Validate: Common BIOS file detected (hw=%s hba_code=%X",
                   std::string(chip).c_str(), type);
    for (const BiosRule& rule : kBiosRules) {
        if (!applies(rule, chip)) continue;
        if (rule.says == kItsType)
            cvfuLogMessage(kDebug, "Validate: m_Data[0x%zx]=0x%x", offset + kType, type);
        if (!accepts(rule, type)) {
            if (rule.says == kRefusal)
                cvfuLogMessage(kDebug, "Validate: ERROR_INVALID_SSID %s ADAPTER_TYPE_CODE_OFFSET 0X%X",
                               std::string(chip).c_str(), type);
            return kInvalidSsid;
        }
        return has_good_checksum(image, offset) ? 0 : kBadChecksum;
    }
    return kInvalidSsid;
}

int check_efi(base::Bytes image, std::string_view chip) {
    if (!has_rom_signature(image)) return kNoRomSignature;
    // The second digit is the generation; drivers of the 66xx chips serve all.
    char generation = device_text(image)[1];
    return generation == at(chip, 1) || generation == '6' ? 0 : kOtherChip;
}

int check_fcode(base::Bytes image, std::string_view chip) {
    if (!has_rom_signature(image)) return kNoRomSignature;
    std::string device = device_text(image);
    bool own_driver = chip.starts_with("63") || chip == "6410" || chip == "6420" || chip == "6430";
    return own_driver ? (device == chip.substr(0, 4) ? 0 : kOtherChip)
                      : (device[1] == at(chip, 1) ? 0 : kOtherChip);
}

int patch_bios(base::MutableBytes image, BiosForm form, u16 subsystem_vendor, std::string_view model,
               std::string_view kxp, int offset) {
    const char* name = form == BiosForm::Fc ? "cvfuUpdateImage" : "UpdateiSCSIImage";
    int status = 0;
    auto unknown = [&] {
        cvfuLogMessage(kError, "%s: Unknown hardware type (%s)!", name, std::string(kxp).c_str());
        status = kUnknownHba;
    };
    auto log_device = [&] {
        for (std::size_t at : {kDevice + 1, kDevice})
            if (form == BiosForm::Fc)
                cvfuLogMessage(kDebug, "cvfuUpdateImage: ssdid[0x%zx]=0x%02x", offset + at,
                               base::load_u8(image, at));
    };
    if (form == BiosForm::Fc)
        cvfuLogMessage(kDebug, "cvfuUpdateImage: Updating BIOS image with offset=0x%x  (%d)...", offset,
                       offset);
    std::string text = std::string(model.substr(0, 17)) + "    ";
    text.resize(kModelWidth);
    text.back() = '\0';
    base::store_text(image, kModel, text);

    std::string chip(kxp.substr(kxp.find("KXP") == kxp.npos ? 0 : std::min<std::size_t>(3, kxp.size()), 4));
    base::store_text(image, kChip, chip);

    const Chip* row = find_chip(kxp);
    i16 type = !row ? kNone : form == BiosForm::Fc ? row->type : row->iscsi_type;
    if (type == kNone || type == kNoCode)
        unknown();
    else if (type != kKeep)
        base::store_u8(image, kType, static_cast<u8>(type));
    base::store_le16(image, kVendor, subsystem_vendor);
    log_device();
    if (type == kNone)
        unknown();
    else
        base::store_le16(image, kDevice, device_of(*row));
    log_device();
    return status;
}

int patch_efi(base::MutableBytes image, std::string_view kxp) {
    const Chip* chip = find_chip(kxp);
    if (!chip || !chip->has_driver) return kUnlistedChip;
    base::store_le16(image, place_of_device(image), device_of(*chip));
    return 0;
}

int patch_fcode(base::MutableBytes image, std::string_view kxp) {
    int status = patch_efi(image, kxp);
    if (status)
        cvfuLogMessage(kError, "cvfuUpdateImageFCode: Unknown hardware type (%s)!", std::string(kxp).c_str());
    return status;
}

}  // namespace flash

using namespace flash;

static bool has_common_driver(std::string_view hardware_type) {
    for (const Chip& chip : kChips)
        if (chip.has_common_driver && hardware_type.substr(0, 4) == std::string_view(chip.name).substr(0, 4))
            return true;
    return false;
}

int cvfuComputeChecksum(int bUpdate, uint8_t* m_Data, int iOffset) {
    return answer(0, [&] {
        base::MutableBytes image = vouched_boot_code(m_Data + iOffset);
        return int{bUpdate ? renew_checksum(image, iOffset) : has_good_checksum(image, iOffset)};
    });
}
int cvfuIsCommonBIOSImage(const uint8_t* m_Data, int iOffset) {
    return is_common_bios(vouched_boot_code(m_Data + iOffset));
}
int cvfuValidate(const uint8_t* m_Data, const char* adapterhwtype, int iOffset) {
    return answer(int{kInvalidSsid},
                  [&] { return check_bios(vouched_boot_code(m_Data + iOffset), adapterhwtype, iOffset); });
}
int cvfuUpdateImage(uint16_t, uint16_t subsysVendorId, uint8_t* m_Data, const char* HBAModel,
                    const char* KXPString, int iOffset) {
    return answer(int{kUnknownHba}, [&] {
        return patch_bios(vouched_boot_code(m_Data + iOffset), BiosForm::Fc, subsysVendorId, HBAModel,
                          KXPString, iOffset);
    });
}
int cvfuUpdateiSCSIImage(uint16_t, uint16_t subsysVendorId, uint8_t* m_Data, const char* HBAModel,
                         const char* KXPString, int iOffset) {
    return answer(int{kUnknownHba}, [&] {
        return patch_bios(vouched_boot_code(m_Data + iOffset), BiosForm::Iscsi, subsysVendorId, HBAModel,
                          KXPString);
    });
}

int cvfuIsCommonEFIImage(const uint8_t*, const char* hardwareType) { return has_common_driver(hardwareType); }
int cvfuIsCommonFCodeImage(const uint8_t*, const char* hardwareType) {
    return has_common_driver(hardwareType);
}

int cvfuValidateEFI(const uint8_t* m_Data, const char* adapterhwtype, int iOffset) {
    return answer(int{kOtherChip},
                  [&] { return check_efi(vouched_boot_code(m_Data + iOffset), adapterhwtype); });
}

int cvfuValidateFCode(const uint8_t* m_Data, const char* hardwareType, int iType, int iOffset) {
    if (iType == 0)
        return answer(int{kOtherChip},
                      [&] { return check_fcode(vouched_boot_code(m_Data + iOffset), hardwareType); });
    // For SBus the chip stands in the code, as text.
    constexpr std::size_t kSbusChip = 0x18038;
    std::string_view chip = hardwareType;
    bool same_family = m_Data[kSbusChip] == at(chip, 0) || !chip.starts_with("64");
    if (!same_family || m_Data[kSbusChip + 1] != at(chip, 1)) return kOtherChip;
    return m_Data[0] == 0xF1 ? 0 : kNoRomSignature;
}

int cvfuUpdateImageEFI(uint16_t, uint16_t, uint8_t* m_Data, const char* KXPString, int iOffset) {
    return answer(int{kUnlistedChip},
                  [&] { return patch_efi(vouched_boot_code(m_Data + iOffset), KXPString); });
}
int cvfuUpdateImageFCode(uint16_t, uint16_t, uint8_t* m_Data, const char* KXPString, int iOffset) {
    return answer(int{kUnlistedChip},
                  [&] { return patch_fcode(vouched_boot_code(m_Data + iOffset), KXPString); });
}
