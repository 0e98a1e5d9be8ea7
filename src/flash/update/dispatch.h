// Flash updates from a file, as commands and menus ask for them. All results are shown here.
#pragma once
#include "flash/update/request.h"
#include "port/templates/data_file.h"
#include "port/walk/all_ports.h"

// Updates the port's adapter, both chips of a board that has two. A port whose adapter is updated through
// another one, or cannot be updated at all, is passed over with the status of that refusal.
Outcome updateOptionROMSingleHBA(SDMDevice& port, const DataFile& file, UpdateOptions options = {});
int updateOptionROMAllHBAs(const DataFile& file, UpdateOptions options = {});

// The same for the adapters of the model that is asked for.
int DoFlashUpdateAdapterPortFromFile(SDMDevice& port, const DataFile& file, const UpdateOptions& options);
int DoFlashUpdateAllAdaptersFromFile(const DataFile& file, UpdateOptions options);

// Most 2 Gb boards have a BIOS for each port. kUpdateNotNeeded when no other port has one.
int UpdateFlashtoAdapterOtherPorts(const SDMDevice& port, const DataFile& file);
