// The questions for one virtual port's quality of service.
#pragma once
#include "core/model/adapters.h"

namespace menus {

// Both answer the status of the change; the first also the way back.
int SetvPortPriorityQoSMenu(AdapterEntry& entry);
int SetvPortBandwidthTypeQoSMenu(AdapterEntry& entry, i16 bandwidth_type);

}  // namespace menus
