// Which makers' I/O modules the PHY is set for: as the boot code is to set it, and as it runs.
#pragma once
#include "core/board/device.h"

struct EDCSettings {
    bool FlashEDC1, FlashEDC2, RunningEDC1, RunningEDC2;
};
// From the global NVRAM. 0, kVportUnsupported, kEdcSignatureMissing, or the status of the region's read.
int GetAdapterEDCSettings(const SDMDevice& port, EDCSettings& settings);

int DisplayAdapterEDCSettings(SDMDevice& port);  // 0 when the settings are sound
int DisplayAllAdapterEDCSettings();
