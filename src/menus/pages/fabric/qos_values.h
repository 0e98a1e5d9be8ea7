// The questions for one virtual port's quality of service.
#pragma once
#include "core/board/device.h"

namespace menus {

// Both answer the status of the change; the first also the way back.
int SetvPortPriorityQoSMenu(SDMDevice& port);
int SetvPortBandwidthTypeQoSMenu(SDMDevice& port, i16 bandwidth_type);

}  // namespace menus
