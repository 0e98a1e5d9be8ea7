#include "flash/lib/boot_chains.h"

#include "base/text.h"
#include "flash/lib/boot_versions.h"
#include "flash/lib/host.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/rom_chain.h"

namespace flash {

namespace {

struct ChainNames {
    const char* check;
    const char *bios, *efi, *fcode;  // said of a good image
};
constexpr ChainNames kNames[] = {
    {"ValidateNICPciHeaders", "ValidateNICPciHeaders: NIC/BIOS Image OK",
     "ValidateNICPciHeaders: NIC/EFI Image OK", "ValidateNICPciHeaders: NIC/FCODE Image OK"},
    {"ValidateNICPartitionHeaders", "", "", ""},
    {"ValidateFCoEPciHeaders", "ValidateFCoEPciHeaders: Validate BIOS Image Done",
     "ValidateFCoEPciHeaders: Validate EFI Image Done", "UpdateAllPciHeaders: Validate FCODE Image Done"},
    {"ValidateiSCSIPciHeaders", "ValidateiSCSIPciHeaders: Validate BIOS Image Done",
     "ValidateiSCSIPciHeaders: Validate EFI Image Done",
     "ValidateiSCSIPciHeaders: Validate FCODE Image Done"},
};

// What is said of rewritten images.
struct RewriteTexts {
    const char *failed, *done;
};
struct RewriteNames {
    const char* name;
    RewriteTexts of[4];  // by kind of image
};
constexpr char kUnknownIscsi[] = "UpdateiSCSIPciHeaders: [ERROR] ERROR_UNKNOWN_HBA";
constexpr RewriteNames kFcNames = {"UpdateAllPciHeaders",
                                   {{"UpdateAllPciHeaders: Unable to update BIOS boot code",
                                     "UpdateAllPciHeaders: BIOS image header/data updated successfully."},
                                    {"UpdateAllPciHeaders: Unable to update FCode boot code",
                                     "UpdateAllPciHeaders: FCode image header updated successfully."},
                                    {nullptr, "UpdateAllPciHeaders: Not Updating PXE Image"},
                                    {"UUpdateAllPciHeaders: Unable to update EFI boot code",
                                     "UpdateAllPciHeaders: EFI image header updated successfully."}}};
constexpr RewriteNames kIscsiNames = {"UpdateiSCSIPciHeaders",
                                      {{kUnknownIscsi, nullptr},
                                       {kUnknownIscsi, "UpdateiSCSIPciHeaders: Updating FCODE Image Done"},
                                       {nullptr, nullptr},
                                       {kUnknownIscsi, "UpdateiSCSIPciHeaders: Updating EFI Image Done"}}};

void say(const char* text) {
    if (text) cvfuLogMessage(kDebug, "%s", text);
}

// NIC FCode is compared digit by digit.
bool is_nic_fcode_for(u16 image_device, u16 device) {
    std::string own = base::format("%04x", device), other = base::format("%04x", image_device);
    cvfuLogMessage(kDebug, "ValidateNicFCode: HBA KXP[0]=%x KXP[1]=%x KXP[2]=%x KXP[3]=%x", own[0], own[1],
                   own[2], own[3]);
    cvfuLogMessage(kDebug, "ValidateNicFCode: Buffer KXP[0]=%x KXP[1]=%x KXP[2]=%x KXP[3]= %x", other[0],
                   other[1], other[2], other[3]);
    return own == other;
}

// False ends the check of the chain.
bool check_image(const base::RomImage& image, ChainKind kind, u16 device, const ChainNames& names) {
    if (kind == ChainKind::NicPartition) return true;
    bool is_nic = kind == ChainKind::Nic, same_device = image.device == device;
    const char* good = nullptr;
    switch (image.code) {
        case base::kRomBios:
            if (!is_nic || same_device) good = names.bios;
            break;
        case base::kRomPxe:
            if (is_nic && same_device) good = "ValidateNICPciHeaders: NIC/PXE Image OK";
            break;
        case base::kRomEfi: {
            int status = check_efi(image.bytes, chip_text(device));
            if (is_nic && status == kOtherChip) {
                cvfuLogMessage(kDebug, "ValidateNICPciHeaders: Invalid SSID");
                return false;
            }
            if (status == 0) good = names.efi;
            break;
        }
        case base::kRomFcode:
            if (is_nic ? is_nic_fcode_for(image.device, device)
                       : check_fcode(image.bytes, chip_text(device)) == 0)
                good = names.fcode;
            break;
    }
    say(good);
    return true;
}

// The adapter that a chain is rewritten for.
struct Target {
    BiosForm form;
    u16 subsystem_vendor;
    std::string_view model;
    std::string chip, kxp;
};

int rewrite_image(base::MutableBytes image, u8 code, const Target& target, const RewriteNames& names) {
    int result = code == base::kRomBios
                     ? patch_bios(image, target.form, target.subsystem_vendor, target.model, target.kxp)
                 : code == base::kRomEfi ? patch_efi(image, target.kxp)
                                         : patch_fcode(image, target.kxp);
    if (result) {
        say(names.of[code].failed);
        return result;
    }
    if (code != base::kRomBios) return 0;
    // One without a size of its own could not take the adapter's settings when it is written.
    result = renew_checksum(image) ? check_bios(image, target.chip) : int{kBadChecksum};
    if (result) cvfuLogMessage(kDebug, "%s: Unable to Validate for BIOS", names.name);
    return result;
}

int rewrite_images(base::MutableBytes chain, const Target& target, const RewriteNames& names) {
    bool is_iscsi = target.form == BiosForm::Iscsi;
    // An iSCSI chain without an image to rewrite is refused; one that breaks off behind such an image is not.
    int result = is_iscsi ? kBrokenChain : 0;
    base::RomWalk walk(chain);
    while (auto place = walk.next()) {
        if (!is_iscsi)
            say("UpdateAllPciHeaders: iOffset=0x0 (0)");  // each image is patched at its own address
        if (place->code != base::kRomPxe) {
            result =
                rewrite_image(chain.subspan(place->offset, place->bytes.size()), place->code, target, names);
            if (result) return result;
        }
        say(names.of[place->code].done);
    }
    if (walk.complete()) {
        cvfuLogMessage(kDebug, "%s: Last Image Udpated", names.name);
        return result;
    }
    if (!is_iscsi) return kBrokenChain;
    say("UpdateiSCSIPciHeaders: Invalid PCI header!");
    return result;
}

}  // namespace

bool check_chain(base::Bytes chain, ChainKind kind, u16 device) {
    const ChainNames& names = kNames[static_cast<int>(kind)];
    auto not_found = [&names] {
        cvfuLogMessage(kDebug, "%s: Last Image not found\n", names.check);
        return false;
    };
    cvfuLogMessage(kDebug, "%s: Entry for %s!", names.check, chip_text(device).c_str());
    base::RomWalk walk(chain);
    while (auto image = walk.next())
        if (!check_image(*image, kind, device, names)) return not_found();
    return walk.complete() || not_found();
}

int rewrite_chain(base::MutableBytes chain, BiosForm form, u16 subsystem_vendor, u16 device,
                  std::string_view model) {
    bool is_iscsi = form == BiosForm::Iscsi;
    const RewriteNames& names = is_iscsi ? kIscsiNames : kFcNames;
    const Target target = {form, subsystem_vendor, model, chip_text(device), "KXP" + chip_text(device)};
    cvfuLogMessage(kDebug, "%s: Entry for %s!", names.name, target.kxp.c_str());
    int result = rewrite_images(chain, target, names);
    if (is_iscsi)
        cvfuLogMessage(kDebug, "UpdateiSCSIPciHeaders: return %d", result);
    else
        say("UpdateAllPciHeaders:.......Exit!");
    return result;
}

bool check_boot_code(const BootCheck& check, const Component& component, u16 device,
                     MultibootVersions& versions) {
    const char* reader = nullptr;
    if (!check_chain(component.bytes, check.kind, device)) {
        cvfuLogMessage(kDebug, "%s: %s Failed!", check.name, check.chain_check);
        return false;
    }
    if (read_boot_versions(component.bytes, check.family, check.protocol, versions, &reader)) {
        cvfuLogMessage(kDebug, "%s: %s Failed!", check.name, reader);
        return false;
    }
    if (check.has_locator && !has_good_locator(component.bytes)) {
        cvfuLogMessage(kDebug, "%s: Unable to validate FLTDS.", check.name);
        return false;
    }
    return true;
}

}  // namespace flash

using namespace flash;

static int check_for_host(const uint8_t* chain, ChainKind kind, u16 device) {
    return answer(0, [&] { return int{check_chain(vouched_boot_code(chain), kind, device)}; });
}
int cvfuValidateNICPciHeaders(const uint8_t* buf, uint16_t deviceID) {
    return check_for_host(buf, ChainKind::Nic, deviceID);
}
int cvfuValidateNICPartitionPciHeaders(const uint8_t* buf, uint16_t deviceID) {
    return check_for_host(buf, ChainKind::NicPartition, deviceID);
}
int cvfuValidateFCoEPciHeaders(const uint8_t* buf, uint16_t deviceID) {
    return check_for_host(buf, ChainKind::Fcoe, deviceID);
}
int cvfuValidateiSCSIPciHeaders(const uint8_t* buf, uint16_t deviceID) {
    return check_for_host(buf, ChainKind::Iscsi, deviceID);
}

int cvfuUpdateAllPciHeaders(uint8_t* buf, uint16_t ssvid, uint16_t, uint16_t deviceID, const char* model) {
    return answer(int{kBrokenChain}, [&] {
        return rewrite_chain(vouched_boot_code(buf), BiosForm::Fc, ssvid, deviceID, model);
    });
}
int cvfuUpdateiSCSIPciHeaders(uint8_t* buf, uint16_t ssvid, uint16_t, uint16_t deviceID, const char* model) {
    return answer(int{kBrokenChain}, [&] {
        return rewrite_chain(vouched_boot_code(buf), BiosForm::Iscsi, ssvid, deviceID, model);
    });
}
