// FCoE: which port, and then the utilities of a converged adapter or of a bridge engine.
#include "core/board/board.h"
#include "hbacli/menus.h"
#include "menus/engine/notices.h"
#include "menus/pages/fcoe/engine.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

// A port's menu again and again. kStay: the user wants another port.
int stay_with(const std::function<int()>& menu) {
    for (;;)
        if (const int code = menu(); code == kToMainMenu || code == kStay) return code;
}

int refuse_other_port() {
    say_and_wait("Selected port is not a FCoE Engine port!\n");
    return kToPreviousMenu;
}

int engine_utilities(SDMDevice& port) {
    return isFCOeHBA(&port) ? stay_with([&] { return BuildVestraUtilityMenu(port); }) : refuse_other_port();
}

}  // namespace

int FCoE_UtilityMenu_Display() {
    return as_subpage([] {
        const PickedPort picked = MENU_Display_HBA_Optional(kFcoeUtilitiesTitle, kConverged, false, false);
        return picked.item ? engine_utilities(*picked.item) : picked.code;
    });
}

}  // namespace menus

int Vestra_Utility_Menu_Display() {
    using namespace menus;
    return exported_page([]() -> int {
        const PickedPort picked = MENU_Display_HBA_Optional(kFcoeUtilitiesTitle, kEnginesOnly, false, true);
        return (picked.item ? engine_utilities(*picked.item) : picked.code) == kToMainMenu ? kToMainMenu
                                                                                           : kToSecondLevel;
    });
}
