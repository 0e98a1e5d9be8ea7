// Target Persistent Bindings: ids for single targets, collected and then saved; or all targets at once.
#pragma once
#include "menus/pages/persist/common.h"

namespace menus {

constexpr char kBindingTitle[] = "Target Persistent Binding Menu";

// Null stands for all ports.
int SetTargetPersistentBinding(SDMDevice& port, bool binds_all = true);
int bind_everything(SDMDevice* port);
int UnbindSingleTargetMenu(SDMDevice& port);
int UnbindAllTargets(SDMDevice* port);

}  // namespace menus
