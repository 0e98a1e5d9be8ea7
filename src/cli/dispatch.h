// Carries out the command that the parser has read.
#pragma once
#include "cli/commands.h"

int ProcessArg();  // the command's status; 134 when the command line was refused

int run_command(const Command& row);
