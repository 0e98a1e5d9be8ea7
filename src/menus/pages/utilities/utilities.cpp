// Utilities: the rows that at least one adapter of the host can use.
#include "menus/pages/utilities/utilities.h"

#include "core/board/board.h"
#include "core/model/ports.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/pages.h"
#include "menus/pages/utilities/tables.h"
#include "menus/pickers/adapters.h"

namespace menus {

int for_each_adapter(const char* title, const PortTest& offered, bool with_all,
                     const std::function<int(SDMDevice* port)>& serve) {
    return as_subpage([&] {
        const PickedPort picked = MENU_Display_Select_HBA_Level(title, offered, with_all);
        return is_way_back(picked.code) ? picked.code : serve(picked.item);
    });
}

std::string versions_question(const std::string& updating, const std::string& present,
                              const std::string& coming, bool same) {
    return "\n\tUpdating " + updating + " from the current version v" + present + "\n\tto the new version v" +
           coming + (same ? "\n\n\tWarning: The versions are the same" : "") +
           "\n\n\tDo you want to proceed with the operation?";
}

int HBA_UTILITY_MENU_Display() {
    const struct {
        MenuItem item;
        bool ChipMenus::*needs = nullptr;
    } rows[] = {
        {{"Update Flash", HBA_UPDATE_BIOS_FCODE_MENU_Display}},
        {{"Save Flash", HBA_SAVE_BIOS_FCODE_MENU_Display}, &ChipMenus::save_rows},
        {{"Update HBA Parameters", HBA_UPDATE_NVRAM_MENU_Display}},
        {{"Save HBA Parameters", HBA_SAVE_NVRAM_MENU_Display}},
        {{"HBA Parameters Templates", HBA_UPDATE_PARAMETERS_TEMPLATES_MENU_Display}, &ChipMenus::save_rows},
        {{"Update Firmware Preload Table", [] { return update_page(kPreloadTable); }}, kPreloadTable.offered},
        {{"Save Firmware Preload Table", [] { return save_page(kPreloadTable); }}, kPreloadTable.offered},
        {{"Update Firmware Serdes Table", [] { return update_page(kSerdesTable); }}, kSerdesTable.offered},
        {{"Save Firmware Serdes Table", [] { return save_page(kSerdesTable); }}, kSerdesTable.offered},
        {{"Update MPI Config Table", [] { return update_page(kMpiTable); }}, kMpiTable.offered},
        {{"Save MPI Config Table", [] { return save_page(kMpiTable); }}, kMpiTable.offered},
    };
    Menu menu = {"Utilities Menu", {}};
    for (const auto& row : rows)
        if (!row.needs || std::ranges::any_of(GetMyDeviceList(), [&](const auto& port) {
                return chip_of(*port).menus.*row.needs;
            }))
            menu.items.push_back(row.item);
    menu.items.push_back(return_row());
    return until_way_back([&] { return MENU_Display(menu); });
}

}  // namespace menus
