// For the keywords that subjects add to -cna.
#pragma once
#include "cli/arguments.h"

// The forms "--keyword FILE": the fourth word and no further one.
Refusal cna_file(std::string& file);
Refusal cna_existing_file(std::string& file);

// For Operation::serves.
bool is_supported(const SDMDevice& port);
bool is_supported_kallor(const SDMDevice& port);
bool is_supported_r7v(const SDMDevice& port);
