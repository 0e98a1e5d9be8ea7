// Utilities for the HBA parameters as a whole: from a file, to a file, from another maker's template.
#include "core/board/board.h"
#include "core/model/ports.h"
#include "core/runtime/prefs.h"
#include "core/runtime/text.h"
#include "fc/nvram/images/load.h"
#include "fc/nvram/images/oem.h"
#include "fc/nvram/images/save.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pages/parameters/warnings.h"
#include "menus/pages/utilities/utilities.h"
#include "menus/pickers/ports.h"

namespace menus {
namespace {

constexpr char kTemplatesTitle[] = "HBA Parameters Templates Menu";

// The picker, and for a managed port or for all (null) the rest of the page, until either leads back.
int utility_page(const char* title, PortMode mode, bool with_all, int (*serve)(SDMDevice* port)) {
    return as_subpage([&]() -> int {
        const PickedPort picked = MENU_Display_HBA_Optional(title, mode, with_all, true);
        if (is_way_back(picked.code)) return picked.code;
        if (!picked.item || isAdapterSupported(picked.item)) return serve(picked.item);
        say_not_supported(*picked.item);
        return kStay;
    });
}

int HBA_UPDATE_NVRAM_SelectAllHbas() {
    if (!confirmed(kAllAdaptersWarning)) return kStay;
    const auto file = ask_file_name(kLongestFileName);
    return file ? shows([&] { DoRawNVRAMUpdateAll(*file); })() : kStay;
}

int HBA_UPDATE_NVRAM_SelectHBAs(SDMDevice* port) {
    if (!port) return HBA_UPDATE_NVRAM_SelectAllHbas();
    if (!confirmed(kOneAdapterWarning)) return kStay;
    const auto file = ask_file_name(kLongestFileName);
    if (!file) {
        say(kAbortedByUser);
        return kToPreviousMenu;
    }
    return readable_file(*file) ? shows([&] { UpdateAdapterNVRAMFromFile(*port, *file); })() : kStay;
}

int HBA_SAVE_NVRAM_SelectHBAs(SDMDevice* port) {
    const auto file = ask_file_name(kLongestFileName);
    if (!file) return kToPreviousMenu;
    return shows([&] { SaveSingleAdapterNVRAMToFile(*port, with_extension(*file, "dat")); })();
}

// The rows answer their OEM type. For all ports every maker is offered.
Menu template_menu(const SDMDevice* port) {
    static constexpr struct {
        const char *label, *takes_template_of;
    } kMakers[] = {{"ESMO", "ESMO"}, {"KESH", "KESH"}, {"KSQ", "KESH"},
                   {"OXA", "OXA"},   {"CRVN", "CRVN"}, {"RAVON", "RAVON"}};
    Menu menu = {kTemplatesTitle, {}, Complaint::kWithLineEnd};
    for (const auto& maker : kMakers) {
        const int type = FindOEMType(maker.label);
        if (port && !chip_of(*port).nvram.oem_types.has(type)) continue;
        if (type == 0 && !VTCXPreferenceGetKeyValue("node.config.oem47.template.enable")) continue;
        menu.items.push_back({maker.label, gives(FindOEMType(maker.takes_template_of))});
    }
    menu.items.push_back(return_row());
    return menu;
}

int HBA_UPDATE_PARAMETERS_TEMPLATES_SelectHBAs(SDMDevice* port) {
    if (port && (chip_of(*port).nvram.oem_types.empty() || isFCoECNA(*port))) {
        say_not_supported(*port);
        return kStay;
    }
    const Menu menu = template_menu(port);
    const int type = port ? MENU_DisplayMenuWithHBA(port, menu) : MENU_Display(menu);
    if (type < 0) return main_menu_or_stay(type);
    return shows([&] {
        port ? LoadHBAParametersFromTemplateFile(*port, type)
             : LoadHBAParametersFromTemplateFileAllHBAs(type);
    })();
}

}  // namespace

int HBA_UPDATE_NVRAM_MENU_Display() {
    return utility_page("HBA Parameters Update Menu", kNoEngines, true, HBA_UPDATE_NVRAM_SelectHBAs);
}

int HBA_SAVE_NVRAM_MENU_Display() {
    return utility_page("HBA Parameters Save Menu", kNoEngines, false, HBA_SAVE_NVRAM_SelectHBAs);
}

int HBA_UPDATE_PARAMETERS_TEMPLATES_MENU_Display() {
    return utility_page(kTemplatesTitle, kWithTemplates, true, HBA_UPDATE_PARAMETERS_TEMPLATES_SelectHBAs);
}

}  // namespace menus
