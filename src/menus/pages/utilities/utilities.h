// The pages behind the rows of the utilities. Each answers kToSecondLevel for that menu, or kToMainMenu.
#pragma once
#include <functional>
#include <string>

#include "menus/pickers/ports.h"

namespace menus {

constexpr std::size_t kLongestFileName = 512;

int HBA_UPDATE_BIOS_FCODE_MENU_Display();
int HBA_SAVE_BIOS_FCODE_MENU_Display();
int HBA_UPDATE_NVRAM_MENU_Display();
int HBA_SAVE_NVRAM_MENU_Display();
int HBA_UPDATE_PARAMETERS_TEMPLATES_MENU_Display();

// A page that asks for an adapter among those offered, null for all, until the way back is chosen.
int for_each_adapter(const char* title, const PortTest& offered, bool with_all,
                     const std::function<int(SDMDevice* port)>& serve);

// The question before a new version replaces the present one.
std::string versions_question(const std::string& updating, const std::string& present,
                              const std::string& coming, bool same);

}  // namespace menus
