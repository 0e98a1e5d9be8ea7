// The statuses of commands, which the host program exits with. Scripts know the numbers: none ever changes.
//
// The table in cli_status.inc also makes the installation's list that -ei shows, where kHbaNotFound reads
// HBA_NOT_FOUND.
#pragma once

enum CliStatusCode : int {
#define STATUS(name, number, meaning) name = number,
#include "base/cli_status.inc"
#undef STATUS
};
