// Reads a command line into the command state, in two passes: the switches that may stand anywhere, then the
// command with its operands.
#pragma once
#include <string>
#include <vector>

// The words behind the program's name. Shows the one message of a refused line; the result counts for a
// command that its gate switches off.
int ParseArg(const std::vector<std::string>& words);
