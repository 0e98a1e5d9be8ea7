// The pages of a converged adapter's FCoE function.
#pragma once
#include "core/board/device.h"

namespace menus {

// Shows its menu once and runs the page that is chosen. kStay: the user wants another port.
int BuildFCoEUtilityMenu(SDMDevice& port);

}  // namespace menus
