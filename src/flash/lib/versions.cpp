// Versions as users see them, of an image file and of an adapter's flash.
#include "base/text.h"
#include "flash/lib/boot_versions.h"
#include "flash/lib/components.h"
#include "flash/lib/host.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/validate.h"
#include "flash/lib/variant.h"

static_assert(sizeof(CVFU_FW_IMAGE_VERSIONS) == 480);

namespace flash {

namespace {

using Texts = CVFU_FW_IMAGE_VERSIONS;
using Text = char (Texts::*)[24];

enum class Form {
    Padded,       // 5.02.07
    Plain,        // 5.2.7
    Two,          // 5.2
    Digits,       // 3.0.1.1a: the first byte's digits, then the second byte
    ShortDigits,  // 2.1.10
};

std::string in_form(Form form, u32 major, u32 minor, u32 sub) {
    std::string digits = base::format("%.2x", major);
    switch (form) {
        case Form::Padded:
            return base::format("%u.%.2u.%.2u", major, minor, sub);
        case Form::Plain:
            return base::format("%u.%u.%u", major, minor, sub);
        case Form::Two:
            return base::format("%u.%u", major, minor);
        case Form::Digits:
            return base::format("%c.0.%c.%x", digits[0], digits[1], minor);
        case Form::ShortDigits:
            return base::format("%c.%c.%x", digits[0], digits[1], minor);
    }
    return "";
}

struct Row {
    const char* name;  // in the log
    Text text;
    std::size_t version;  // first field of the New group
    Form form;
    Protocol protocol = Protocol::None;  // of boot code
};
constexpr Form kNicFcodeForm = variant::kPlainBootVersions ? Form::Two : Form::Digits;
constexpr Form kIscsiEfiForm = variant::kPlainBootVersions ? Form::Two : Form::ShortDigits;

#define TEXT(field) #field, &Texts::field
constexpr Row kRows[] = {
    {TEXT(FCFirmwareVersion), NEW_VERSION(RiscFw), Form::Padded},
    {TEXT(FCoEFirmwareVersion), NEW_VERSION(FCoERiscFw), Form::Padded},
    {nullptr, &Texts::NICFirmwareVersion, NEW_VERSION(MpiFw), Form::Padded},  // where there is no other
    {TEXT(NICFirmwareVersion), NEW_VERSION(R7VFirmware), Form::Padded},
    {TEXT(NicBiosBoot), NEW_VERSION(PxeBoot), Form::Digits, Protocol::Nic},
    {TEXT(NicFCodeBoot), NEW_VERSION(NicFCode), kNicFcodeForm, Protocol::Nic},
    {TEXT(NicEFIBoot), NEW_VERSION(NicEfi), Form::Digits, Protocol::Nic},
    {TEXT(FCBiosBoot), NEW_VERSION(Bios), Form::Two, Protocol::Fc},
    {TEXT(FCFCodeBoot), NEW_VERSION(FCode), Form::Two, Protocol::Fc},
    {TEXT(FCEFIBoot), NEW_VERSION(EFI), Form::Two, Protocol::Fc},
    {TEXT(FCoEBiosBoot), NEW_VERSION(FCoEBios), Form::Two, Protocol::Fcoe},
    {TEXT(FCoEFCodeBoot), NEW_VERSION(FCoEFCode), Form::Two, Protocol::Fcoe},
    {TEXT(FCoEEFIBoot), NEW_VERSION(FCoEEFI), Form::Two, Protocol::Fcoe},
    {TEXT(iSCSIBiosBoot), NEW_VERSION(iSCSIBios), Form::Two, Protocol::Iscsi},
    {TEXT(iSCSIFCodeBoot), NEW_VERSION(iSCSIFCode), Form::Two, Protocol::Iscsi},
    {TEXT(iSCSIEFIBoot), NEW_VERSION(iSCSIEfi), kIscsiEfiForm, Protocol::Iscsi},
    {TEXT(CRBInit), NEW_VERSION(CRBinit), Form::Plain},
    {TEXT(PegTune), NEW_VERSION(Pegtune), Form::Plain},
    {TEXT(BootLoader), NEW_VERSION(Bootlaoder), Form::Plain},
};

void set_text(const Row& row, const MultibootVersions& versions, Texts& texts) {
    const u8* version = reinterpret_cast<const u8*>(&versions) + row.version;
    bool has_sub = row.form == Form::Padded || row.form == Form::Plain;  // else the next group follows
    u8 sub = has_sub ? version[2] : u8{0};
    if (version[0] || version[1] || sub)
        base::set_field(texts.*row.text, in_form(row.form, version[0], version[1], sub));
}

void set_package(Texts& texts, u32 major, u32 minor, u32 sub) {
    base::set_field(texts.MultiBootVersion, in_form(Form::Padded, major, minor, sub));
    base::set_field(texts.MultiBootVersionF2, in_form(Form::Plain, major, minor, sub));
}

void log_texts(const Texts& texts) {
    auto log = [&texts](const char* name, Text text) {
        if (name && *(texts.*text)) cvfuLogMessage(kDebug, "cvfuGetFlashVersions: %s=%s", name, texts.*text);
    };
    log(TEXT(MultiBootVersion));
    log(TEXT(MultiBootVersionF2));
    for (const Row& row : kRows) log(row.name, row.text);
}

// ---- A file, without an adapter ----

// The family that the file's default list names.
Family family_of(const LayoutTable& table) {
    for (Family family : {Family::R7V, Family::Orvell, Family::Breska})
        if (is_in_default_list(table, adapter(function_of(family, Protocol::Nic), 0xFFFF, 0xFFFF)))
            return family;
    return Family::Kallor;
}

// Reads on behind a bad component; the last failure is the result.
CVFU_STATUS component_versions(const LayoutTable& table, MultibootVersions& versions) {
    const FamilyRules& family = *rules_of(family_of(table));
    file_version(versions, NEW_VERSION(Multiboot), table.header.imageVersion);
    CVFU_STATUS status = CVFU_SUCCESS;
    for (const ILT_Region_t& region : table.regions) {
        if (family.family != Family::Kallor) {
            if (check_component(family, region, table.file, versions)) status = CVFU_INVALID_IMAGE;
        } else if (region.regionType == kRegionMpiFirmware) {
            file_version(versions, NEW_VERSION(MpiFw),
                         {region.regionVerMajor, region.regionVerMinor, region.regionVerUpdate});
            cvfuLogMessage(kDebug, "cvfuGetImageFWVersions() NewMpiFwVersion=[%u.%u.%u]",
                           region.regionVerMajor, region.regionVerMinor, region.regionVerUpdate);
        } else {
            cvfuLogMessage(kDebug, "cvfuGetImageFWVersions: Unknown DeviceID %x",
                           function_of(family.family, Protocol::Nic));
            status = CVFU_UNKNOWN_DEVICE;
        }
    }
    cvfuLogMessage(kDebug, "cvfuGetImageFWVersions: complete with status=%u", status);
    return status;
}

// Files of firmware alone have a version block near their end.
constexpr u64 kVersionBlock = 0xBFFC0;
bool has_version_block(base::Bytes file) {
    auto refused = [](const char* reason) {
        cvfuLogMessage(kWarning, "cvfuValidateMBV: %s", reason);
        return false;
    };
    if (file.size() < kVersionBlock + sizeof(MBI_Version_t)) return refused("Image too small");
    if (base::text_at(file, kVersionBlock, 4) != "VMBV") return refused("Invalid signature");
    return true;
}

CVFU_STATUS file_texts(base::Bytes file, Texts& texts) {
    auto refused = [](const char* reason) {
        cvfuLogMessage(kError, "cvfuGetFirmwareImageVersion: %s", reason);
        return CVFU_INVALID_LAYOUT;
    };
    if (auto table = read_layout_table(file)) {
        if (!has_layout_signature(file)) return refused("Invalid ILTHeader signature");
        const u8(&package)[3] = table->header.imageVersion;
        set_package(texts, package[0], package[1], package[2]);
        MultibootVersions versions = {};
        if (component_versions(*table, versions) == CVFU_SUCCESS)
            for (const Row& row : kRows) set_text(row, versions, texts);
        return CVFU_SUCCESS;
    }
    if (!has_version_block(file)) return refused("Invalid ILTHeader");
    auto block = base::load_record<MBI_Version_t>(file, kVersionBlock);
    set_package(texts, block.versionMajor, block.versionMinor, block.versionSubMinor);
    return CVFU_SUCCESS;
}

// ---- An adapter's flash ----

class FlashVersions {
  public:
    FlashVersions(const Port& port, Family family, Texts& texts)
        : port_(port), family_(family), texts_(texts) {}

    // Region by region; ends at the first that cannot be read. What is there by then stays.
    CVFU_STATUS run() {
        if (CVFU_STATUS status = package()) return status;
        if (family_ != Family::R7V && family_ != Family::Orvell && family_ != Family::Breska) {
            cvfuLogMessage(kDebug, "cvfuGetFlashVersions: DeviceID HW not supported");
            return CVFU_UNKNOWN_DEVICE;
        }
        CVFU_STATUS status = nic_firmware();
        bool is_orvell = family_ == Family::Orvell;
        if (!status && is_orvell) status = risc_firmware(kRegionFcoeFirmware, texts_.FCoEFirmwareVersion);
        if (!status && is_orvell) status = risc_firmware(kRegionFcFirmware, texts_.FCFirmwareVersion);
        if (!status) status = boot_code(kRegionNicBoot, "NIC BOOT", Protocol::Nic);
        if (!status)
            status = boot_code(family_ == Family::R7V ? kRegionFcBoot : kRegionFcoeBoot, "FCOE BOOT",
                               Protocol::Fcoe);
        if (!status && is_orvell) status = boot_code(kRegionFcBoot, "FC BOOT", Protocol::Fc);
        if (!status) status = boot_code(kRegionIscsiBoot, "ISCSI BOOT", Protocol::Iscsi);
        if (!status) status = section(kRegionPegTune, "PEGTUNE", texts_.PegTune);
        if (!status) status = section(kRegionCrbInit, "CRBINIT", texts_.CRBInit);
        if (!status) status = section(kRegionBootLoader, "BOOTLOADER", texts_.BootLoader);
        return status;
    }

  private:
    CVFU_STATUS read(u32 region, const char* name) {
        return port_.read_whole(region, content_, "cvfuGetFlashVersions",
                                base::format("%s %x", name, region).c_str());
    }

    // In the VPD, as six digits.
    CVFU_STATUS package() {
        if (CVFU_STATUS status = read(kRegionAdapterVpd, "VPD")) return status;
        _cvfu_vpd_info vpd;
        if (CVFU_STATUS status =
                cvfuGetVPDInfoFromBuf(content_.data(), static_cast<u32>(content_.size()), &vpd)) {
            cvfuLogMessage(kError, "cvfuGetFlashVersions: cvfuGetVPDInfoFromBuf(VPD %x) failed with error %u",
                           kRegionAdapterVpd, status);
            return status;
        }
        for (u32 i = 0; i < vpd.NumEntries; ++i) {
            std::string tag = vpd.Entries[i].Tag, digits = base::field_text(vpd.Entries[i].FieldData);
            if (tag != "RM" && tag != "V9") continue;
            auto number = [&digits](std::size_t from, std::size_t length) {
                std::string part = from < digits.size() ? digits.substr(from, length) : "";
                return static_cast<u32>(std::strtoul(part.c_str(), nullptr, 10));
            };
            set_package(texts_, number(0, 2), number(2, 2), number(4, digits.npos));
            break;
        }
        return CVFU_SUCCESS;
    }

    CVFU_STATUS nic_firmware() {
        u32 size = 0;
        bool is_old = family_ == Family::R7V && port_.size_of(kRegionOldNicFirmware, size) != CVFU_NO_REGION;
        if (CVFU_STATUS status = read(is_old ? kRegionOldNicFirmware : kRegionNicFirmware, "FW"))
            return status;
        bool has_version = content_.size() > 7;
        base::set_field(texts_.NICFirmwareVersion,
                        has_version
                            ? base::format("%u.%u.%u", content_[4], content_[5], base::load_le16(content_, 6))
                            : "0.0.0");
        return CVFU_SUCCESS;
    }

    // "... Version 5.04.02 $" within the first 255 bytes.
    CVFU_STATUS risc_firmware(u32 region, char (&text)[24]) {
        constexpr std::size_t kSearched = 255, kLastPlace = 223;
        if (CVFU_STATUS status = read(region, "FW")) return status;
        if (content_.size() <= kSearched) return CVFU_SUCCESS;
        std::string notice(content_.begin(), content_.begin() + kSearched);
        std::size_t place = notice.find("ersion");
        if (place == notice.npos || place > kLastPlace) return CVFU_SUCCESS;
        constexpr std::string_view kBlanks(" \t\n\v\f\r"), kEnds(" \t\n\v\f\r$\0", 8);
        std::size_t start = std::min(notice.find_first_not_of(kBlanks, place + 6), notice.size());
        base::set_field(text, notice.substr(start, notice.find_first_of(kEnds, start) - start));
        return CVFU_SUCCESS;
    }

    CVFU_STATUS boot_code(u32 region, const char* name, Protocol protocol) {
        if (CVFU_STATUS status = read(region, name)) return status;
        MultibootVersions versions = {};
        if (CVFU_STATUS status = read_boot_versions(content_, family_, protocol, versions)) {
            cvfuLogMessage(kError,
                           "cvfuGetFlashVersions: cvfuGetImageBootVersions(%s %x) failed with error %u", name,
                           region, status);
            return status;
        }
        for (const Row& row : kRows)
            if (row.protocol == protocol) set_text(row, versions, texts_);
        return CVFU_SUCCESS;
    }

    CVFU_STATUS section(u32 region, const char* name, char (&text)[24]) {
        if (CVFU_STATUS status = read(region, name)) return status;
        if (content_.size() < sizeof(sFlashSectionHeader)) return CVFU_SUCCESS;
        const u8* version = content_.data() + content_.size() - sizeof(sFlashSectionHeader) + 4;
        base::set_field(text, in_form(Form::Plain, version[0], version[1], version[2]));
        return CVFU_SUCCESS;
    }

    const Port& port_;
    Family family_;
    Texts& texts_;
    std::vector<u8> content_;
};

}  // namespace

}  // namespace flash

using namespace flash;

int cvfuValidateMBV(const uint8_t* imageBuf, int bufSize) {
    return has_version_block(given(imageBuf, bufSize));
}

CVFU_STATUS cvfuGetImageFWVersions(const uint8_t* buffer, MultibootVersions* pVersions) {
    return status(CVFU_INVALID_IMAGE, [&]() -> CVFU_STATUS {
        auto table = read_vouched_table(buffer);
        return table ? component_versions(*table, *pVersions) : int{CVFU_INVALID_IMAGE};
    });
}

CVFU_STATUS cvfuGetFirmwareImageVersion(CVFU_FW_IMAGE_VERSIONS* pVersions, int bufSize,
                                        const uint8_t* imageBuf) {
    if (!imageBuf || !pVersions) return CVFU_FAILED;
    *pVersions = {};
    return status(CVFU_INVALID_LAYOUT, [&] { return file_texts(given(imageBuf, bufSize), *pVersions); });
}

CVFU_STATUS cvfuGetFlashVersions(void* portID, uint32_t deviceID, uint32_t,
                                 CVFU_FW_IMAGE_VERSIONS* pVersions) {
    cvfuLogMessage(kDebug, "cvfuGetFlashVersions");
    if (!pVersions) return CVFU_INVALID_PARAMETER;
    *pVersions = {};
    const DEVICE_UPDATE_FUNCTIONS* host = find_host(deviceID);
    if (!host) return CVFU_UNKNOWN_DEVICE;
    cvfuLogMessage(kDebug, "cvfuGetFlashVersions: DeviceID protocol supported");
    return status(CVFU_FAILED, [&] {
        CVFU_STATUS result =
            FlashVersions(Port(portID, *host), converged_function(deviceID).family, *pVersions).run();
        log_texts(*pVersions);
        return result;
    });
}
