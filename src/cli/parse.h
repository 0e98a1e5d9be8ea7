// Reads a command line in two passes: the switches that may stand anywhere, then the command with its
// operands.
#pragma once
#include <string>
#include <vector>

#include "cli/operation.h"

// The words behind the program's name. Shows the one message of a refused line. Only a line that is sound and
// has passed its gates gets an operation; the status counts for one that a gate switches off.
Parsed ParseArg(const std::vector<std::string>& words);
