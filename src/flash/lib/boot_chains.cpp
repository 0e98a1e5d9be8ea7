#include "flash/lib/boot_chains.h"

#include "base/text.h"
#include "flash/lib/boot_versions.h"
#include "flash/lib/host.h"
#include "flash/lib/layout_table.h"
#include "flash/lib/log.h"
#include "flash/lib/rom_chain.h"

namespace flash {

namespace {

struct ChainNames {
    const char* check;
    const char* good[4];  // said of a good image, by its kind
    const char* broken;   // not by the library's rules
};
constexpr ChainNames kNames[] = {
    {"ValidateNICPciHeaders",
     {"ValidateNICPciHeaders: NIC/BIOS Image OK", "ValidateNICPciHeaders: NIC/FCODE Image OK",
      "ValidateNICPciHeaders: NIC/PXE Image OK", "ValidateNICPciHeaders: NIC/EFI Image OK"},
     "ValidateNICPciHeaders: [ERROR] Invalid PCI Image..."},
    {"ValidateNICPartitionHeaders", {}, nullptr},
    {"ValidateFCoEPciHeaders",
     {"ValidateFCoEPciHeaders: Validate BIOS Image Done", "UpdateAllPciHeaders: Validate FCODE Image Done",
      nullptr, "ValidateFCoEPciHeaders: Validate EFI Image Done"},
     nullptr},
    {"ValidateiSCSIPciHeaders",
     {"ValidateiSCSIPciHeaders: Validate BIOS Image Done",
      "ValidateiSCSIPciHeaders: Validate FCODE Image Done", nullptr,
      "ValidateiSCSIPciHeaders: Validate EFI Image Done"},
     "ValidateiSCSIPciHeaders: Invalid PCI header!"},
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
                                    {"UpdateAllPciHeaders: Unable to update EFI boot code",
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
    trace("ValidateNicFCode: HBA KXP[0]=%x KXP[1]=%x KXP[2]=%x KXP[3]=%x", own[0], own[1], own[2], own[3]);
    trace("ValidateNicFCode: Buffer KXP[0]=%x KXP[1]=%x KXP[2]=%x KXP[3]= %x", other[0], other[1], other[2],
          other[3]);
    return own == other;
}

bool suits_nic(BootRules rules, const base::RomImage& image, u16 device) {
    if (image.code == base::kRomEfi) return check_efi(rules, image.bytes, chip_text(device)) == 0;
    const bool same =
        image.code == base::kRomFcode ? is_nic_fcode_for(image.device, device) : image.device == device;
    return same || (rules == kEngineRules && device == function_of(Family::Orvell, Protocol::Nic));
}

bool suits_storage(BootRules rules, const base::RomImage& image, u16 device) {
    if (image.code == base::kRomEfi) return check_efi(rules, image.bytes, chip_text(device)) == 0;
    return image.code != base::kRomFcode || check_fcode(rules, image.bytes, chip_text(device)) == 0;
}

// False ends the check of the chain.
bool check_image(BootRules rules, const base::RomImage& image, ChainKind kind, u16 device,
                 const ChainNames& names) {
    if (kind == ChainKind::NicPartition) return true;
    if ((kind == ChainKind::Nic ? suits_nic : suits_storage)(rules, image, device)) {
        say(names.good[image.code]);
        return true;
    }
    if (kind != ChainKind::Nic || (rules == kLibraryRules && image.code != base::kRomEfi)) return true;
    say("ValidateNICPciHeaders: Invalid SSID");
    return false;
}

// The adapter that a chain is rewritten for.
struct Target {
    BootRules rules;
    BiosForm form;
    u16 subsystem_vendor;
    std::string_view model;
    std::string chip, kxp;
};

int rewrite_image(base::MutableBytes image, u8 code, const Target& target, const RewriteNames& names) {
    int result = code == base::kRomBios  ? patch_bios(target.rules, image, target.form,
                                                      target.subsystem_vendor, target.model, target.kxp)
                 : code == base::kRomEfi ? patch_efi(target.rules, image, target.kxp)
                                         : patch_fcode(target.rules, image, target.kxp);
    if (result) {
        const bool misspelt =
            target.rules == kLibraryRules && target.form == BiosForm::Fc && code == base::kRomEfi;
        say(misspelt ? "UUpdateAllPciHeaders: Unable to update EFI boot code" : names.of[code].failed);
        return result;
    }
    if (code != base::kRomBios) return 0;
    // One without a size of its own could not take the adapter's settings when it is written.
    result = renew_checksum(target.rules, image) ? check_bios(target.rules, image, target.chip)
                                                 : int{kBadChecksum};
    if (result) cvfuLogMessage(kDebug, "%s: Unable to Validate for BIOS", names.name);
    return result;
}

int rewrite_images(base::MutableBytes chain, const Target& target, const RewriteNames& names) {
    bool is_iscsi = target.form == BiosForm::Iscsi;
    // An iSCSI chain without an image to rewrite is refused; one that breaks off behind such an image is not.
    int result = is_iscsi ? kBrokenChain : 0;
    base::RomWalk walk = walk_chain(target.rules, chain);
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
        trace(is_iscsi || target.rules == kLibraryRules ? "%s: Last Image Udpated" : "%s: Last Image Updated",
              names.name);
        return result;
    }
    if (!is_iscsi) return kBrokenChain;
    say("UpdateiSCSIPciHeaders: Invalid PCI header!");
    return result;
}

}  // namespace

bool check_chain(BootRules rules, base::Bytes chain, ChainKind kind, u16 device) {
    const ChainNames& names = kNames[static_cast<int>(kind)];
    auto not_found = [&names] {
        cvfuLogMessage(kDebug, "%s: Last Image not found\n", names.check);
        return false;
    };
    cvfuLogMessage(kDebug, "%s: Entry for %s!", names.check, chip_text(device).c_str());
    base::RomWalk walk = walk_chain(rules, chain);
    while (auto image = walk.next())
        if (!check_image(rules, *image, kind, device, names)) return not_found();
    if (walk.complete()) return true;
    if (rules != kLibraryRules) say(names.broken);
    return not_found();
}

int rewrite_chain(BootRules rules, base::MutableBytes chain, BiosForm form, u16 subsystem_vendor, u16 device,
                  std::string_view model) {
    bool is_iscsi = form == BiosForm::Iscsi;
    const RewriteNames& names = is_iscsi ? kIscsiNames : kFcNames;
    const Target target = {
        rules, form, subsystem_vendor, model, chip_text(device), "KXP" + chip_text(device)};
    cvfuLogMessage(kDebug, "%s: Entry for %s!", names.name, target.kxp.c_str());
    int result = rewrite_images(chain, target, names);
    if (is_iscsi || rules != kLibraryRules)
        trace("%s: return %d", names.name, result);
    else
        say("UpdateAllPciHeaders:.......Exit!");
    return result;
}

bool check_boot_code(const BootCheck& check, const Component& component, u16 device,
                     MultibootVersions& versions) {
    const char* reader = nullptr;
    const auto read_versions =
        component.rules == kLibraryRules ? read_boot_versions : read_boot_versions_for_driver;
    if (!check_chain(component.rules, component.bytes, check.kind, device)) {
        cvfuLogMessage(kDebug, "%s: %s Failed!", check.name, check.chain_check);
        return false;
    }
    if (read_versions(component.bytes, check.family, check.protocol, versions, &reader)) {
        cvfuLogMessage(kDebug, "%s: %s Failed!", check.name, reader);
        return false;
    }
    if (check.has_locator && !has_good_locator(component.rules, component.bytes)) {
        cvfuLogMessage(kDebug, "%s: Unable to validate FLTDS.", check.name);
        return false;
    }
    return true;
}

}  // namespace flash

using namespace flash;

static int check_for_host(const uint8_t* chain, ChainKind kind, u16 device) {
    return answer(0, [&] { return int{check_chain(kLibraryRules, vouched_boot_code(chain), kind, device)}; });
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
        return rewrite_chain(kLibraryRules, vouched_boot_code(buf), BiosForm::Fc, ssvid, deviceID, model);
    });
}
int cvfuUpdateiSCSIPciHeaders(uint8_t* buf, uint16_t ssvid, uint16_t, uint16_t deviceID, const char* model) {
    return answer(int{kBrokenChain}, [&] {
        return rewrite_chain(kLibraryRules, vouched_boot_code(buf), BiosForm::Iscsi, ssvid, deviceID, model);
    });
}
