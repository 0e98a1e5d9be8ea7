// Carries out the operation that the parser has chosen.
#pragma once
#include "cli/operation.h"

int ProcessArg(const Operation& operation);  // the command's status

// The host exits with the status, of which the system keeps the low 8 bits: a failure must not become one of
// the two successes.
inline int exit_status(int status) {
    const int seen = status & 0xFF;
    const bool is_success = seen == kSuccess || seen == kSuccessRebootRequired;
    return is_success && status != seen ? 1 : status;
}
