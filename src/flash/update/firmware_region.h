// One firmware region of an Orvell or Tamber adapter, from a bare file.
#pragma once
#include "flash/update/result.h"
#include "port/templates/data_file.h"

// FC firmware of either image set, FCoE firmware, or the soft ROM; bytes behind the file's end stay. A result
// has a message only when it is a failure with words of its own; kSuccessRebootRequired without a reset.
UpdateResult XMFGFlashRegionUpdate(const SDMDevice& port, const DataFile& file, u32 region, bool no_reset);

constexpr int kUnreadableFile = -1;  // as a status; nothing is said about it

std::string firmware_updated_text(const SDMDevice& port);
