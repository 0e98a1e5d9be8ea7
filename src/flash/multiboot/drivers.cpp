#include "flash/multiboot/drivers.h"

#include "base/cli_status.h"
#include "flash/lib/boot_chains.h"
#include "flash/lib/components.h"

namespace flash::multiboot {

namespace {

// On R7V chips the start-up code of the NIC processor has a fixed size, whatever the file's table says.
template <Check kCheck, std::size_t kSize>
bool fixed_size(const Component& component, u16 subject, MultibootVersions& versions) {
    auto bytes = base::part(component.bytes, 0, kSize);
    return bytes && kCheck({component.entry, *bytes, component.rules}, subject, versions);
}
constexpr Check kR7vCrbInit = fixed_size<check_crbinit, 0x4000>;
constexpr Check kR7vBootLoader = fixed_size<check_boot_loader, 0x20000>;
constexpr Check kR7vPegTune = fixed_size<check_pegtune, 0x20000>;

// clang-format off
constexpr BootCheck
    kNic1        = {"ValidateNICBootCode",         ChainKind::Nic,   "ValidateNICPciHeaders",   Family::Kallor, Protocol::Nic,   true},
    kFcoe1       = {"ValidateFCoEBootCode",        ChainKind::Fcoe,  "ValidateFCoEPciHeaders",  Family::Kallor, Protocol::Fcoe,  true},
    kNicR7v      = {"ValidateR7VNICBootCode",      ChainKind::Nic,   "ValidateNICPciHeaders",   Family::R7V,    Protocol::Nic,   true},
    kFcoeR7v     = {"ValidateR7VFCoEBootCode",     ChainKind::Fcoe,  "ValidateFCoEPciHeaders",  Family::R7V,    Protocol::Fcoe,  true},
    kIscsiR7v    = {"ValidateR7ViSCSIBootCode",    ChainKind::Iscsi, "ValidateiSCSIPciHeaders", Family::R7V,    Protocol::Iscsi, true},
    kFcOrvell    = {"ValidateOrvellFCBootCode",    ChainKind::Fcoe,  "ValidateFCoEPciHeaders",  Family::Orvell, Protocol::Fc,    false},
    kNicOrvell   = {"ValidateOrvellNICBootCode",   ChainKind::Nic,   "ValidateNICPciHeaders",   Family::Orvell, Protocol::Nic,   false},
    kFcoeOrvell  = {"ValidateOrvellFCoEBootCode",  ChainKind::Fcoe,  "ValidateFCoEPciHeaders",  Family::Orvell, Protocol::Fcoe,  false},
    kIscsiOrvell = {"ValidateOrvelliSCSIBootCode", ChainKind::Iscsi, "ValidateiSCSIPciHeaders", Family::Orvell, Protocol::Iscsi, false},
    kNicBreska   = {"ValidateBreskaNICBootCode",   ChainKind::Nic,   "ValidateNICPciHeaders",   Family::Breska, Protocol::Nic,   false},
    kFcoeBreska  = {"ValidateBreskaFCoEBootCode",  ChainKind::Fcoe,  "ValidateFCoEPciHeaders",  Family::Breska, Protocol::Fcoe,  false},
    kIscsiBreska = {"ValidateBreskaiSCSIBootCode", ChainKind::Iscsi, "ValidateiSCSIPciHeaders", Family::Breska, Protocol::Iscsi, false},
    kFcTamber    = {"ValidateTamberFCBootCode",    ChainKind::Fcoe,  "ValidateFCoEPciHeaders",  Family::None,   Protocol::Fc,    false};

constexpr Maker
    kFirmware1     = {"UpdateFirmware",            Maker::Copies,           false},
    kMpiConfig1    = {"UpdateMPIConfigParams",     Maker::Copies,           false},
    kNicBoot1      = {"UpdateNICBootCode",         Maker::Copies,           true},
    kFcoeBoot1     = {"UpdateFCoEBootCode",        Maker::PatchesBoot,      true},
    kCnaFirmware   = {"UpdateCNAFirmware",         Maker::Copies,           false},
    kCnaCrbInit    = {"UpdateCNACRBInitRegion",    Maker::Copies,           false},
    kCnaPegTune    = {"UpdateCNAPegTuneRegion",    Maker::Copies,           false},
    kCnaBootLoader = {"UpdateCNABootLoaderRegion", Maker::Copies,           false},
    kCnaNicBoot    = {"UpdateCNANICBootCode",      Maker::Copies,           false},
    kCnaFcoeBoot   = {"UpdateCNAFCoEBootCode",     Maker::PatchesBoot,      false},
    kCnaIscsiBoot  = {"UpdateCNAiSCSIBootCode",    Maker::PatchesIscsiBoot, false},
    kResetSequence = {"UpdateResetSequence",       Maker::Copies,           false},
    kMiniDump      = {"UpdateMiniDumpTemplates",   Maker::Copies,           false},
    kGeneric       = {"UpdateGenericImageRegion",  Maker::Copies,           false};

constexpr Writer
    kEthernet1   = {"EthernetUpdateOptionRom",    RomWriter::Ex2},
    kFc1         = {"FCUpdateOptionRom",          RomWriter::Ex},
    kEthernetR7v = {"EthernetUpdateR7VOptionRom", RomWriter::Ex2},
    kFcR7v       = {"FCUpdateR7VOptionRom",       RomWriter::Ex2},
    kEx2         = {nullptr,                      RomWriter::Ex2},
    kEx3         = {nullptr,                      RomWriter::Ex3};

constexpr u8 kFcBoot = kWithTable | kKeepsSettings;

// ---- Kallor ----

constexpr ComponentRule kKallorComponents[] = {
    {kRegionFcFirmware,  "UNCPMPRESSED_FW_FCOE", check_risc_firmware,     8,      &kFirmware1},
    {kRegionFcBoot,      "BOOT_CODE_FCOE",       check_boot<kFcoe1>,      0x9110, &kFcoeBoot1},
    {kRegionNicBoot,     "NIC_BOOT_CODE_FCOE",   check_boot<kNic1>,       0x8000, &kNicBoot1},
    {kRegionMpiFirmware, "MPI_RISC_FW_FCOE",     check_mpi_firmware,      0,      &kFirmware1},
    {kRegionMpiConfig,   "MPI_CONFIG_PARAMS",    check_mpi_configuration, 0,      &kMpiConfig1},
    {kRegionEdcFirmware, "EDC_PHY_FW_FCOE",      check_edc_firmware,      0,      &kFirmware1},
};
constexpr Step kKallorSteps[] = {
    {kRegionNicBoot,     "Updating Adapter NIC Boot Code... ",             kWithTable,     &kEthernet1, 1,  kMbiNicBootFailed},
    {kRegionMpiConfig,   "Updating Adapter NIC MPI Config Parameters... ", kPlainCopy,     &kEthernet1, 1,  kMbiMpiConfigFailed},
    {kRegionEdcFirmware, "Updating Adapter NIC EDC FW... ",                kPhyBoardsOnly, &kEthernet1, 1,  kMbiEdcFirmwareFailed},
    {kRegionMpiFirmware, "Updating Adapter NIC MPI FW... ",                kPlainCopy,     &kEthernet1, 11, kMbiMpiFirmwareFailed},
    {kRegionFcBoot,      "Updating Adapter FCoE Boot Code... ",            kFcBoot,        &kFc1,       2,  kMbiBootCodeFailed, "boot code"},
    {kRegionFcFirmware,  "Updating Adapter FW... ",                        kPlainCopy,     &kFc1,       1,  kMbiFcFirmwareFailed},
};

// ---- R7V ----

constexpr ComponentRule kR7vComponents[] = {
    {kRegionFcBoot,         "R7V_BOOT_CODE_FCOE",  check_boot<kFcoeR7v>,  0x9120, &kFcoeBootR7v},
    {kRegionNicBoot,        "R7V_BOOT_CODE_NIC",   check_boot<kNicR7v>,   0x9115, &kNicBootR7v},
    {kRegionIscsiBoot,      "R7V_BOOT_CODE_ISCSI", check_boot<kIscsiR7v>, 0x9125, &kIscsiBootR7v},
    {kRegionCrbInit,        "R7V_CRBINIT",         kR7vCrbInit,           0,      &kCnaCrbInit},
    {kRegionBoardConfig,    "R7V_BOARD_CONFIG",    accept,                0,      &kBoardConfig},
    {kRegionBootLoader,     "R7V_BOOTLOADER",      kR7vBootLoader,        0,      &kCnaBootLoader},
    {kRegionPegTune,        "R7V_PEGTUNE",         kR7vPegTune,           0,      &kCnaPegTune},
    {kRegionOldNicFirmware, "R7V_FW_IMAGE",        check_nic_firmware,    0,      &kCnaFirmware},
    {kRegionNicFirmware,    "R7V_C0_FW_IMAGE",     check_nic_firmware,    0,      &kCnaFirmware},
    // Never written; but a file whose boot code for one function cannot be made fit is refused.
    {kRegionFunction0Boot,  "R7V_BOOT_CODE_FUNC0", accept,                0,      &kNicBootR7v},
    {kRegionFunction1Boot,  "R7V_BOOT_CODE_FUNC1", accept,                0,      &kNicBootR7v},
    {kRegionFunction2Boot,  "R7V_BOOT_CODE_FUNC2", accept,                0,      &kNicPartition},
    {kRegionFunction3Boot,  "R7V_BOOT_CODE_FUNC3", accept,                0,      &kNicPartition},
    {kRegionFunction4Boot,  "R7V_BOOT_CODE_FUNC4", accept,                0x9125, &kIscsiBootR7v},
    {kRegionFunction5Boot,  "R7V_BOOT_CODE_FUNC5", accept,                0x9125, &kIscsiBootR7v},
    {kRegionFunction6Boot,  "R7V_BOOT_CODE_FUNC6", accept,                0x9120, &kFcoeBootR7v},
    {kRegionFunction7Boot,  "R7V_BOOT_CODE_FUNC7", accept,                0x9120, &kFcoeBootR7v},
};
constexpr Step kR7vSteps[] = {
    {kRegionFcBoot,         "Updating Adapter FCoE Boot Code... ",  kFcBoot,                    &kFcR7v,       5, 0, "boot code"},
    {kRegionIscsiBoot,      "Updating Adapter iSCSI Boot Code... ", kWithTable,                 &kFcR7v,       5},
    {kRegionNicBoot,        "Updating Adapter NIC Boot Code... ",   kWithTable,                 &kEthernetR7v, 5},
    {kRegionCrbInit,        "Updating Adapter CRBInit... ",         kByRevision,                &kFcR7v,       5},
    {kRegionBootLoader,     "Updating Adapter BootLoader... ",      kPlainCopy,                 &kFcR7v,       5},
    {kRegionPegTune,        "Updating Adapter PEGTune ... ",        kPlainCopy,                 &kFcR7v,       5},
    // One of these two: r7v_firmware().
    {kRegionOldNicFirmware, "Updating Adapter FW... ",              kByRevision | kCutToRegion, &kFcR7v,       5},
    {kRegionNicFirmware,    "Updating Adapter FW... ",              kByRevision,                &kFcR7v,       5},
};

// ---- Orvell ----

constexpr ComponentRule kOrvellComponents[] = {
    {kRegionFcBoot,       "OPT_ROM_REGION_ORVELL_BOOT_CODE_FC",    check_boot<kFcOrvell>,        0x6110, &kCnaFcoeBoot},
    {kRegionNicBoot,      "OPT_ROM_REGION_ORVELL_BOOT_CODE_NIC",   check_boot<kNicOrvell>,       0x9130, &kCnaNicBoot},
    {kRegionFcoeBoot,     "OPT_ROM_REGION_ORVELL_BOOT_CODE_FCOE",  check_boot<kFcoeOrvell>,      0x9135, &kCnaFcoeBoot},
    {kRegionIscsiBoot,    "OPT_ROM_REGION_ORVELL_BOOT_CODE_ISCSI", check_boot<kIscsiOrvell>,     0x9140, &kCnaIscsiBoot},
    {kRegionCrbInit,      "OPT_ROM_REGION_ORVELL_CRBINIT",         check_generic_crbinit,        0,      &kCnaCrbInit},
    {kRegionBootLoader,   "OPT_ROM_REGION_ORVELL_BOOTLOADER",      check_generic_boot_loader,    0,      &kCnaBootLoader},
    {kRegionPegTune,      "OPT_ROM_REGION_ORVELL_PEGTUNE",         check_generic_pegtune,        0,      &kCnaPegTune},
    {kRegionNicFirmware,  "OPT_ROM_REGION_ORVELL_FW_IMAGE",        check_generic_nic_firmware,   0,      &kCnaFirmware},
    {kRegionFcFirmware,   "OPT_ROM_REGION_ORVELL_FW_IMAGE_FC",     check_generic_risc_firmware,  32,     &kCnaFirmware},
    {kRegionFcoeFirmware, "OPT_ROM_REGION_ORVELL_FW_IMAGE_FCOE",   check_generic_risc_firmware,  16,     &kCnaFirmware},
};
constexpr Step kOrvellSteps[] = {
    {kRegionFcBoot,       "Updating Adapter FC Boot Code... ",    kFcBoot,     &kEx3, 5, 0, "FC boot code"},
    {kRegionNicBoot,      "Updating Adapter NIC Boot Code... ",   kWithTable,  &kEx3, 5},
    {kRegionFcoeBoot,     "Updating Adapter FCoE Boot Code... ",  kFcBoot,     &kEx3, 5, 0, "FCoE boot code"},
    {kRegionIscsiBoot,    "Updating Adapter iSCSI Boot Code... ", kWithTable,  &kEx3, 10},
    {kRegionCrbInit,      "Updating Adapter CRBInit... ",         kByRevision, &kEx3, 5},
    {kRegionBootLoader,   "Updating Adapter BootLoader... ",      kPlainCopy,  &kEx3, 5},
    {kRegionPegTune,      "Updating Adapter PEGTune ... ",        kPlainCopy,  &kEx3, 5},
    {kRegionFcoeFirmware, "Updating Adapter FCoE FW... ",         kByRevision, &kEx2, 5},
    {kRegionFcFirmware,   "Updating Adapter FC FW... ",           kByRevision, &kEx3, 5},
    {kRegionNicFirmware,  "Updating Adapter NIC/CNA FW... ",      kByRevision, &kEx3, 5},
};

// ---- Breska ----

constexpr ComponentRule kBreskaComponents[] = {
    {kRegionNicBoot,          "OPT_ROM_REGION_BRESKA_BOOT_CODE_NIC",      check_boot<kNicBreska>,      0x9145, &kCnaNicBoot},
    {kRegionFcoeBoot,         "OPT_ROM_REGION_BRESKA_BOOT_CODE_FCOE",     check_boot<kFcoeBreska>,     0x9160, &kCnaFcoeBoot},
    {kRegionIscsiBoot,        "OPT_ROM_REGION_BRESKA_BOOT_CODE_ISCSI",    check_boot<kIscsiBreska>,    0x9155, &kCnaIscsiBoot},
    {kRegionCrbInit,          "OPT_ROM_REGION_BRESKA_CRBINIT",            check_generic_crbinit,       0,      &kCnaCrbInit},
    {kRegionBootLoader,       "OPT_ROM_REGION_BRESKA_BOOTLOADER",         check_generic_boot_loader,   0,      &kCnaBootLoader},
    {kRegionPegTune,          "OPT_ROM_REGION_BRESKA_PEGTUNE",            check_generic_pegtune,       0,      &kCnaPegTune},
    {kRegionResetSequence,    "OPT_ROM_REGION_BRESKA_RESET",              accept,                      0,      &kResetSequence},
    {kRegionMinidumpTemplate, "OPT_ROM_REGION_BRESKA_MINI_DUMP_TEMPLATE", accept,                      0,      &kMiniDump},
    {kRegionNicFirmware,      "OPT_ROM_REGION_BRESKA_FW_IMAGE",           check_generic_nic_firmware,  0,      &kCnaFirmware},
    // Examined, but never written.
    {kRegionFcFirmware,       "OPT_ROM_REGION_BRESKA_FW_IMAGE_FC",        check_generic_risc_firmware, 32,     &kCnaFirmware},
    {kRegionFcoeFirmware,     "OPT_ROM_REGION_BRESKA_FW_IMAGE_FCOE",      check_generic_risc_firmware, 16,     &kCnaFirmware},
};
constexpr Step kBreskaSteps[] = {
    {kRegionNicBoot,          "Updating Adapter NIC Boot Code... ",      kWithTable,  &kEx2, 5},
    {kRegionFcoeBoot,         "Updating Adapter FCoE Boot Code... ",     kFcBoot,     &kEx2, 5, 0, "FCoE boot code"},
    {kRegionIscsiBoot,        "Updating Adapter iSCSI Boot Code... ",    kWithTable,  &kEx2, 5},
    {kRegionCrbInit,          "Updating Adapter CRBInit... ",            kByRevision, &kEx2, 5},
    {kRegionBootLoader,       "Updating Adapter BootLoader... ",         kPlainCopy,  &kEx2, 5},
    {kRegionPegTune,          "Updating Adapter PEGTune ... ",           kPlainCopy,  &kEx2, 5},
    {kRegionResetSequence,    "Updating Adapter Reset Sequence... ",     kByRevision, &kEx2, 5},
    {kRegionMinidumpTemplate, "Updating Adapter MiniDump Templates... ", kByRevision, &kEx2, 5},
    {kRegionNicFirmware,      "Updating Adapter NIC/CNA FW... ",         kByRevision, &kEx2, 5},
};

// ---- Tamber: files name the regions of the primary set ----

constexpr ComponentRule kTamberComponents[] = {
    {kRegionSignature,         "OPT_ROM_REGION_TAMBER_SIGNATURE",       accept,                      0,            &kGeneric},
    {kRegionFcBoot,            "OPT_ROM_REGION_TAMBER_FC_BOOT_CODE",    check_boot<kFcTamber>,       kOwnFunction, &kCnaFcoeBoot},
    {kRegionTamberMpiFirmware, "OPT_ROM_REGION_TAMBER_MPI_FW",          accept,                      0,            &kGeneric},
    {kRegionXtbFirmware,       "OPT_ROM_REGION_TAMBER_XTB_FW",          accept,                      0,            &kGeneric},
    {kRegionTrunkingFirmware,  "OPT_ROM_REGION_TAMBER_TRUNKING_XTB_FW", accept,                      0,            &kGeneric},
    {kRegionFcFirmware,        "OPT_ROM_REGION_TAMBER_FC_RISC_FW_CODE", check_generic_risc_firmware, 64,           &kCnaFirmware},
};
constexpr Step kTamberSteps[] = {
    {kRegionSignature,         "Updating Adapter Signature... ",       kPlainCopy,  &kEx3, 5, kMbiSignatureWriteFailed},
    {kRegionFcBoot,            "Updating Adapter FC Boot Code... ",    kFcBoot,     &kEx3, 5, kMbiBootCodeFailed, "FC boot code"},
    {kRegionTamberMpiFirmware, "Updating Adapter MPI Fw ... ",         kByRevision, &kEx3, 5, kMbiMpiWriteFailed},
    {kRegionXtbFirmware,       "Updating Adapter XTB Fw... ",          kByRevision, &kEx3, 5, kMbiMpiWriteFailed},
    {kRegionTrunkingFirmware,  "Updating Adapter Trunking XTB Fw... ", kByRevision, &kEx3, 5, kMbiTrunkingWriteFailed},
    {kRegionFcFirmware,        "Updating Adapter FC RISC Fw... ",      kByRevision, &kEx3, 5, kMbiFcFirmwareFailed},
};
// clang-format on

// No component of a VPD region, nor of kRegionPrimaryTrunking, suits any chip: files with one are refused.
std::vector<u32> bound_on_r7v(u16 chip_revision) {
    return {kRegionFcBoot,
            kRegionIscsiBoot,
            kRegionNicBoot,
            kRegionCrbInit,
            kRegionBootLoader,
            kRegionPegTune,
            r7v_firmware(chip_revision),
            kRegionAdapterVpd};
}
std::vector<u32> bound_on_orvell(u16) {
    return {kRegionFcBoot,     kRegionNicBoot, kRegionFcoeBoot,     kRegionIscsiBoot,  kRegionCrbInit,
            kRegionBootLoader, kRegionPegTune, kRegionFcoeFirmware, kRegionFcFirmware, kRegionNicFirmware,
            kRegionAdapterVpd, kRegionVpd0,    kRegionVpd1};
}
std::vector<u32> bound_on_breska(u16) {
    return {kRegionNicBoot,     kRegionFcoeBoot,  kRegionIscsiBoot,     kRegionCrbInit,
            kRegionBootLoader,  kRegionPegTune,   kRegionResetSequence, kRegionMinidumpTemplate,
            kRegionNicFirmware, kRegionAdapterVpd};
}
std::vector<u32> bound_on_tamber(u16) {
    return {kRegionSignature,
            kRegionFcBoot,
            kRegionTamberMpiFirmware,
            kRegionXtbFirmware,
            kRegionPrimaryTrunking,
            kRegionFcFirmware,
            kRegionPrimaryImageStatus,
            kRegionSecondaryImageStatus,
            kRegionVpd0,
            kRegionVpd1};
}

constexpr CardSearch kR7vCards = {"ILT_R7VCardTypeList_GetMyCardTypeFromCardList", false};
constexpr CardSearch kExactCards = {"ILT_OrvellCardTypeList_GetMyCardTypeFromCardList", true};

}  // namespace

const Driver kKallorDriver = {.name = "CNAOptionROMRegionUpdate",
                              .components = kKallorComponents,
                              .steps = kKallorSteps,
                              .revisions = Revisions::Ignored,
                              .cards = kAnyCards,
                              .regions = 6,
                              .pause = 1,
                              .broken_table = nullptr,
                              .boot_code_unread = UpdateResult::Stage::File};

const Driver kR7vDriver = {.name = "CNAR7ORevA0ptionROMRegionUpdate",
                           .images_word = "R7V",
                           .components = kR7vComponents,
                           .steps = kR7vSteps,
                           .revision_bound = bound_on_r7v,
                           .revisions = Revisions::Sections,
                           .cards = kR7vCards,
                           .regions = 7,
                           .pause = 5,
                           .needs_all_regions = true};

const Driver kOrvellDriver = {.name = "CNAOrvellOptionROMRegionUpdate",
                              .table_word = "Orvell",
                              .images_word = "Orvell",
                              .components = kOrvellComponents,
                              .steps = kOrvellSteps,
                              .revision_bound = bound_on_orvell,
                              .cards = kExactCards,
                              .regions = 10,
                              .pause = 10};

const Driver kBreskaDriver = {.name = "CNABreskaOptionROMRegionUpdate",
                              .table_word = "Breska",
                              .images_word = "Breska",
                              .components = kBreskaComponents,
                              .steps = kBreskaSteps,
                              .revision_bound = bound_on_breska,
                              .cards = kExactCards,
                              .regions = 9,
                              .pause = 5};

const Driver kTamberDriver = {.name = "TamberFlashUpdate",
                              .table_word = "Tamber",
                              .images_word = "Tamber",
                              .components = kTamberComponents,
                              .steps = kTamberSteps,
                              .revision_bound = bound_on_tamber,
                              .cards = kExactCards,
                              .regions = 6,
                              .pause = 5,
                              .two_sets = true};

}  // namespace flash::multiboot
