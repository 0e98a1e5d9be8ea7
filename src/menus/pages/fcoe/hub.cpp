// FCoE: which port, and then the utilities of a converged adapter or of a bridge engine.
#include "core/board/board.h"
#include "core/model/ports.h"
#include "menus/frame/notices.h"
#include "menus/pages/fcoe/converged.h"
#include "menus/pages/fcoe/engine.h"
#include "menus/pages/pages.h"
#include "menus/pickers/ports.h"
#include "port/walk/told.h"

namespace menus {
namespace {

int refuse_other_port() {
    say_and_wait("Selected port is not a FCoE Engine port!\n");
    return kToPreviousMenu;
}

int converged_utilities(SDMDevice& port) {
    if (isAdapterSupported(&port)) return main_menu_or_stay(BuildFCoEUtilityMenu(port));
    say_and_wait(about(port, "Unsupported HBA (Instance %d - %s)!\n"));
    return kStay;
}

}  // namespace

int engine_utilities(SDMDevice& port) {
    return isFCOeHBA(port) ? main_menu_or_stay(BuildVestraUtilityMenu(port)) : refuse_other_port();
}

int FCoE_UtilityMenu_Display() {
    return as_subpage([] {
        const PickedPort picked = MENU_Display_HBA_Optional(kFcoeUtilitiesTitle, kConverged, false, false);
        if (!picked.item) return picked.code;
        return isFCoECNA(*picked.item) ? converged_utilities(*picked.item) : engine_utilities(*picked.item);
    });
}

}  // namespace menus
