#include "flash/lib/boot_chains.h"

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
                                    {"", "UpdateAllPciHeaders: Not Updating PXE Image"},
                                    {"UUpdateAllPciHeaders: Unable to update EFI boot code",
                                     "UpdateAllPciHeaders: EFI image header updated successfully."}}};
constexpr RewriteNames kIscsiNames = {
    "UpdateiSCSIPciHeaders",
    {{kUnknownIscsi, "UpdateiSCSIPciHeaders: BIOS image header/data updated successfully."},
     {kUnknownIscsi, "UpdateiSCSIPciHeaders: Updating FCODE Image Done"},
     {"", "UpdateiSCSIPciHeaders: Not Updating PXE Image"},
     {kUnknownIscsi, "UpdateiSCSIPciHeaders: Updating EFI Image Done"}}};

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
            if (is_nic ? same_device : check_fcode(image.bytes, chip_text(device)) == 0) good = names.fcode;
            break;
    }
    if (good) cvfuLogMessage(kDebug, "%s", good);
    return true;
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
    std::string chip = chip_text(device), kxp = "KXP" + chip;
    cvfuLogMessage(kDebug, "%s: Entry for %s!", names.name, kxp.c_str());

    // An iSCSI chain without an image to rewrite is refused; one that breaks off behind such an image is not.
    int result = is_iscsi ? kBrokenChain : 0;
    base::RomWalk walk(chain);
    while (auto place = walk.next()) {
        const RewriteTexts& texts = names.of[place->code];
        if (place->code == base::kRomPxe) {
            cvfuLogMessage(kDebug, "%s", texts.done);
            continue;
        }
        base::MutableBytes image = chain.subspan(place->offset, place->bytes.size());
        result = place->code == base::kRomBios ? patch_bios(image, form, subsystem_vendor, model, kxp)
                                               : patch_driver(image, kxp);
        if (result) {
            cvfuLogMessage(kDebug, "%s", texts.failed);
            return result;
        }
        if (place->code == base::kRomBios) {
            // One without a size of its own could not take the adapter's settings when it is written.
            result = renew_checksum(image) ? check_bios(image, chip) : int{kBadChecksum};
            if (result) {
                cvfuLogMessage(kDebug, "%s: Unable to Validate for BIOS", names.name);
                return result;
            }
        }
        cvfuLogMessage(kDebug, "%s", texts.done);
    }
    if (walk.complete()) {
        cvfuLogMessage(kDebug, "%s: Last Image Udpated", names.name);
    } else if (is_iscsi) {
        cvfuLogMessage(kDebug, "UpdateiSCSIPciHeaders: Invalid PCI header!");
    } else {
        result = kBrokenChain;
    }
    cvfuLogMessage(kDebug, "%s: return %d", names.name, result);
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
