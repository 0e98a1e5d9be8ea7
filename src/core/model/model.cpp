#include "core/model/model.h"

#include <vector>

#include "base/outside/hbaapi.h"
#include "core/model/database.h"
#include "core/model/host_info.h"
#include "core/model/polling.h"
#include "core/model/ports.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/settings.h"

namespace {

int g_ResourcesDeallocated = 1;  // 0 while a model stands, a half-built one too

std::vector<void (*)()>& results() {
    static std::vector<void (*)()> owners;
    return owners;
}

// The selection of LUNs begins with what the driver has.
void CoreInitializeTargets() {
    for (const auto& port : GetMyDeviceList())
        for (const auto& target : *port->Targets)
            for (SDMLun& lun : target->LunList) lun.LunNewData = lun.LunData;
}

}  // namespace

AtModelRelease::AtModelRelease(void (*empty)()) { results().push_back(empty); }

void build_device_model() {
    g_ResourcesDeallocated = 0;
    CoreInitializeDevices();
    VTCXLogMessage(kDebug, "CoreOSSInitializeDevices completed.");
    getHostSystemType();
    VTCXGetFabricScanningOption();
    BuildVTCXDevices();
    VTCXLogMessage(kDebug, "BuildVTCXDevices completed.");
    CoreInitializeTargets();
    VTCXLogMessage(kDebug, "CoreInitializeTargets completed.");
}

void release_device_model() {
    if (g_ResourcesDeallocated) return;
    g_ResourcesDeallocated = 1;
    VTCXLogMessage(kDebug, "Shutting Down...");
    OSSStopCorePollingLoop();
    RemoveAllDevicesFromDeviceList();
    OSSUninitialize();
    for (auto empty : results()) empty();
    FreeMyDeviceList();
    VTCXUnInitializeLogFile();
}

int VTCXReinitializeDevices() {
    dkmoDiagnosticsPrint("Refreshing...\n");
    if (!g_ResourcesDeallocated) {
        release_device_model();
        OSSInitCriticalSection();
        HBA_LoadLibrary();
    }
    build_device_model();
    dkmoPrint("Done.");
    return 0;
}
