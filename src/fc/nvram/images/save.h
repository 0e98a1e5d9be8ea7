// A port's NVRAM as a text file that can be edited and loaded again.
#pragma once
#include "fc/nvram/images/definition.h"
#include "fc/nvram/told.h"

int SaveSingleAdapterNVRAMToFile(SDMDevice& port, const std::string& file);
int SaveAllHBAsNVRAMToFile(const std::string& file);  // a file for each, named by instance and serial number

void announce_saving(const SDMDevice& port, const std::string& file);

// Any image, in the lines of a definition file; the file is written whole or not at all. Status 0,
// kFileOpenFailed with words that name the file, or kFileDataInvalid.
Told DumpNVRAMtoFile(const NvramImage& image, const NvramFile& definition, const std::string& file);
