// Which of a port's virtual ports? A port without any is told so, and the answer is kNoVirtualPorts.
#pragma once
#include "core/board/device.h"
#include "core/model/ports.h"
#include "menus/pickers/picker.h"

namespace menus {

constexpr int kNoVirtualPorts = -25, kApplyQos = -27, kNothingMarked = -30, kProceed = -31;

using PickedVport = Picked<SDMDevice*>;
PickedVport MENU_Display_VPorts_Selection(SDMDevice& port, const std::string& title);
PickedVport MENU_Display_VPorts_Selection_Old(SDMDevice& port, const std::string& title);  // shows no marks
PickedVport MENU_Display_VPorts_QoS_Selection(SDMDevice& port, const std::string& title);  // or kApplyQos

// One turn of marking: kStay while that goes on, kProceed or kNothingMarked. The way back clears the marks.
int MENU_Display_MultiVPorts_Selection(SDMDevice& port, const std::string& title);

// As the library lists them; with none it shows the way back alone.
Picked<SDMDevice*> MENU_Display_Select_Virtual_HBA(SDMDevice& port, const std::string& title);

// One turn at the names that new virtual ports will get: kStay after an edit, kProceed for "Commit".
int MENU_VPortsDisplayMenu(SDMDevice& port, const std::string& title);

// The second byte of a new name, asked for until `take` agrees. False for Enter alone.
bool ask_name_byte(const SDMDevice& port, const std::string& behind_question,
                   const std::function<bool(const std::string&)>& take);
constexpr char kInvalidName[] = "Invalid WWN detected. Please check your inputs and try again\n";
std::string port_is_full(const SDMDevice& port);  // the message

}  // namespace menus
