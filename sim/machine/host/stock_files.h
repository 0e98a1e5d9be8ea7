// What a new machine has in its system files, as far as the description tells it.
#pragma once
#include <string>

#include "sim/machine/description.h"

namespace sim {

// Files that are there already, put by a test, stay as they are.
void make_stock_files(const std::string& root, Description& description);

}  // namespace sim
