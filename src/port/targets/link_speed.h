// The speed that a port uses towards one target ("adDMA"). The hexadecimal digits of a code spell Gb/s: 0x16.
#pragma once
#include "core/board/device.h"

u32 GetFCTargetADDMA(const SDMDevice& port, const SDMTarget& target, u32& code);  // the library's status

// 0; else kLinkSpeedNotAvailable for an early chip or kLinkSpeedReadFailed, and the code is 0.
int GetFCTargetLinkSpeed(const SDMDevice& port, const SDMTarget& target, u32& code);
