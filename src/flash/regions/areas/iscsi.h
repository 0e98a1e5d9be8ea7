// The regions of a converged adapter's iSCSI functions. Their names and addresses come from the board
// configuration, never from the file.
#pragma once
#include "flash/regions/areas/board_config.h"

// The factory defaults and, from them, the firmware's control blocks. For R7V; for Orvell and Breska.
Told UpdateAdapterIscsiFactoryDefaultsFromDatFile(const SDMDevice& port, const DataFile& file);
Told UpdateOrvellAdapterIscsiFactoryDefaultsFromDatFile(const SDMDevice& port, const DataFile& file);

// The file is decimal, and describes the whole region.
Told UpdateAdapterIscsiParametersFromDatFile(const SDMDevice& port, const DataFile& file);
Told UpdateOrvellAdapterIscsiParametersFromDatFile(const SDMDevice& port, const DataFile& file);

Told PopulateIscsiFwCtrBlkFromIscsiFactoryDefaults(const SDMDevice& port);  // Orvell: from those in flash
Told EraseiSCSIDriverUseRegion(const SDMDevice& port);                      // R7V; it has no words

// The images, which hold what each needs. `board` is the board configuration.
int build_iscsi_defaults(const BoardConfigForm& form, base::Bytes board, const DataFile& file,
                         base::MutableBytes image);
int build_iscsi_parameters(const BoardConfigForm& form, base::Bytes board, const DataFile& file,
                           base::MutableBytes image);
