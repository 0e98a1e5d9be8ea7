#include "core/runtime/settings.h"

#include "base/outside/hbaapi.h"
#include "base/text.h"
#include "core/runtime/log.h"
#include "core/runtime/prefs.h"

int g_coreFabricScanningEnable = 0, g_configChange = 0, g_ForceSingleRefresh = 0;

namespace {
int g_coreQuietModeEnable = 0, g_corePollingInterval = 0, g_inUserMode = 0, g_RunWithVirtualDriver = 0;
constexpr int kNotStored = -1;

std::string digits(const base::Wwn& name) { return base::lower(base::hex_pairs(name.bytes, "")); }
}  // namespace

int CoreGetQuietMode() { return g_coreQuietModeEnable; }
int CoreSetQuietMode(int value) { return g_coreQuietModeEnable = value; }
int CoreGetPollingInterval() { return g_corePollingInterval; }
int CoreLoadPollingInterval() {
    g_corePollingInterval = 30;
    return kNotStored;
}
int CoreGetFabricScanning() { return g_coreFabricScanningEnable; }

int VTCXGetFabricScanningOption() {
    g_coreFabricScanningEnable = VTCXPreferenceGetKeyValue("node.agent.fabric.scanning.enable");
    VTCXLogMessage(kDebug, "VTCXGetFabricScanningOption: Fabric Scanning is %s (%d).",
                   g_coreFabricScanningEnable ? "enable" : "disable", g_coreFabricScanningEnable);
    VTCXLogMessage(kDebug, "VTCXGetFabricScanningOption: updating g_coreFabricScanningEnable=%d.",
                   g_coreFabricScanningEnable);
    return g_coreFabricScanningEnable;
}

int VTCXSetFabricScanningOption(int value) {
    VTCXLogMessage(kDebug, "VTCXSetFabricScanningOption: Setting fabric scanning option to %d.", value);
    g_coreFabricScanningEnable = value;
    VTCXLogMessage(kDebug, "VTCXSetFabricScanningOption: g_coreFabricScanningEnable = %d", value);
    return 0;
}

int VTCXForceFabricScanningOption(int value) {
    if (value) {
        g_coreFabricScanningEnable = value;
        g_RunWithVirtualDriver = 1;
    } else if (!g_RunWithVirtualDriver) {
        VTCXLogMessage(kDebug, "VTCXForceFabricScanningOption: Unloading HBA API library...\n");
        HBA_FreeLibrary();
    }
    return 0;
}
int VTCXGetVirtualDriverRunStatus() { return g_RunWithVirtualDriver; }

std::string CoreBuildTargetBeaconKey(u32 instance, const base::Wwn& port) {
    return base::format("node.agent.target.beacon.%u.%s", instance, digits(port).c_str());
}
std::string CoreBuildadDMAKey(const base::Wwn& port, const base::Wwn& target) {
    return "node.agent.addma." + digits(port) + "." + digits(target);
}
int CoreSetTargetBeaconState(const std::string&, int) { return kNotStored; }
int CoreGetTargetBeaconState(const std::string&, int&) { return kNotStored; }

void CoreBeginSingleUserMode() { g_inUserMode = 1; }
int CoreInSingleUserMode() { return g_inUserMode; }
void CoreEndSingleUserMode() {
    g_inUserMode = 0;
    if (!g_configChange) return;
    VTCXLogMessage(kDebug,
                   "CoreEndSingleUserMode: Out of single user mode mode - Notifying clients of change");
    CoreForceSingleRefresh();
    g_configChange = 0;
}

int CoreForceSingleRefresh() {
    if (g_ForceSingleRefresh) return -1;
    g_ForceSingleRefresh = 1;
    return 0;
}
int CoreClearSingleRefresh() { return g_ForceSingleRefresh = 0; }
