// Whole chains of boot code: tested for the PCI function that will run them, and rewritten for an adapter.
#pragma once
#include "flash/lib/boot_images.h"
#include "flash/lib/regions.h"

namespace flash {

// Which images of a chain must suit the function. Only images of a NIC chain can fail a check by what they
// hold, and by the library's rules only its EFI image; all else decides by the chain's shape.
enum class ChainKind { Nic, NicPartition, Fcoe, Iscsi };
bool check_chain(BootRules rules, base::Bytes chain, ChainKind kind, u16 device);

// 0, or the first image's status that is not; kBrokenChain when there is nothing to rewrite.
constexpr int kBrokenChain = 22;
int rewrite_chain(BootRules rules, base::MutableBytes chain, BiosForm form, u16 subsystem_vendor, u16 device,
                  std::string_view model);

// Boot code as a component of an image file: the chain suits the function, its versions can be read, and the
// layout table's locator behind it is sound.
struct BootCheck {
    const char* name;  // in the log
    ChainKind kind;
    const char* chain_check;
    Family family;      // whose reader files the versions
    Protocol protocol;  // and under which protocol
    bool has_locator;
};
// clang-format off
inline constexpr BootCheck
    kKallorNic   = {"ValidateNICBootCode",      ChainKind::Nic,   "ValidateNICPciHeaders",  Family::Kallor, Protocol::Nic,   true},
    kKallorFcoe  = {"ValidateBootCode",         ChainKind::Fcoe,  "ValidateAllPciHeaders",  Family::Kallor, Protocol::Fcoe,  true},
    kR7vNic      = {"ValidateR7VNICBootCode",   ChainKind::Nic,   "ValidateNICPciHeaders",  Family::R7V,    Protocol::Nic,   true},
    kR7vFcoe     = {"ValidateR7VFCoEBootCode",  ChainKind::Fcoe,  "ValidateFCoEPciHeaders", Family::R7V,    Protocol::Fcoe,  true},
    kR7vIscsi    = {"ValidateR7ViSCSIBootCode", ChainKind::Iscsi, "ValidateAllPciHeaders",  Family::R7V,    Protocol::Iscsi, true},
    // For Orvell and Breska. Fibre Channel code is filed as FCoE.
    kOrvellNic   = {"ValidateR7VNICBootCode",   ChainKind::Nic,   "ValidateNICPciHeaders",  Family::Orvell, Protocol::Nic,   false},
    kOrvellFc    = {"ValidateR7VNICBootCode",   ChainKind::Nic,   "ValidateNICPciHeaders",  Family::Orvell, Protocol::Fcoe,  false},
    kOrvellFcoe  = {"ValidateR7VFCoEBootCode",  ChainKind::Fcoe,  "ValidateFCoEPciHeaders", Family::Orvell, Protocol::Fcoe,  false},
    kOrvellIscsi = {"ValidateR7ViSCSIBootCode", ChainKind::Iscsi, "ValidateAllPciHeaders",  Family::Orvell, Protocol::Iscsi, false};
// clang-format on
bool check_boot_code(const BootCheck& check, const Component& component, u16 device,
                     MultibootVersions& versions);

template <const BootCheck& kCheck>
bool check_boot(const Component& component, u16 device, MultibootVersions& versions) {
    return check_boot_code(kCheck, component, device, versions);
}

}  // namespace flash
