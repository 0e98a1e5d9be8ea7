// Carries out the command that the parser has read.
#pragma once
#include "cli/commands.h"

int ProcessArg();  // the command's status; 134 when the command line was refused

int run_command(const Command& row);

// The host exits with the status, of which the system keeps the low 8 bits: a failure must not become 0.
inline int exit_status(int status) { return status != 0 && (status & 0xFF) == 0 ? 1 : status; }
