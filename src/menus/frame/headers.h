// Menus that say above their rows what they work on. Each shows its menu once, as MENU_Display() does;
// without a port, target or LUN the header says "All ...".
#pragma once
#include <optional>

#include "core/model/ports.h"
#include "menus/frame/menu.h"

namespace menus {

int MENU_DisplayMenuWithHBA(SDMDevice* port, const Menu& menu);
int MENU_DisplayMenuWithFCoE(SDMDevice* port, const Menu& menu, int engine_port);
int MENU_DisplayMenuWithAdapterEntry(const SDMDevice& virtual_port, const Menu& menu);
int MENU_DisplayMenuWithTarget(SDMDevice* port, const SDMTarget* target, const Menu& menu);
int MENU_DisplayMenuWithLUN(SDMDevice* port, const SDMTarget* target, std::optional<u16> lun,
                            const Menu& menu);

// The same as headers, for prompts.h.
std::function<std::string()> port_header(SDMDevice* port);
std::function<std::string()> fcoe_header(SDMDevice* port, int engine_port);
std::function<std::string()> target_header(SDMDevice* port, const SDMTarget* target);
std::function<std::string()> lun_header(SDMDevice* port, const SDMTarget* target, std::optional<u16> lun);

}  // namespace menus
