// The installation's templates for the text files of flash regions: which one tells a region's lines, and
// whether a file keeps to it.
#pragma once
#include "port/regions/board.h"

extern const Dialect kFlashAreaDialect;

// The board's own template of this name, else the common one. Null when there is neither.
const DataFile* FindFWAreaTemplateDir(const Board& board, const char* name);

// Null for a region or a chip without a template, and for more serdes entries than any has.
const char* template_name(const Board& board, u32 region, u16 serdes_entries = 0);

// The lines of that template, or null.
const Template* region_layout(const Board& board, u32 region, u16 serdes_entries = 0);

// A line that was lost or doubled shifts all that follow. So the signatures, ids, versions, counts and sums
// that a file names must stand where the template has them, and it must describe as much, unless a lost line
// shows otherwise. kFileDataInvalid or kFileSizeIncorrect; 0 without a template.
int compare_with_template(const Board& board, u32 region, const DataFile& file);
