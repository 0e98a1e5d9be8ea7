// The persistent names of one LUN: shown, added, deleted.
#pragma once
#include "core/board/device.h"

namespace menus {

// kStay or kToMainMenu; kToSecondLevel for a LUN that can have none.
int lun_names_page(SDMDevice& port, const SDMTarget& target, const SDMLun& lun);

}  // namespace menus
