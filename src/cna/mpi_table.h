// The MPI configuration of a Kallor adapter as a whole: its version, and the table to and from a text file.
#pragma once
#include <array>

#include "port/regions/load.h"

struct MpiCfgVersion {
    using Numbers = std::array<u8, 3>;  // major, minor, sub-minor
    u8 reserved[2] = {};
    Numbers adapter = {}, file = {};
};
static_assert(sizeof(MpiCfgVersion) == 8);

// A reader fills its own side of the record, silently. Before the first read there is none.
const MpiCfgVersion* GetMpiCfgVersion();
void FreeMpiCfgVersion();
int GetMpiCfgVersionFromAdapter(const SDMDevice& port);
int GetMpiCfgVersionFromFile(const SDMDevice& port, const DataFile& file);  // with all checks of an update
int CompareMpiCfgVersion();                                                 // 0 when both are the same
std::string version_text(const MpiCfgVersion::Numbers& version);
void PrintMpiCfgVersionFromAdapter(const SDMDevice& port);

// These tell their result.
int UpdateAdapterMpiCfgFromDatFile(const SDMDevice& port, const DataFile& file);
int UpdateAllAdaptersWithMpiCfgFile(const DataFile& file);
int SaveAdapterMpiCfgToDatFile(const SDMDevice& port, const std::string& file);

// For changes of single settings. A region that holds no table is an obstacle: only a file can mend it.
extern const RegionLoad kMpiTableLoad;
Obstacle read_mpi_table(const SDMDevice& port, std::vector<u8>& image);
Told damaged_mpi_table(const SDMDevice& port);

// Lays a file over the image of the region. Its header must carry its right sum; those of the ports are set.
int build_mpi_table(const SDMDevice& port, const DataFile& file, base::MutableBytes image);
