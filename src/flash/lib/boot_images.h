// Boot images that serve several chips: made fit for one adapter, and tested against it. Adapters are named
// by texts: `chip` is the PCI device id in hexadecimal ("6430"; "6440S" for one board), `kxp` has "KXP" in
// front.
#pragma once
#include <string>
#include <string_view>

#include "base/bytes.h"
#include "flash/lib/boot_chips.h"

namespace flash {

// Results of checks and patches, apart from 0.
enum : int {
    kUnlistedChip = 1,      // EFI, FCode by the library's rules; by the others kUnknownHba
    kNoRomSignature = 7,    // EFI, FCode by the library's rules; by the others:
    kNoDataSignature = 23,  //
    kUnknownHba = 9,        // BIOS
    kInvalidSsid = 10,      // BIOS for another adapter
    kOtherChip = 11,        // EFI, FCode for another adapter
    kBadChecksum = 12,      // BIOS
};

std::string chip_text(u16 device);

bool is_common_bios(base::Bytes image);
bool is_common_efi(BootRules rules, std::string_view chip);
bool is_common_fcode(BootRules rules, std::string_view chip);

// The last byte of a BIOS image makes the others sum to 0, but for the byte before it. False for an image
// that is no longer than that or reaches outside.
// `offset`, here and below, is for the log: where the image lies in its caller's buffer.
bool has_good_checksum(BootRules rules, base::Bytes image, int offset = 0);
bool renew_checksum(BootRules rules, base::MutableBytes image, int offset = 0);

// A BIOS file of 128 KB whose image at `offset` has a good checksum.
bool isBIOSImage(base::Bytes file, int offset = 0);

int check_bios(BootRules rules, base::Bytes image, std::string_view chip, int offset = 0);
int check_efi(BootRules rules, base::Bytes image, std::string_view chip);
int check_fcode(BootRules rules, base::Bytes image, std::string_view chip);

enum class BiosForm { Fc, Iscsi };
int patch_bios(BootRules rules, base::MutableBytes image, BiosForm form, u16 subsystem_vendor,
               std::string_view model, std::string_view kxp, int offset = 0);
int patch_efi(BootRules rules, base::MutableBytes image, std::string_view kxp);
int patch_fcode(BootRules rules, base::MutableBytes image, std::string_view kxp);

}  // namespace flash
