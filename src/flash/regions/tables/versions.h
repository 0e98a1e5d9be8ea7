// The versions of a port's preload and serdes tables, side by side with those of a data file. A reader fills
// its own side of the record; the other keeps what was read last, until the record is freed.
#pragma once
#include "core/board/device.h"
#include "port/templates/data_file.h"

struct TableVersion {
    u8 major = 0, minor = 0, third = 0;
    auto operator<=>(const TableVersion&) const = default;
};

struct FwPreloadVersionRecord {
    u32 signature = 0;
    TableVersion adapter, file;
    u16 ssvid = 0, ssdid = 0;  // in the adapter's table, where it has a fixed place for them
};

struct SerdesVersionRecord {
    u32 file_signature = 0, adapter_signature = 0;
    TableVersion adapter, file;
    u16 entries = 0;  // of the table that was read last
};

// Null before the first read.
const FwPreloadVersionRecord* GetFwPreloadVersion();
const SerdesVersionRecord* GetSerdesVersion();
void FreeFwPreloadVersion();
void FreeSerdesVersion();
u32 GetFwPreloadSignatureFromFile();

// From an image. kFlashRegionReadFailed when it is too short to hold the version.
enum class Side { Adapter, File };
int RetrieveFwPreloadVersion(const SDMDevice& port, base::Bytes image, Side side);
int RetrieveSerdesVersion(const SDMDevice& port, base::Bytes image, Side side);

// Silently. kHbaFeatureUnsupported, or the status of the read or of ValidateFirmwareDataFile().
int GetFwPreloadVersionFromAdapter(const SDMDevice& port);
int GetSerdesVersionFromAdapter(const SDMDevice& port);
int GetFwPreloadVersionFromFile(const SDMDevice& port, const DataFile& file);
int GetSerdesVersionFromFile(const SDMDevice& port, const DataFile& file);

// Positive when the file's version is the higher one; 0 also without a record. Of serdes tables the third
// number does not count.
int CompareFwPreloadVersion();
int CompareSerdesTableVersion();

// "1.4.2"; the serdes tables of 8 Gb and Kallor chips have two numbers.
std::string version_text(const TableVersion& version);
std::string serdes_version_text(const SDMDevice& port, const TableVersion& version);

// A heading and the version that the record holds; for the menus the adapter's.
void print_preload(const char* heading, const SDMDevice* port, TableVersion FwPreloadVersionRecord::*side);
void print_serdes(const char* heading, const SDMDevice* port, TableVersion SerdesVersionRecord::*side);
void PrintFwPreloadVersionFromAdapter(const SDMDevice& port);
void PrintSerdesPreloadVersionFromAdapter(const SDMDevice& port);

// -u and -sp with /version. They have no XML form.
int DisplayAdapterFwPreloadTablesVersion(const SDMDevice& port);
int DisplayAdapterSerdesTablesVersion(const SDMDevice& port);
