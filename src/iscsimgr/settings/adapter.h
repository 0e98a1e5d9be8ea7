// Parameters of the whole adapter, and a port's link settings. They count from the next reset.
#pragma once
#include "iscsimgr/ground/slots.h"
#include "iscsimgr/ground/status.h"
#include "iscsimgr/settings.h"

namespace iscsi {

Status get_adapter_parameters(Slot& port, HbaLevelParams& params);
Status set_alias(Slot& port, std::string_view alias);

// First generation.
Status set_adapter_parameters(Slot& port, const HbaLevelParams& params);
Status set_window_size(Slot& port, u16 size);
Status get_link_settings(const Slot& port, u16& settings);
Status set_link_settings(Slot& port, u16 settings);

}  // namespace iscsi
