// The pages about the fabric.
#pragma once

namespace menus {

int HBA_ADDMA_MENU_Display();
int SWITCH_MENU_Display();
int Virtual_Menu_Display();
int HBA_QOS_MENU_Display();

int switch_information_by_address();  // for host programs; the status of the display

// A row of General Information, where it is offered. kToMainMenu, or 0.
bool offers_topology();
int SYS_GEN_INFO_Display_Topology();

}  // namespace menus
