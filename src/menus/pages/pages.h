// The pages behind the rows of the main menu. Each runs until it is left, and answers how (engine/menu.h).
#pragma once

namespace menus {

int SYS_GEN_INFO_MENU_Display();
int HBA_GEN_INFO_MENU_Display();
int HBA_PARAMS_MENU_Display();
int FCoE_UtilityMenu_Display();

// Rows of the utilities.
int HBA_UPDATE_NVRAM_MENU_Display();
int HBA_SAVE_NVRAM_MENU_Display();
int HBA_UPDATE_PARAMETERS_TEMPLATES_MENU_Display();

}  // namespace menus
