// Questions about the two image sets of a Tamber adapter.
#pragma once
#include "core/board/device.h"
#include "flash/multiboot/status_records.h"

// The record of kRegionPrimaryImageStatus or kRegionSecondaryImageStatus, valid or not; nothing when it
// cannot be read.
std::optional<flash::multiboot::ImageStatusHeader> GetAdapterFlashActiveRegionInfo(const SDMDevice& port,
                                                                                   u32 region);

// The set that the adapter starts; nothing when its records do not tell, or cannot be read.
std::optional<flash::multiboot::ImageSet> find_running_set(const SDMDevice& port);

int DisplayAdapterCurrentFlashStatusRegionInfo(SDMDevice& port);  // which set runs; -1 without a record of it

bool CheckFlashUpdateCapabilities(const SDMDevice& port);  // whether the library offers the online update
