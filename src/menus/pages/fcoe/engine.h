// The pages of an FCoE bridge engine.
#pragma once
#include "core/board/device.h"
#include "menus/engine/menu.h"

namespace menus {

constexpr char kFcoeUtilitiesTitle[] = "FCoE Utilities Menu", kEnginePortTitle[] = "FCoE Port Selection Menu";

int MENU_Vestra_Parameters(SDMDevice& port);                   // kToMainMenu or kToSecondLevel
int VestraParamsActionMenu(SDMDevice& port, int engine_port);  // a part of it, for host programs

// Shows the engine's utilities once and runs the page that is chosen. kStay: the user wants another port.
int BuildVestraUtilityMenu(SDMDevice& port);
int engine_utilities(SDMDevice& port);       // the same, again and again
int VestraDiagnosticsMenu(SDMDevice& port);  // its memory; kToMainMenu or kStay

}  // namespace menus
