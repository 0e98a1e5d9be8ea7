#include "flash/regions/factory.h"

#include "flash/regions/areas/iscsi.h"
#include "flash/regions/areas/loads.h"
#include "flash/regions/areas/xtb.h"
#include "flash/regions/tables/load.h"

namespace {

constexpr auto R7V = kFactoryR7V, Orvell = kFactoryOrvell, J9 = kFactoryJ9, Breska = kFactoryBreska,
               Tamber = kFactoryTamber;

template <auto kOperation, u32 kRegion>
Told in_region(const SDMDevice& port, const DataFile& file) {
    return kOperation(port, file, kRegion);
}
template <auto kOperation>
Told without_file(const SDMDevice& port, const DataFile&) {
    return kOperation(port);
}
template <u32 kRegion>
Told save_board_config(const SDMDevice& port, const DataFile& file) {
    return SaveOrvellAdapterBrdCfgToDatFile(port, file.path(), kRegion);
}

template <auto kRun, FactoryFamily... kFamilies>
constexpr FactoryMember kEach[] = {{kFamilies, kRun}...};

// Members where the families differ.
constexpr FactoryMember kSerdes[] = {
    {Orvell, load_serdes_table, J9}};  // 8 Gb chips, by the switch of another
constexpr FactoryMember kBoardConfig[] = {
    {R7V, UpdateR7VAdapterBrdCfgFromDatFile},
    {Orvell, UpdateOrvellAdapterBrdCfgFromDatFile},
    {Breska, UpdateBreskaAdapterBrdCfgFromDatFile},
};
constexpr FactoryMember kLayoutTable[] = {
    {R7V, UpdateR7VFlashLayoutTableFromDatFile},
    {Orvell, UpdateOrvellFlashLayoutTableFromDatFile},
    {Breska, nullptr},
};
constexpr FactoryMember kFeatureConfig[] = {
    {.named = Orvell, .run = UpdateOrvellAdapterFeatureConfigAreaFromFile, .oem_files = true},
    {.named = Breska,
     .run = UpdateBreskaAdapterFeatureConfigAreaFromFile,
     .some_failed = kActiveConfigFailed},
};
constexpr FactoryMember kUserInfo[] = {
    {R7V, UpdateAdapterUserInfoAreaFromFileForR7V},
    {Orvell, UpdateAdapterUserInfoAreaFromFile},
    {Breska, UpdateAdapterUserInfoAreaFromFile},
};
constexpr FactoryMember kIscsiDefaults[] = {
    {R7V, UpdateAdapterIscsiFactoryDefaultsFromDatFile},
    {Orvell, UpdateOrvellAdapterIscsiFactoryDefaultsFromDatFile},
    {Breska, UpdateOrvellAdapterIscsiFactoryDefaultsFromDatFile},
};
constexpr FactoryMember kIscsiParameters[] = {
    {R7V, UpdateAdapterIscsiParametersFromDatFile},
    {Orvell, UpdateOrvellAdapterIscsiParametersFromDatFile},
    {Breska, UpdateOrvellAdapterIscsiParametersFromDatFile},
};

// A form that answers every port that it does not take with one status, and leaves the file to its member.
constexpr FactoryForm direct(int not_taken, FactoryForm form) {
    form.other_chip = form.other_switch = not_taken;
    if (form.virtual_port == kHbaNotFound) form.virtual_port = kAsOtherChip;
    if (form.some_failed == 0) form.some_failed = not_taken;
    form.file_first = false;
    return form;
}

template <u32 kRegion>
constexpr FactoryForm binary(int some_failed) {
    return {.members = kEach<in_region<load_binary_file, kRegion>, Orvell, Tamber>,
            .virtual_port = kAsOtherChip,
            .some_failed = some_failed,
            .file = FactoryForm::kBinary,
            .plain = true};
}

template <u32 kRegion>
constexpr FactoryForm kSave = direct(kRegionUpdateFailed,
                                     {.members = kEach<save_board_config<kRegion>, Orvell>,
                                      .none_eligible = kHbaNotFound,
                                      .none_named = kHbaNotFound,
                                      .file = FactoryForm::kSaved});

template <u32 kRegion>
constexpr auto& kPartitions =
    kEach<in_region<UpdateAdapterActiveConfigAreaFromFile, kRegion>, R7V, Orvell, Breska>;

}  // namespace

// clang-format off
constexpr FactoryForm
    XMFGUpdateFirmwarePreloadTableFromFile = direct(kPreloadTableFailed,
        {.members = kEach<loading<kPreloadTableLoad>, Orvell, J9, Tamber>, .virtual_port = kPreloadTableFailed,
         .passes_misfits = true}),
    XMFGUpdatePreloadTableJumpAreaFromFile = direct(kJumpAreaFailed,
        {.members = kEach<UpdateAdapterFlashJumpTableFromFile, Orvell, Tamber>, .some_failed = kRegionUpdateFailed}),
    XMFGUpdateFCSerdesAreaFromFile = direct(kRegionUpdateFailed, {.members = kSerdes, .passes_misfits = true}),
    XMFGUpdateFCBoardConfigFromFile = direct(kRegionUpdateFailed,
        {.members = kEach<UpdateFCBoardCfgFromDatFile, Orvell, Tamber>, .plain = true}),
    XMFGUpdateXTBBoardConfigFromFile = direct(kXtbConfigHbaMissing,
        {.members = kEach<UpdateXTBBrdCfgFromDatFile, Tamber>}),

    XMFGUpdateCNABoardConfigRegionFromFile =
        {.members = kBoardConfig, .other_chip = kBoardConfigFailed, .none_eligible = kBoardConfigFailed},
    XMFGUpdateFlashLayoutTableFromFile =
        {.members = kLayoutTable, .other_chip = kLayoutTableFailed, .some_failed = kRegionUpdateFailed},
    XMFGUpdateFeatureConfigAreaFromFile = {kFeatureConfig, kFeatureConfigFailed},
    XMFGUpdateUserInfoRegionFromFile    = {kUserInfo, kUserInfoWriteFailed},
    XMFGUpdateActiveCfgFromFile         = {kPartitions<kRegionActivePartitions>, kActiveConfigFailed},
    XMFGUpdateDefaultCfgFromFile        = {kPartitions<kRegionDefaultPartitions>, kDefaultConfigFailed},

    XMFGUpdateiSCSIFactoryDefaultsFromFile =
        {.members = kIscsiDefaults, .other_chip = kIscsiDefaultsFailed, .some_failed = kRegionUpdateFailed},
    XMFGUpdateiSCSIParametersFromFile =
        {.members = kIscsiParameters, .other_chip = kIscsiParametersFailed, .some_failed = kRegionUpdateFailed},
    XMFGEraseiSCSIDriverRegion = direct(kIscsiParametersFailed,
        {.members = kEach<without_file<EraseiSCSIDriverUseRegion>, R7V>, .virtual_port = kIscsiParametersFailed,
         .some_failed = kIscsiEraseFailed, .none_eligible = kHbaNotFound, .none_named = kHbaNotFound,
         .file = FactoryForm::kNone, .plain = true}),
    kPopulateControlBlocks = direct(kIscsiControlBlockFailed,
        {.members = kEach<without_file<PopulateIscsiFwCtrBlkFromIscsiFactoryDefaults>, Orvell>,
         .file = FactoryForm::kNone}),

    kResetSequenceFromFile     = binary<kRegionResetSequence>(kResetSequenceFailed),
    kMinidumpTemplatesFromFile = binary<kRegionMinidumpTemplate>(kMiniDumpTemplateFailed),
    kXtbSoftRomFromFile        = binary<kRegionXtbSoftRom>(kXtbSoftRomFailed),
    kSaveCnaBoardConfig        = kSave<kRegionBoardConfig>,
    kSaveFcBoardConfig         = kSave<kRegionFcBoardConfig>;
// clang-format on
