// The temperatures of the boards against two alarm thresholds, live: `-tm`.
#pragma once
#include "port/info/temperature.h"

int CreateThreadForHBAGetBoardTemp();  // all boards; has no XML form

// One port, with a log file and an XML form of its own; to be run by a worker.
int StartQueryAdapterOnChipThermalTemperature(SDMDevice& port);

// A reading with its time, judged by the thresholds of the settings.
ThermalTemperatureInfo GetAdapterOnChipThermalTemperature(const SDMDevice& port);
