// Saving a table by the installation's template for it.
#pragma once
#include "port/regions/layouts.h"

// As save_by_template(). A preload table that is longer than its template is saved whole, and that of a
// Kallor board with a right sum.
int WriteFwAreaBufferToFile(const Board& board, base::Bytes image, u32 region, const DataFile& layout,
                            const std::string& file);

// kImageDataInvalid for damage. Else finds and checks the template, says `progress` (instance, model, file)
// and writes the file.
int save_table(const SDMDevice& port, u32 region, base::MutableBytes image, u16 serdes_entries,
               const char* progress, const std::string& file);
void announce_save(const SDMDevice& port, const char* progress, const std::string& file);
