// Pages about the driver's configuration that no row of the menus opens. They answer as those of
// hbacli/menus.h.
#ifndef HBACLI_PERSIST_MENUS_H
#define HBACLI_PERSIST_MENUS_H
#include "hbacli/bindings.h"

#ifdef __cplusplus
extern "C" {
#endif
#pragma GCC visibility push(default)

// Driver features, one page for each. What is chosen waits, up to the next command, for a commit.
int SetHBAFeatureListFromMenu(SDMDevice* port);  // the next, and a pause
int SelectAndSetFeatures(SDMDevice* port);       // a menu of the next four
int DisplayCurrentConfigVariables(SDMDevice* port);
int RestoreConfigVariablesToDefault(SDMDevice* port);
int ConfigureFeatureOptions(SDMDevice* port);
int StartSetFeaturesFromMenu(SDMDevice* port);     // the commit, after a question
int ApplyChangesToConfiguration(SDMDevice* port);  // the same
int EnableDisablePersistentPlusNew(void);
int EnableDisablePersistentOnly(void);
int EnableDisableNewOnly(void);
int EnableDisableBindByWorldWidePortName(void);
int EnableDisableBindByPortID(void);

// Bindings. All of these ask for the port.
int SetTargetPersistBindMenu(void);
int UnbindTargetPersistBindingMenu(void);
int AutoConfigureTargetPersistBindingPerHBA(SDMDevice* ignored);
int SetTargetPersistentBindingOld(void);

// Pickers. The number of things that were offered, and the chosen one; -11 without targets, -12 without LUNs.
int MENU_Display_Select_HBA_For_SelectiveLUN(SDMDevice** port);  // a single port is not asked about
int MENU_Display_Select_Targets_For_Binding_On_HBA(SDMDevice* port, TargetBinding* target);
int MENU_Display_Select_Luns_For_HBA_Via_Targets(SDMDevice* port, TargetBinding* target, uint16_t* lun);
int MENU_HandleBackToPreviousMenuAndSave(void);  // -14, for a row that saves and returns

#pragma GCC visibility pop
#ifdef __cplusplus
}
#endif
#endif
