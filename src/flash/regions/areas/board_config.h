// The board configuration of converged adapters, to and from a text file. A load keeps the board's addresses.
#pragma once
#include "port/regions/board_addresses.h"
#include "port/regions/load.h"
#include "port/templates/overlay.h"

// -cna, for R7V boards. They tell their result.
int SaveAdapterBrdCfgToDatFile(const SDMDevice& port, const std::string& file);
int UpdateAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file);

int SaveBrdCfgDataToFile(const SDMDevice& port, const std::string& file);  // with the line of progress alone

// For a production line, which gives an R7V board its ids. The region is this one or the FC board
// configuration.
Told SaveOrvellAdapterBrdCfgToDatFile(const SDMDevice& port, const std::string& file, u32 region);
Told UpdateR7VAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file);
Told UpdateOrvellAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file);
Told UpdateBreskaAdapterBrdCfgFromDatFile(const SDMDevice& port, const DataFile& file);

// Both layouts of the region, and what a load checks in them.
struct BoardConfigForm {
    BoardConfigLayout layout;
    u32 checksum;
    u32 ids;                         // subsystem vendor and device
    std::span<const u32> identity;   // words that a file must leave as they are
    u32 own_addresses;               // entries of the MAC table that stay the board's
    u32 memory_type = 0, magic = 0;  // places; 0: not checked
};
const BoardConfigForm& board_config_form(const SDMDevice& port);
Told damaged_board_config(const SDMDevice& port);  // and the command that brings a whole one
// `own` are the port's ids, by which a file is known when the board's configuration is damaged.
int build_board_config(const BoardConfigForm& form, BoardIds own, const DataFile& file,
                       base::MutableBytes image);
