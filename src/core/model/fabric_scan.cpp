#include "core/model/fabric_scan.h"

#include "core/runtime/log.h"
#include "core/runtime/settings.h"

int (*fabric_scanner)() = nullptr;

int OSSUpdateCoreDevices() { return CoreGetFabricScanning() == 1 && fabric_scanner ? fabric_scanner() : 0; }

int VTCXUpdateCoreDevices() {
    if (CoreGetFabricScanning() != 1) return 0;
    VTCXLogMessage(kDebug, "VTCXUpdateCoreDevices: Calling OSSUpdateCoreDevices with %d",
                   CoreGetFabricScanning());
    return OSSUpdateCoreDevices();
}
