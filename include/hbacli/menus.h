// The interactive mode, between initialize() and cleanup(); and single pages of it for host programs that
// have menus of their own.
//
// A page answers how it was left: -3 for the main menu, -5 or -10 for the menu before, -4 at the end of the
// input.
//
// Pages offer the user to refresh the configuration after a change. That frees all ports, the one that the
// page was given as well: look it up again by its name or instance before the next call.
#ifndef HBACLI_MENUS_H
#define HBACLI_MENUS_H
#include "hbacli/ports.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// The main menu, until its row "Exit" or the end of the input. Returns 0.
int DKMO_Interactive(void);
int DKMO_DisplayMainMenu(int ignored);  // once

// Rows of earlier main menus. They do nothing, and return 0.
int DKMO_SetHBAsParameters(int ignored);
int DKMO_UpdateHBABios_Fcode(int ignored);
int DKMO_SetHBAsPersistentBinding(int ignored);
int DKMO_UpdateHBAsNVRAM(int ignored);
int DKMO_UpdateHBAsDriver(int ignored);

// Pickers. 0 and the port; -13 and null for "All HBAs". The mode tells which chips are offered (0 all, 11 all
// but bridge engines, 13 only these ...).
int MENU_Display_HBA_Optional(SDMDevice** port, const char* title, int mode, int with_all, int skip_virtual);
int MENU_Display_Select_HBA_By_NUM_WWPN(SDMDevice** port, const char* title);  // the number of ports for 0
int MENU_Display_EnableSelect_HBAs(SDMDevice** port, const int* with_all, const char* title);  // managed ones
int MENU_Display_Select_HBA(SDMDevice** port, const char* title);       // an adapter, as one of its ports
int MENU_Display_Select_HBA_Port(SDMDevice** port, const char* title);  // one whose flash can be written
// The same, for the modes 1 and 2 (preload table), 3 and 4 (serdes table), 5 and 6 (EDC firmware), 7 and 8
// (MPI table) and 9 (boot code). "All HBAs" is offered when `size` is more than the number of ports.
int MENU_Display_Select_MULTIPLE_HBAs_For_OptionROMCmd(SDMDevice** port, const int* size, const char* title,
                                                       int mode);

// Pages that no row of the menus opens.
int HBA_VPD_MENU_Display(void);
int SET_HBA_PARAMS_MENU_Display(void);            // from the picker straight to changing a port's parameters
int HBA_SETTINGS_MENU_Display(void);              // does nothing
int DescendingLoopIDSearchMenu(SDMDevice* port);  // the choice waits for the next
int CommitChangesMenu(SDMDevice* port);
int DKMO_DisplayHBATargetInfo(int ignored);
int HBA_RESET_STATISTICS_MENU_Display(void);
int Reset_Link_Status_Menu_Display(void);
int HBA_UPDATE_EDC_FW_MENU_Display(void);
int HBA_BIOS_FCODE_UTILITY_MENU_Display(void);          // does nothing
int HBA_UTILITY_UpdateDriver(void);                     // likewise
int MenuSetSolarisExtendedLogging(void);                // only asks
int FCoEDataCenterBridgingConfigMenu(SDMDevice* port);  // only shows
int FCoEMpiConfigUpdateMenu(SDMDevice* port);           // null: all adapters
int FCoEMpiConfigTableSaveMenu(SDMDevice* port);
int BuildFCoEMainMenu(
    void);  // 1 converged adapters, 2 bridge engines; each is offered once after a search of the host
int Vestra_Utility_Menu_Display(void);
int VestraParamsActionMenu(SDMDevice* port, int engine_port);
int VestraPortSelectionMenu(int* engine_port);  // the one in force, then the one chosen

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
