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

// False ends the check of the chain.
bool check_image(const base::RomImage& image, ChainKind kind, u16 device, const ChainNames& names) {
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
    cvfuLogMessage(kDebug, "%s: Entry for %s!", names.check, chip_text(device).c_str());
    base::RomWalk walk(chain);
    bool suits = true;
    while (auto image = suits ? walk.next() : std::nullopt)
        suits = kind == ChainKind::NicPartition || check_image(*image, kind, device, names);
    if (!suits || !walk.complete()) cvfuLogMessage(kDebug, "%s: Last Image not found\n", names.check);
    return suits && walk.complete();
}

int rewrite_chain(base::MutableBytes chain, BiosForm form, u16 subsystem_vendor, u16 device,
                  std::string_view model) {
    bool is_iscsi = form == BiosForm::Iscsi;
    const char* name = is_iscsi ? "UpdateiSCSIPciHeaders" : "UpdateAllPciHeaders";
    std::string chip = chip_text(device), kxp = "KXP" + chip;
    cvfuLogMessage(kDebug, "%s: Entry for %s!", name, kxp.c_str());
    auto failed = [&](int status, const char* reason) {
        cvfuLogMessage(kDebug, "%s: %s", name, is_iscsi ? "[ERROR] ERROR_UNKNOWN_HBA" : reason);
        return status;
    };

    // An iSCSI chain without an image to rewrite is refused; one that breaks off behind such an image is not.
    int result = is_iscsi ? kBrokenChain : 0;
    base::RomWalk walk(chain);
    while (auto place = walk.next()) {
        base::MutableBytes image = chain.subspan(place->offset, place->bytes.size());
        switch (place->code) {
            case base::kRomBios:
                if (int status = patch_bios(image, form, subsystem_vendor, model, kxp))
                    return failed(status, "Unable to update BIOS boot code");
                renew_checksum(image);
                if (int status = check_bios(image, chip)) {
                    cvfuLogMessage(kDebug, "%s: Unable to Validate for BIOS", name);
                    return status;
                }
                cvfuLogMessage(kDebug, "%s: BIOS image header/data updated successfully.", name);
                result = 0;
                break;
            case base::kRomPxe:
                if (!is_iscsi) cvfuLogMessage(kDebug, "UpdateAllPciHeaders: Not Updating PXE Image");
                break;
            case base::kRomEfi:
                if (int status = patch_driver(image, kxp))
                    return failed(status, "Unable to update EFI boot code");
                cvfuLogMessage(kDebug, is_iscsi
                                           ? "UpdateiSCSIPciHeaders: Updating EFI Image Done"
                                           : "UpdateAllPciHeaders: EFI image header updated successfully.");
                result = 0;
                break;
            case base::kRomFcode:
                if (int status = patch_driver(image, kxp))
                    return failed(status, "Unable to update FCode boot code");
                cvfuLogMessage(kDebug, is_iscsi
                                           ? "UpdateiSCSIPciHeaders: Updating FCODE Image Done"
                                           : "UpdateAllPciHeaders: FCode image header updated successfully.");
                result = 0;
                break;
        }
    }
    if (walk.complete()) {
        cvfuLogMessage(kDebug, "%s: Last Image Udpated", name);
    } else if (is_iscsi) {
        cvfuLogMessage(kDebug, "UpdateiSCSIPciHeaders: Invalid PCI header!");
    } else {
        result = kBrokenChain;
    }
    cvfuLogMessage(kDebug, "%s: return %d", name, result);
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
