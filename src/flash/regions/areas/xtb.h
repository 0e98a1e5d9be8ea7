// The XTB board configuration of Tamber adapters: its version, and loads that mind it.
#pragma once
#include <array>

#include "port/regions/load.h"

using XTBVersion = std::array<u8, 4>;  // highest number first
struct XTBVersionPair {
    XTBVersion adapter{}, file{};
};

// 0; kImageHeaderInvalid for an image without its signature or sum; the adapter's also kVportUnsupported, or
// kHbaNotFound for another chip and a region that cannot be read.
int getXTBBrdCfgVersionFromAdapter(const SDMDevice& port, XTBVersionPair& pair);
int ReadXTBBoardConfigBufferFromFile(const SDMDevice& port, const DataFile& file, XTBVersionPair& pair);
int RetrieveXTBBrdCfgVersionFromAdapter(const SDMDevice& port, std::string& text);
int DisplayXTBBrdCfgVersionFromAdapter(const SDMDevice& port);  // other chips: nothing, 0

Told UpdateXTBBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file);  // whatever the versions

// Only a newer file, unless it is forced. They tell their results.
int UpdateAdapterXTBBoardConfigFromFile(const SDMDevice& port, const DataFile& file, bool force);
int UpdateXTBBoardConfigFromFileCmdLineToAllHBAs(const DataFile& file, bool force);
// Each board's file is named by its ids, in a folder of the installation.
int UpdateXTBBoardConfigFromFileToAllHBAs(const std::string& directory, FactoryFamily family, bool force);
