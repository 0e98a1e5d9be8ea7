// Carries out the operation that the parser has chosen.
#pragma once
#include "cli/operation.h"

int ProcessArg(const Operation& operation);  // the command's status

// The host exits with the status, of which the system keeps the low 8 bits: a failure must not become 0.
inline int exit_status(int status) { return status != 0 && (status & 0xFF) == 0 ? 1 : status; }
