// The manufacturing commands for the parameter regions; run_factory_form() runs them for a port or for all.
#pragma once
#include "port/regions/factory_forms.h"

extern const FactoryForm XMFGUpdateFirmwarePreloadTableFromFile, XMFGUpdatePreloadTableJumpAreaFromFile,
    XMFGUpdateFCSerdesAreaFromFile, XMFGUpdateFCBoardConfigFromFile, XMFGUpdateXTBBoardConfigFromFile;

extern const FactoryForm XMFGUpdateCNABoardConfigRegionFromFile, XMFGUpdateFlashLayoutTableFromFile,
    XMFGUpdateFeatureConfigAreaFromFile, XMFGUpdateUserInfoRegionFromFile, XMFGUpdateActiveCfgFromFile,
    XMFGUpdateDefaultCfgFromFile;

extern const FactoryForm XMFGUpdateiSCSIFactoryDefaultsFromFile, XMFGUpdateiSCSIParametersFromFile,
    XMFGEraseiSCSIDriverRegion, kPopulateControlBlocks;

extern const FactoryForm kResetSequenceFromFile, kMinidumpTemplatesFromFile, kXtbSoftRomFromFile;  // binary
extern const FactoryForm kSaveCnaBoardConfig, kSaveFcBoardConfig;
