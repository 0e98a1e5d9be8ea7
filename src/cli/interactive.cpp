// The host program's ways into the menus.
#include "cli/pages.h"
#include "core/runtime/text.h"
#include "hbacli/menus.h"
#include "menus/engine/menu.h"
#include "menus/main_menu.h"

int DKMO_Interactive() {
    follow_users_language();
    const int failed = menus::exported_page([] {
        menus::run_menus(DisplayUsage);
        return 0;
    });
    return failed ? -1 : 0;
}

int DKMO_DisplayMainMenu(int) {
    return menus::exported_page([] { return menus::MAIN_MENU_Display(DisplayUsage); });
}

int DKMO_SetHBAsParameters(int) { return 0; }
int DKMO_UpdateHBABios_Fcode(int) { return 0; }
int DKMO_SetHBAsPersistentBinding(int) { return 0; }
int DKMO_UpdateHBAsNVRAM(int) { return 0; }
int DKMO_UpdateHBAsDriver(int) { return 0; }
