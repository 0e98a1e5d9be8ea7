// Data files for the flash areas, made from the fields of a new card.
#pragma once
#include <string>

#include "base/flash_regions.h"

// `family` as in sim/machine.txt, `board` the subsystem device id. The card has no addresses.
std::string data_file(u32 region, const std::string& family, u16 board);

// The text with another value in the first line that begins so; without the lines that hold the words.
std::string with_value(const std::string& text, const std::string& beginning, const std::string& value);
std::string without_lines(const std::string& text, const std::string& words);
