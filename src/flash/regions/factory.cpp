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

constexpr auto& kJumpTable = kEach<UpdateAdapterFlashJumpTableFromFile, Orvell, Tamber>;
constexpr auto& kXtbConfig = kEach<UpdateXTBBrdCfgFromDatFile, Tamber>;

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

template <u32 kRegion>
constexpr FactoryForm binary(int some_failed) {
    return {.members = kEach<in_region<load_binary_file, kRegion>, Orvell, Tamber>,
            .one = {0, 0, FactoryForm::kAsOtherChip},
            .all = {some_failed},
            .file = FactoryForm::kBinary,
            .plain = true};
}

template <u32 kRegion>
constexpr FactoryForm kSave = {.members = kEach<save_board_config<kRegion>, Orvell>,
                               .one = silently(kRegionUpdateFailed),
                               .all = {kRegionUpdateFailed, kHbaNotFound, kHbaNotFound},
                               .file = FactoryForm::kSaved};

template <u32 kRegion>
constexpr auto& kPartitions =
    kEach<in_region<UpdateAdapterActiveConfigAreaFromFile, kRegion>, R7V, Orvell, Breska>;

}  // namespace

// clang-format off
constexpr FactoryForm
    //                                        members                           one port                        all adapters
    XMFGUpdatePreloadTableJumpAreaFromFile = {kJumpTable,                       silently(kJumpAreaFailed),      {kRegionUpdateFailed}},
    XMFGUpdateFCSerdesAreaFromFile         = {kSerdes,                          silently(kRegionUpdateFailed),  {kRegionUpdateFailed}},
    XMFGUpdateXTBBoardConfigFromFile       = {kXtbConfig,                       silently(kXtbConfigHbaMissing), {kXtbConfigHbaMissing}},
    XMFGUpdateCNABoardConfigRegionFromFile = {kBoardConfig,                     {kBoardConfigFailed},           {kBoardConfigFailed, kBoardConfigFailed}},
    XMFGUpdateFlashLayoutTableFromFile     = {kLayoutTable,                     {kLayoutTableFailed},           {kRegionUpdateFailed}},
    XMFGUpdateFeatureConfigAreaFromFile    = {kFeatureConfig,                   {kFeatureConfigFailed},         {kFeatureConfigFailed}},
    XMFGUpdateUserInfoRegionFromFile       = {kUserInfo,                        {kUserInfoWriteFailed},         {kUserInfoWriteFailed}},
    XMFGUpdateActiveCfgFromFile            = {kPartitions<kRegionActivePartitions>,  {kActiveConfigFailed},     {kActiveConfigFailed}},
    XMFGUpdateDefaultCfgFromFile           = {kPartitions<kRegionDefaultPartitions>, {kDefaultConfigFailed},    {kDefaultConfigFailed}},
    XMFGUpdateiSCSIFactoryDefaultsFromFile = {kIscsiDefaults,                   {kIscsiDefaultsFailed},         {kRegionUpdateFailed}},
    XMFGUpdateiSCSIParametersFromFile      = {kIscsiParameters,                 {kIscsiParametersFailed},       {kRegionUpdateFailed}},

    kResetSequenceFromFile     = binary<kRegionResetSequence>(kResetSequenceFailed),
    kMinidumpTemplatesFromFile = binary<kRegionMinidumpTemplate>(kMiniDumpTemplateFailed),
    kXtbSoftRomFromFile        = binary<kRegionXtbSoftRom>(kXtbSoftRomFailed),
    kSaveCnaBoardConfig        = kSave<kRegionBoardConfig>,
    kSaveFcBoardConfig         = kSave<kRegionFcBoardConfig>;
// clang-format on

// A virtual port is told, though the other ports that are not taken are not.
constexpr FactoryForm XMFGUpdateFirmwarePreloadTableFromFile = {
    .members = kEach<loading<kPreloadTableLoad>, Orvell, J9, Tamber>,
    .one = {kPreloadTableFailed, kPreloadTableFailed, kPreloadTableFailed, false},
    .all = {kPreloadTableFailed}};
constexpr FactoryForm XMFGEraseiSCSIDriverRegion = {
    .members = kEach<without_file<EraseiSCSIDriverUseRegion>, R7V>,
    .one = {kIscsiParametersFailed, kIscsiParametersFailed, kIscsiParametersFailed, false},
    .all = {kIscsiEraseFailed, kHbaNotFound, kHbaNotFound},
    .file = FactoryForm::kNone,
    .plain = true};

constexpr FactoryForm XMFGUpdateFCBoardConfigFromFile = {
    .members = kEach<UpdateFCBoardCfgFromDatFile, Orvell, Tamber>,
    .one = silently(kRegionUpdateFailed),
    .all = {kRegionUpdateFailed},
    .plain = true};
constexpr FactoryForm kPopulateControlBlocks = {
    .members = kEach<without_file<PopulateIscsiFwCtrBlkFromIscsiFactoryDefaults>, Orvell>,
    .one = silently(kIscsiControlBlockFailed),
    .all = {kIscsiControlBlockFailed},
    .file = FactoryForm::kNone};
