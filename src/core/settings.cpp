#include "core/settings.h"

int g_coreFabricScanningEnable = 0;

namespace {
int g_coreQuietModeEnable = 0, g_corePollingInterval = 0;
}

int CoreGetQuietMode() { return g_coreQuietModeEnable; }
int CoreSetQuietMode(int value) { return g_coreQuietModeEnable = value; }
int CoreGetPollingInterval() { return g_corePollingInterval; }
int CoreLoadPollingInterval() {
    g_corePollingInterval = 30;
    return -1;
}
int CoreGetFabricScanning() { return g_coreFabricScanningEnable; }
