// The loads of the areas that only a production line writes.
#pragma once
#include "port/regions/load.h"

Told UpdateFCBoardCfgFromDatFile(const SDMDevice& port,
                                 const DataFile& file);  // has words for the write alone
Told UpdateAdapterFlashJumpTableFromFile(const SDMDevice& port, const DataFile& file);

Told UpdateR7VFlashLayoutTableFromDatFile(const SDMDevice& port, const DataFile& file);
Told UpdateOrvellFlashLayoutTableFromDatFile(const SDMDevice& port, const DataFile& file);

Told UpdateOrvellAdapterFeatureConfigAreaFromFile(const SDMDevice& port, const DataFile& file);
Told UpdateBreskaAdapterFeatureConfigAreaFromFile(const SDMDevice& port, const DataFile& file);

Told UpdateAdapterUserInfoAreaFromFile(const SDMDevice& port, const DataFile& file);
Told UpdateAdapterUserInfoAreaFromFileForR7V(const SDMDevice& port, const DataFile& file);

// The active or the default partitions, of all converged families from R7V on.
Told UpdateAdapterActiveConfigAreaFromFile(const SDMDevice& port, const DataFile& file, u32 region);

// A file's bytes over the start of a region, as they are.
Told load_binary_file(const SDMDevice& port, const DataFile& file, u32 region);
