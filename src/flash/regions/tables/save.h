// A port's preload table or serdes table as a text file.
#pragma once
#include <string>

#include "core/board/device.h"

// The commands, which tell the result.
int SaveAdapterFirmwareTableToFile(const SDMDevice& port, const std::string& file);
int SaveAdapterSerdesRegionToFile(const SDMDevice& port, const std::string& file);

// Without a word but the line of progress.
int SaveFwAreaDataToFile(const SDMDevice& port, const std::string& file);
int SaveSerdesParametersToDatFile(const SDMDevice& port, u32 region, const std::string& file);

// The same text for an image of a region that a file holds. Nothing is checked but its length.
int save_dumped_table(const SDMDevice& port, u32 region, const std::string& image_file,
                      const std::string& file);
