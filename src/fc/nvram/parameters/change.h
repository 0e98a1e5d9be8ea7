// Writes the values that a user has given (table.h) to a port, and tells the outcome.
#pragma once
#include "fc/nvram/parameters/table.h"

int SetAdapterNVRAM(SDMDevice& port, const UserParameters& given);
int SetAllAdapterNVRAM(const UserParameters& given);  // 0, or the status of the last port that failed
