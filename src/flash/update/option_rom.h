// Updates of FC adapters of 8 Gb and less. Their files hold the flash as it is to be, without a layout table.
// The results are for show_update().
#pragma once
#include "flash/update/result.h"
#include "port/templates/data_file.h"

// The refusal of a file that could not be read, or is empty.
std::optional<UpdateResult> refuse_unread(const DataFile& file);

// The region from a file of its own; or boot code, firmware and, on one board, PHY firmware from
// their places in a whole image.
UpdateResult OptionROMRegionUpdate(const SDMDevice& port, const DataFile& file, u32 region);
// The whole flash in one write, for which the adapter's own data are carried into the image.
UpdateResult update_in_one_write(const SDMDevice& port, const DataFile& file);

// The one option ROM of a 2 Gb adapter.
UpdateResult DoStdBiosUpdate(const SDMDevice& port, const DataFile& file, u32 region);
