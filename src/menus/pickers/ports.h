// The first question of most pages: which port, or all of them?
#pragma once
#include <functional>
#include <vector>

#include "core/board/device.h"
#include "menus/pickers/picker.h"

namespace menus {

using PickedPort = Picked<SDMDevice*>;  // no port with kAllChosen
using PortTest = std::function<bool(const SDMDevice& port)>;

// Which ports get a number; one that told nothing about itself never does. Host programs know the modes
// between these by their numbers.
enum PortMode : int {
    kEveryPort = 0,
    kNoEngines = 11,
    kWithTemplates = 12,
    kEnginesOnly = 13,
    kWithVirtualPorts = 15,
    kWithTemperature = 21,
    kConverged = 22,
    kWithQos = 25,
    kWithLinkSpeeds = 26,
};
PortTest ports_of_mode(int mode);

struct PortList {
    PortTest offered = ports_of_mode(kEveryPort);  // the others are listed without a number
    bool with_all = false;                         // a row "All HBAs"
    bool skip_virtual = false;
    bool with_return = true;
    // Layouts that single pickers always had.
    bool engines_as_ports = false;
    const char* behind_model = "";
    const char* before_later_rows = "";
};

// The rows alone, and with the question.
Picker<SDMDevice*> list_ports(const std::string& title, const PortList& list);
PickedPort pick_port(const std::string& title, const PortList& list);

PickedPort MENU_Display_HBA_Optional(const std::string& title, int mode, bool with_all, bool skip_virtual);
PickedPort MENU_Display_Select_PhysicalHBA_Or_ALL(const std::string& title, bool with_all);
PickedPort MENU_Display_Select_HBA_Or_ALL(const std::string& title);
PickedPort MENU_Display_Select_Top_Level_HBA_Or_ALL(const std::string& title);
Picked<std::vector<SDMDevice*>> MENU_Display_Select_MULTIPLE_HBAs_By_NUM_WWPN();

// A page that begins with a picker: `serve` for each port that is picked, null for all, until the way back is
// chosen there, or `serve` answers kToMainMenu.
int for_each_picked(const std::function<PickedPort()>& pick,
                    const std::function<int(SDMDevice* port)>& serve);

// Pieces for pickers of another layout. A row ends without its line end; `number` 0: it cannot be chosen.
std::string model_line(const SDMDevice& port);
std::string port_row(SDMDevice& port, int number, bool first_of_adapter, bool engine_as_port = false);
// The listed ports, those of one adapter together.
std::vector<std::vector<SDMDevice*>> ports_by_adapter(bool skip_virtual);

}  // namespace menus
