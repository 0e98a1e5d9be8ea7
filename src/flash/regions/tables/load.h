// A port's preload table or serdes table from a text file. Those that answer with a status have told it.
#pragma once
#include "port/regions/load.h"

constexpr char kIncorrectSerdesFile[] = "Incorrect firmware serdes file for HBA instance %u - %s!";

extern const RegionLoad kPreloadTableLoad;
int UpdateAdapterFirmwareTableFromFile(const SDMDevice& port, const DataFile& file);

// For the preload table, the serdes table in its own region, or the MPI configuration; any other region
// passes all ports over.
int UpdateFirmwareTableFromFileToAllAdapters(u32 region, const DataFile& file);
inline int UpdateAllHBAsWithSpecificFlashRegionFromFile(u32 region, const DataFile& file) {
    return UpdateFirmwareTableFromFileToAllAdapters(region, file);
}

Told load_serdes_table(const SDMDevice& port, const DataFile& file);
int UpdateAdapterSerdesRegionFromFile(const SDMDevice& port, const DataFile& file);
int UpdateSerdesTableToAllHBAsFromFile(const DataFile& file);
int UpdateSerdesTableFromDatFile(const SDMDevice& port, u32 region, const DataFile& file);  // silently

// The preload table, the serdes table or the FC board configuration, where the port's chip has it. Any other
// region is refused.
Told load_specific_region(const SDMDevice& port, u32 region, const DataFile& file);

u32 choose_serdes_region(const SDMDevice& port);  // where the port's serdes table lies
