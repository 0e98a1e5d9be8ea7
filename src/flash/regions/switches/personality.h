// Whether an Orvell adapter runs as a Fibre Channel or as a converged adapter. A change takes effect at the
// next reboot; it is shown at once.
#pragma once
#include "core/board/device.h"

// No request takes the sense key back.
enum Personality : u8 { kFcPersonality = 0, kCnaPersonality = 1, kSenseKeyFc = 3, kSenseKeyCna = 4 };

// Silently. kHbaFeatureUnsupported for other chips; kPersonalityUnsupported for an adapter that has only one,
// which is read all the same.
int GetAdapterFeatureMask(const SDMDevice& port, u8& mask);
int GetAdapterFeatureConfigArea(const SDMDevice& port, u8& personality);
int SetAdapterFeatureConfigArea(const SDMDevice& port, u8 request);

// Whether the board's maker lets users see and change it.
int GetOrvellAdapterFeatureExclusivityMask(const SDMDevice& port, bool& option);
bool CheckOrvellPersonalityChangeOption(const SDMDevice& port);  // false when that cannot be read

// The commands.
int DisplayAdapterActiveFeatureConfig(const SDMDevice& port);
int DisplayAllAdapterActiveFeatureConfig();
int ChangeAdapterActiveFeatureConfig(const SDMDevice& port, u8 request);
int ChangeAllAdaptersActiveFeatureConfig(u8 request);
