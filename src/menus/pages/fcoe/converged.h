// The pages of a converged adapter's FCoE function.
#pragma once
#include "core/board/device.h"

namespace menus {

int BuildFCoEUtilityMenu(SDMDevice& port);  // kToMainMenu or kToPreviousMenu

}  // namespace menus
