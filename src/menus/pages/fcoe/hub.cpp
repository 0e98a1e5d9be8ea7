// FCoE: which port, and then the utilities of a converged adapter or of a bridge engine.
#include "core/board/board.h"
#include "core/model/adapters.h"
#include "menus/engine/notices.h"
#include "menus/pages/fcoe/converged.h"
#include "menus/pages/fcoe/engine.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"
#include "port/walk/told.h"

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

int converged_utilities(SDMDevice& port) {
    if (isAdapterSupported(&port)) return stay_with([&] { return BuildFCoEUtilityMenu(port); });
    say_and_wait(about(port, "Unsupported HBA (Instance %d - %s)!\n"));
    return kStay;
}

}  // namespace

int engine_utilities(SDMDevice& port) {
    return isFCOeHBA(port) ? stay_with([&] { return BuildVestraUtilityMenu(port); }) : refuse_other_port();
}

int FCoE_UtilityMenu_Display() {
    return as_subpage([] {
        const PickedPort picked = MENU_Display_HBA_Optional(kFcoeUtilitiesTitle, kConverged, false, false);
        if (!picked.item) return picked.code;
        return isFCoECNA(*picked.item) ? converged_utilities(*picked.item) : engine_utilities(*picked.item);
    });
}

}  // namespace menus
