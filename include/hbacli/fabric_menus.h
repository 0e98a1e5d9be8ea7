// Pages about switches and virtual ports that no row of the menus opens. They answer as menus.h tells.
#ifndef HBACLI_FABRIC_MENUS_H
#define HBACLI_FABRIC_MENUS_H
#include "virtual_ports.h"
#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

int MenuDisplaySwitchInformation(void);  // asks for address and login; the status of the display

// `port` is a physical one.
int ConfigureVirtualPortsMenu(SDMDevice* port);
int CreateVirtualPortsMenu(SDMDevice* port);

// Shows the first one's menu once: 1 to view, 2 to bind, 3 to unbind; -8 for its last row.
int BuildVPortConfigMenu(SDMDevice* virtual_port);

// Pickers: a number above 0 with what was chosen; the first answers -25 for a port without virtual ports.
int MENU_Display_VPorts_Selection_Old(SDMDevice* port, AdapterEntry** entry, const char* title);
int MENU_Display_Select_Phys_Virtual_HBA(SDMDevice* port, SDMDevice** virtual_port, const char* title);

// They do nothing, and return 0.
int MenuSetSwitchSettings(void);
int HBA_NPIV_MENU_Init(void);
int HBA_QOS_MENU_Init(void);

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
