// Settings of the device model's core. Nothing stores them in this system: each keeps its default unless a
// command sets it, and what would be read from the store is missing.
#pragma once
#include <string>

#include "base/names.h"

int CoreGetQuietMode();  // not 0: the core log is silent
int CoreSetQuietMode(int value);
int CoreGetPollingInterval();  // seconds between two looks at the adapters
int CoreLoadPollingInterval();
int CoreGetFabricScanning();
extern int g_coreFabricScanningEnable;

// Whether the fabric is scanned for switches and ports. A build takes the installation's preference; the
// switch commands set it for themselves and switch it off again.
int VTCXGetFabricScanningOption();           // the preference, stored
int VTCXSetFabricScanningOption(int value);  // 0

// For hosts without an adapter of their own: not 0 scans from now on, 0 gives the HBA API library back.
int VTCXForceFabricScanningOption(int value);
int VTCXGetVirtualDriverRunStatus();  // 1 once it was forced

// Keys of settings that belong to a target: its beacon, and its link speed, which the alias files keep.
std::string CoreBuildTargetBeaconKey(u32 instance, const base::Wwn& port);
std::string CoreBuildadDMAKey(const base::Wwn& port, const base::Wwn& target);
int CoreSetTargetBeaconState(const std::string& key, int state);
int CoreGetTargetBeaconState(const std::string& key, int& state);

// In single-user mode changes are noted, and acted upon when it ends.
void CoreBeginSingleUserMode();
void CoreEndSingleUserMode();
int CoreInSingleUserMode();
extern int g_configChange;

// The device database is to be read again at the next look. -1 when that was wanted before.
int CoreForceSingleRefresh();
int CoreClearSingleRefresh();
extern int g_ForceSingleRefresh;
