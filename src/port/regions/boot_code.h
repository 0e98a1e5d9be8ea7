// What a port's new boot code takes over from its current one.
#pragma once
#include "base/bytes.h"
#include "core/board/device.h"

// 0, or -1 when nothing may be written: an early chip, or an image that is none.
int CorePreserveKXPDefaults(const SDMDevice* port, base::Bytes current, base::MutableBytes fresh);
