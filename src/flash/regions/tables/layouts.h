// The installation's templates for the tables, and saving by them.
#pragma once
#include "flash/regions/board.h"

// The board's own template of this name, else the common one. Null when there is neither.
const DataFile* FindFWAreaTemplateDir(const Board& board, const char* name);

const char* preload_template_name(const Board& board);                  // null for a chip without the table
const char* serdes_template_name(const SerdesForm& form, u16 entries);  // null for more than any has

// As save_by_template().
int WriteFwAreaBufferToFile(base::Bytes image, const DataFile& layout, const std::string& file);

// kImageDataInvalid for damage. Else finds and checks the template, says `progress` (instance, model, file)
// and writes the file.
int save_table(const SDMDevice& port, u32 region, base::MutableBytes image, const char* template_name,
               const char* progress, const std::string& file);
void announce_save(const SDMDevice& port, const char* progress, const std::string& file);
