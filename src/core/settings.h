// Settings of the device model's core. Nothing stores them in this system: each keeps its default unless a
// command sets it.
#pragma once

int CoreGetQuietMode();  // not 0: the core log is silent
int CoreSetQuietMode(int value);
int CoreGetPollingInterval();  // seconds
int CoreLoadPollingInterval();
int CoreGetFabricScanning();
extern int g_coreFabricScanningEnable;
