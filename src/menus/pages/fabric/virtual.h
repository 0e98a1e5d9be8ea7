// What the pages below the row "Virtual" share.
#pragma once
#include <optional>

#include "core/board/device.h"
#include "fc/fabric/virtual/fabrics.h"

namespace menus {

// Since the last refresh.
extern bool g_bVirtualPortConfigChanged;

// After a change: kToMainMenu when the host was read anew, so that no page keeps an old port; kToSecondLevel
// when the user declined. Nothing without a change, or without a clear answer.
std::optional<int> offer_refresh_after_change();

bool has_virtual_fabrics();  // the installation offers them

constexpr char kBindRow[] = "Bind vPorts to VF", kUnbindRow[] = "Unbind vPorts from VF";

int CreateVirtualPortsSelectionMenu(SDMDevice& port);
int CreateVirtualPortsMenu(SDMDevice& port);  // the same for host programs, with other ways to the names
int vSANsConfigMenu(SDMDevice& port, FabricCommand request);  // bind or unbind
int VSAN_MENU_Display(SDMDevice& port);

}  // namespace menus
