/*
 * Starts the fabric scan through a pointer that may be null, which gives 0.
 */
#include "core/model/fabric_scan.h"

#include "core/runtime/settings.h"

int (*fabric_scanner)() = nullptr;

int OSSUpdateCoreDevices() { return CoreGetFabricScanning() == 1 && fabric_scanner ? fabric_scanner() : 0; }
