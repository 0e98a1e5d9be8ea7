// The pages of an FCoE bridge engine.
#pragma once
#include "core/board/device.h"
#include "menus/frame/menu.h"

namespace menus {

constexpr char kFcoeUtilitiesTitle[] = "FCoE Utilities Menu", kEnginePortTitle[] = "FCoE Port Selection Menu";

int MENU_Vestra_Parameters(SDMDevice& port);                   // kToMainMenu or kToSecondLevel
int VestraParamsActionMenu(SDMDevice& port, int engine_port);  // a part of it, for host programs

// The engine's utilities and its memory; kToMainMenu or kToPreviousMenu.
int BuildVestraUtilityMenu(SDMDevice& port);
int VestraDiagnosticsMenu(SDMDevice& port);
int engine_utilities(SDMDevice& port);  // of a port that may be none; kStay: the user wants another one

}  // namespace menus
