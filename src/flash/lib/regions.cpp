#include "flash/lib/regions.h"

#include "base/converged.h"
#include "flash/lib/boot_chains.h"
#include "flash/lib/components.h"
#include "flash/lib/make.h"

namespace flash {

namespace {

// clang-format off
constexpr u8 kBoot = kWritten | kTable;
constexpr u8 kBootSettings = kBoot | kSettings;
constexpr u8 kOptional = kWritten | kMayFail;
constexpr u8 kGated = kOptional | kNotByAll;

// Kallor adapters are checked only: other code writes them.
constexpr RegionRule kKallor[] = {
    // region                 stage writing        check                     maker           subject bad  not made, then names in the log
    {kRegionFcFirmware,       0,     kNever,        check_risc_firmware,      nullptr,        8,      -9,  0,   "UNCPMPRESSED_FW_FCOE", nullptr},
    {kRegionFcBoot,           0,     kNever,        check_boot<kKallorFcoe>,  nullptr,        0x9110, -8,  0,   "BOOT_CODE_FCOE", nullptr},
    {kRegionNicBoot,          0,     kNever,        check_boot<kKallorNic>,   nullptr,        0x8000, -5,  0,   "NIC_BOOT_CODE_FCOE", nullptr},
    {kRegionMpiFirmware,      0,     kNever,        check_mpi_firmware,       nullptr,        0,      -6,  0,   "MPI_RISC_FW_FCOE", nullptr},
    {kRegionMpiConfig,        0,     kNever,        check_mpi_configuration,  nullptr,        0,      -6,  0,   "MPI_CONFIG_PARAMS", nullptr},
    {kRegionEdcFirmware,      0,     kNever,        check_edc_firmware,       nullptr,        0,      -7,  0,   "EDC_PHY_FW_FCOE", nullptr},
};

constexpr RegionRule kR7v[] = {
    // region                 stage writing        check                     maker           subject bad  not made, then names in the log
    {kRegionFcBoot,           2,     kBootSettings, check_boot<kR7vFcoe>,     &kFcoeBootR7v,  0x9120, -8,  238, "R7V_BOOT_CODE_FCOE", "R7V FCOE Bootcode"},
    {kRegionIscsiBoot,        3,     kBoot,         check_boot<kR7vIscsi>,    &kIscsiBootR7v, 0x9125, -8,  235, "R7V_BOOT_CODE_ISCSI", "R7V iSCSI Bootcode"},
    {kRegionNicBoot,          4,     kBoot,         check_boot<kR7vNic>,      &kNicBootR7v,   0x9115, -5,  241, "R7V_BOOT_CODE_NIC", "NIC Bootcode"},
    {kRegionCrbInit,          5,     kOptional,     check_crbinit,            &kCrbInit,      0,      -12, 241, "REGION_R7V_CRBINIT...", "CRBINIT"},
    {kRegionBootLoader,       6,     kWritten,      check_boot_loader,        &kBootLoader,   0,      -10, 241, "R7V_BOOTLOADER...", "R7V Boot Loader"},
    {kRegionPegTune,          7,     kWritten,      check_pegtune,            &kPegTune,      0,      -11, 241, "R7V_PEGTUNE...", "R7V Pegtune"},
    // The chip's revision decides between these two.
    {kRegionOldNicFirmware,   8,     kWritten,      check_nic_firmware,       &kAnyData,      0,      -13, 237, "R7V_FW_IMAGE", "R7V Firmware"},
    {kRegionNicFirmware,      8,     kWritten,      check_nic_firmware,       &kAnyData,      0,      -13, 237, "R7V B1 FW image...", "R7V Firmware",
     0, "R7V_C0_FW_IMAGE"},
    {kRegionAdapterVpd,       9,     kVpd,          accept,                   nullptr,        0,      0,   0,   nullptr, nullptr},
    {kRegionBoardConfig,      0,     kNever,        accept,                   &kBoardConfig,  0,      0,   241, "R7V_BOARD_CONFIG...", "R7V Board Config"},
    {kRegionFunction0Boot,    0,     kNever,        nullptr,                  &kNicBootR7v,   0,      0,   238, nullptr, "R7V Boot Code Function 0 (NIC)"},
    {kRegionFunction1Boot,    0,     kNever,        nullptr,                  &kNicBootR7v,   0,      0,   238, nullptr, "Function 1 (NIC)"},
    {kRegionFunction2Boot,    0,     kNever,        nullptr,                  &kNicPartition, 0,      0,   238, nullptr, "Function 2 (NIC partition)"},
    {kRegionFunction3Boot,    0,     kNever,        nullptr,                  &kNicPartition, 0,      0,   238, nullptr, "Function 3 (NIC partition)"},
    {kRegionFunction4Boot,    0,     kNever,        nullptr,                  &kIscsiBootR7v, 0x9125, 0,   238, nullptr, "Function 4 (iSCSI)"},
    {kRegionFunction5Boot,    0,     kNever,        nullptr,                  &kIscsiBootR7v, 0x9125, 0,   238, nullptr, "Function 5 (iSCSI)"},
    {kRegionFunction6Boot,    0,     kNever,        nullptr,                  &kFcoeBootR7v,  0x9120, 0,   238, nullptr, "Function 6 (FCoE)"},
    {kRegionFunction7Boot,    0,     kNever,        nullptr,                  &kFcoeBootR7v,  0x9120, 0,   238, nullptr, "Function 7 (FCoE)"},
};

constexpr RegionRule kOrvell[] = {
    // region                 stage writing        check                     maker           subject bad  not made, then names in the log
    {kRegionFcBoot,           11,    kBootSettings, check_boot<kOrvellFc>,    &kFcoeBoot,     0x6110, -8,  235, "BOOT_CODE_FC", "FC Bootcode"},
    {kRegionNicBoot,          4,     kBoot,         check_boot<kOrvellNic>,   &kNicBoot,      0x9130, -5,  241, "BOOT_CODE_NIC", "NIC Bootcode"},
    {kRegionFcoeBoot,         2,     kBootSettings, check_boot<kOrvellFcoe>,  &kFcoeBoot,     0x9135, -8,  238, "BOOT_CODE_FCOE", "FCOE Bootcode"},
    {kRegionIscsiBoot,        3,     kBoot,         check_boot<kOrvellIscsi>, &kIscsiBoot,    0x9140, -8,  235, "BOOT_CODE_ISCSI", "iSCSI Bootcode"},
    {kRegionCrbInit,          5,     kGated,        check_crbinit,            &kCrbInit,      0,      -12, 241, "CRBINIT...", "CRBINIT"},
    {kRegionBootLoader,       6,     kWritten,      check_boot_loader,        &kBootLoader,   0,      -10, 241, "BOOTLOADER", "Boot Loader"},
    {kRegionPegTune,          7,     kWritten,      check_pegtune,            &kPegTune,      0,      -11, 241, "PEGTUNE...", "Pegtune"},
    {kRegionFcoeFirmware,     12,    kWritten,      check_risc_firmware,      &kAnyData,      16,     -13, 237, "FW_IMAGE_FCOE...", "FCoE Firmware"},
    {kRegionFcFirmware,       13,    kWritten,      check_risc_firmware,      &kAnyData,      32,     -13, 237, "FW_IMAGE_FC...", "FC Firmware"},
    {kRegionNicFirmware,      8,     kWritten,      check_nic_firmware,       &kAnyData,      0,      -13, 237, "FW_IMAGE...", "Firmware"},
    {kRegionAdapterVpd,       9,     kVpd,          accept,                   nullptr,        0,      0,   0,   nullptr, nullptr},
    {kRegionVpd0,             14,    kVpd,          accept,                   nullptr,        0,      0,   0,   nullptr, nullptr},
    {kRegionVpd1,             15,    kVpd,          accept,                   nullptr,        0,      0,   0,   nullptr, nullptr},
};

constexpr RegionRule kBreska[] = {
    // region                 stage writing        check                     maker           subject bad  not made, then names in the log
    {kRegionNicBoot,          4,     kBoot,         check_boot<kOrvellNic>,   &kNicBoot,      0x9145, -5,  241, "BOOT_CODE_NIC", "NIC Bootcode"},
    {kRegionFcoeBoot,         2,     kBootSettings, check_boot<kOrvellFcoe>,  &kFcoeBoot,     0x9150, -8,  238, "BOOT_CODE_FCOE", "FCOE Bootcode", 0x9160},
    {kRegionIscsiBoot,        3,     kBootSettings, check_boot<kOrvellIscsi>, &kIscsiBoot,    0x9155, -8,  235, "BOOT_CODE_ISCSI", "iSCSI Bootcode"},
    {kRegionCrbInit,          5,     kWritten,      check_crbinit,            &kCrbInit,      0,      -12, 241, "CRBINIT...", "CRBINIT"},
    {kRegionBootLoader,       6,     kWritten,      check_boot_loader,        &kBootLoader,   0,      -10, 241, "BOOTLOADER...", "Boot Loader"},
    {kRegionPegTune,          7,     kWritten,      check_pegtune,            &kPegTune,      0,      -11, 241, "PEGTUNE...", "Pegtune"},
    {kRegionNicFirmware,      8,     kWritten,      check_nic_firmware,       &kAnyData,      0,      -13, 237, "FW_IMAGE", "Firmware"},
    {kRegionMinidumpTemplate, 16,    kWritten,      accept,                   &kAnyData,      0,      0,   238, nullptr, "Minidump Template"},
    {kRegionResetSequence,    17,    kWritten,      accept,                   &kAnyData,      0,      0,   238, nullptr, "Reset Sequence"},
    {kRegionAdapterVpd,       9,     kVpd,          accept,                   nullptr,        0,      0,   0,   nullptr, nullptr},
    {kRegionBoardConfig,      0,     kNever,        accept,                   &kBoardConfig,  0,      0,   241, "BOARD_CONFIG...", "Board Config"},
};

constexpr FamilyRules kFamilies[] = {
    {Family::Kallor, kKallor, "",                       "ValidateImages",           ""},
    {Family::R7V,    kR7v,    "",                       "ValidateR7VImages",        "CombineR7VImage"},
    {Family::Orvell, kOrvell, "OPT_ROM_REGION_ORVELL_", "cvfuValidateOrvellImages", "CombineOrvellImage"},
    {Family::Breska, kBreska, "OPT_ROM_REGION_BRESKA_", "cvfuValidateBreskaImages", "cvfuCombineBreskaImage"},
};

// clang-format on

}  // namespace

const FamilyRules* rules_of(Family family) {
    for (const FamilyRules& rules : kFamilies)
        if (rules.family == family) return &rules;
    return nullptr;
}

const RegionRule* find_rule(const FamilyRules& family, u32 code) {
    for (const RegionRule& rule : family.regions)
        if (rule.code == code) return &rule;
    return nullptr;
}

u32 r7v_firmware_region(u16 chip_revision) {
    if (chip_revision == kR7vB0) return kRegionOldNicFirmware;
    return chip_revision == kR7vC0 || chip_revision >= kR7vD0 ? kRegionNicFirmware : kRegionNone;
}

std::vector<u32> update_sequence(const FamilyRules& family, u16 chip_revision, bool components_only) {
    bool is_r7v = family.family == Family::R7V;
    if (family.family == Family::Breska) components_only = false;
    std::vector<u32> codes;
    for (const RegionRule& rule : family.regions) {
        if (rule.writing == kNever || (components_only && rule.writing == kVpd)) continue;
        if (is_r7v && rule.code == kRegionNicFirmware) continue;
        codes.push_back(is_r7v && rule.code == kRegionOldNicFirmware ? r7v_firmware_region(chip_revision)
                                                                     : rule.code);
    }
    return codes;
}

u16 function_of(Family family, Protocol protocol) {
    for (const ConvergedFunction& function : kConvergedFunctions)
        if (function.family == family && function.protocol == protocol) return function.device;
    return 0;
}

}  // namespace flash
