// Which adapter, for pages that work on its flash; and which of its ports.
#pragma once
#include "menus/pickers/ports.h"

namespace menus {

// `rows` are the ports that stand under one model line. One of them that answers and is offered is chosen.
PickedPort pick_adapter(const std::string& title, const std::vector<std::vector<SDMDevice*>>& rows,
                        const PortTest& offered, bool with_all);

// An adapter is one of its ports. With `with_all` a row "All HBAs" follows, when at least two can be chosen.
PickedPort MENU_Display_Select_HBA_Level(const std::string& title, const PortTest& offered, bool with_all);
PickedPort MENU_Display_Select_HBA(const std::string& title);

// The ports of one adapter, "All Ports" (kAllChosen, with the given port) and the way to the second level. An
// adapter with a single port is not asked about.
constexpr int kSinglePort = -30;
PickedPort MENU_DisplayAdapterPortSelection(SDMDevice& port, const std::string& title,
                                            const PortTest& offered);

}  // namespace menus
