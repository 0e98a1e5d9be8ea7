// The pages behind the rows of the main menu. Each runs until it is left, and answers how (frame/menu.h).
#pragma once

namespace menus {

int SYS_GEN_INFO_MENU_Display();
int HBA_GEN_INFO_MENU_Display();
int HBA_PARAMS_MENU_Display();
int HBA_LUN_LIST_MENU_Display();
int HBA_UTILITY_MENU_Display();
int FlashBeacon_Menu_Display();
int DIAG_MENU_Display();
int STATISTICS_MENU_Display();
int FCoE_UtilityMenu_Display();

int SET_HBA_TARGET_PERSIST_MENU_Display();
int SELECTIVE_LUNS_MENU_Display();
int HBA_BOOT_DEVICE_MENU_Display();
int FEATURE_MENU_Display();

int targets_without_luns_menu();  // an older page, for host programs

}  // namespace menus
