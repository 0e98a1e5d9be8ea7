/*
 * Builds the device model and takes it down again, each in a fixed order. A build makes the core
 * records first, then the port list from them, then sets each LUN's selection to what the driver
 * reports. A flag remembers whether a model stands, so a second release does nothing. A refresh
 * runs teardown and build in one go without stopping the polling loop.
 */
#include "core/model/model.h"

#include <optional>
#include <vector>

#include "base/outside/hbaapi.h"
#include "core/model/database.h"
#include "core/model/host_info.h"
#include "core/model/polling.h"
#include "core/model/ports.h"
#include "core/runtime/command.h"
#include "core/runtime/console.h"
#include "core/runtime/log.h"
#include "core/runtime/os.h"
#include "core/runtime/settings.h"
#include "core/runtime/writing.h"

std::atomic<int> g_Initialized = 0;
int g_bIsIA64Host = 0;

namespace {

int g_ResourcesDeallocated = 1;  // 0 while a model stands, a half-built one too

// Filled before the core is shut down and given back once new records exist. Empty before the
// first release, hence the test in build_core_records().
std::optional<KnownLinks> known_links;  // from the release of a model to the next one

// A static inside the function, because AtModelRelease objects in other source files register
// during static initialization, whose order across files is not fixed.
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

void build_core_records() {
    g_ResourcesDeallocated = 0;
    CoreInitializeDevices();
    if (known_links) known_links->give_back();
    known_links.reset();
}

void build_device_model() {
    g_Initialized = 0;
    finish_cut_writes(base::file::Turn::OnlyIfFree);
    build_core_records();
    VTCXLogMessage(
        kDebug, command.bMenu ? "CoreInitializeDevices completed." : "CoreOSSInitializeDevices completed.");
    VTCXLogMessage(kDebug, "OSSPostInitializeDevices completed.");
    VTCXGetFabricScanningOption();
    BuildVTCXDevices();
    VTCXLogMessage(kDebug, "BuildVTCXDevices completed.");
    CoreInitializeTargets();
    VTCXLogMessage(kDebug, "CoreInitializeTargets completed.");
    g_bIsIA64Host = isHostSystemType("ia64");
    // Stored last: a thread that reads 1 also sees g_bIsIA64Host and the lists written before it.
    g_Initialized = 1;
}

static void free_lists() {
    g_ResourcesDeallocated = 1;
    known_links.emplace();
    CoreUninitialize();
    VTCXLogMessage(kDebug, "CoreUnintialize done...");
    OSSUninitialize();
    VTCXLogMessage(kDebug, "OSSUninitialize done...");
    // Runs while the port list still holds its records, so pointers from results to listed ports
    // are still good here.
    for (auto empty : results()) empty();
    FreeMyDeviceList();
    VTCXLogMessage(kDebug, "FreeMyDeviceList done...");
    VTCXUnInitializeLogFile();
    VTCXLogMessage(kDebug, "cleanup: g_ResourcesDeallocated = %d", g_ResourcesDeallocated);
}

bool release_device_model() {
    VTCXLogMessage(kDebug, "cleanup: g_ResourcesDeallocated = %d", g_ResourcesDeallocated);
    if (g_ResourcesDeallocated) return false;
    VTCXLogMessage(kDebug, "Shutting Down...");
    OSSStopCorePollingLoop();
    free_lists();
    return true;
}

int VTCXReinitializeDevices() {
    dkmoDiagnosticsPrint("Refreshing...\n");
    if (!g_ResourcesDeallocated) {
        free_lists();  // the event thread goes on, with the new ones
        OSSInitCriticalSection();
        HBA_LoadLibrary();
    }
    CoreInitialize();
    build_device_model();
    dkmoPrint("Done.");
    return 0;
}
