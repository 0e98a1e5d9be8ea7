// The pages behind the rows of the main menu. Each runs until it is left, and answers how (engine/menu.h).
#pragma once

namespace menus {

int HBA_GEN_INFO_MENU_Display();

}  // namespace menus
