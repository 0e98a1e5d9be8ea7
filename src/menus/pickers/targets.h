// Which target, which LUN, which of its names? "Return to Previous Menu" answers kToSecondLevel unless it
// says otherwise; a picker with nothing to offer shows nothing and answers kNoTargets or kNoLuns.
#pragma once
#include "fc/fabric/link_speed/set.h"
#include "menus/pickers/target_rows.h"

namespace menus {

constexpr int kApplyChanges = -20, kAllLuns = -23, kNoPorts = -24, kNoNames = -29;

struct TargetPlace {
    SDMDevice* port = nullptr;
    SDMTarget* target = nullptr;
    SDMLun* lun = nullptr;
};

// With "All Target(s)": kAllChosen.
Picked<SDMTarget*> MENU_Display_Select_Targets_For_HBA(SDMDevice& port, const std::string& title);

// For the buffer test each row tells whether the target takes part. The way back is kToPreviousMenu.
Picked<SDMTarget*> MENU_Display_Select_Targets_to_Diagnostics_For_HBA(SDMDevice& port, bool buffer_test);

// The speed that is pending for the target, else its own.
std::string speed_line(const SDMDevice& port, const SDMTarget& target, const LinkSpeeds& pending);

// With `pending`, which may be empty, the targets' speeds are shown, a row answers kApplyChanges, and the way
// back is kToPreviousMenu.
Picked<TargetPlace> MENU_Display_Select_Targets_From_ALL_HBAS(const std::string& title,
                                                              const LinkSpeeds* pending = nullptr);

// The LUNs of `target`, which is asked for when it is null; leaving that question answers kToPreviousMenu.
// The place has the target with a LUN, and with kAllLuns.
Picked<TargetPlace> MENU_Display_Luns_Via_Targets_in_HBA(SDMDevice& port, SDMTarget* target);

Picked<TargetPlace> MENU_Display_Select_Luns_From_ALL_HBAS();
Picked<TargetPlace> MENU_Display_Select_Luns_For_HBA(SDMDevice& port);  // says so when there are none

Picked<std::string> MENU_Display_Select_Persistent_LUN_Name_For_HBA(SDMDevice& port,
                                                                    const std::vector<std::string>& names,
                                                                    const std::string& title);

}  // namespace menus
