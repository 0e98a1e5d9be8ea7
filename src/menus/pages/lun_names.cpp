#include "menus/pages/lun_names.h"

#include "fc/info/lun_names.h"
#include "fc/info/lun_section.h"
#include "menus/frame/headers.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pickers/targets.h"
#include "port/targets/lookup.h"
#include "port/targets/target_section.h"

namespace menus {
namespace {

constexpr char kTitle[] = "Persistent Names Menu";

struct NamedLun {
    SDMDevice& port;
    u16 target;
    const SDMLun& lun;
    UdevNameList names = {};
};

void show_between_rules(const SDMLun& lun) {
    say(std::string(kTargetRule) + "\n");
    DisplayLunInfo(lun, LunForm::Brief);
    say(std::string(kTargetRule) + "\n");
}

std::optional<std::string> PromptForPersistentNames(const UdevNameList& taken) {
    for (;;) {
        const auto name = ask_text_once("Enter new persistent LUN name: ", kLongestLunName, "");
        if (!name) {
            say(base::format("Udev persistent device name can not exceed %zu characters!\n",
                             kLongestLunName));
        } else if (name->empty()) {
            say(kNoChanges);
            return std::nullopt;
        } else if (const UdevNameFault fault = ValidateUdevLUNNames(*name)) {
            say(lun_name_fault(fault) + "\n");
        } else if (CheckDuplicateExistingUdevNames(taken, *name)) {
            say("The LUN name " + *name + " already exist\n");
        } else {
            return name;
        }
    }
}

int add_name(const NamedLun& named) {
    show_between_rules(named.lun);
    const auto name = PromptForPersistentNames(named.names);
    return name ? shows([&] {
        SetUDevPersistentLunName(named.port, {{named.target, named.lun.LunID, *name}});
    })()
                : kStay;
}

int delete_name(const NamedLun& named) {
    const auto [code, name] =
        MENU_Display_Select_Persistent_LUN_Name_For_HBA(named.port, named.names, kTitle);
    if (code == kNoNames) say("No persistent name detected!\n");
    if (code != 0) return main_menu_or_stay(code);
    show_between_rules(named.lun);
    say("Persistent LUN Name               : " + name + "\n");
    DeleteUDevPersistentLunName(named.port, {{named.target, named.lun.LunID, name}});
    wait_for_enter();
    return kStay;
}

// The names are read anew for each showing.
int show_once(NamedLun named) {
    std::string text;
    const bool read = GetUdevLunName(named.port, named.target, named.lun.LunID, text) == 0;
    read ? void(named.names = BuildUDevNameList(text)) : say_and_wait("Unable to query persistent name!\n");

    Menu menu = {kTitle, {{"Add", [&] { return add_name(named); }}}, Complaint::kWithLineEnd};
    if (!read || !named.names.empty()) {
        auto info = [&] {
            DisplayLunInfo(named.lun, LunForm::Brief);
            PrintUdevNameList(named.names);
        };
        menu.items.insert(menu.items.begin(), {"Info", shows(info)});
        menu.items.push_back({"Delete", [&] { return delete_name(named); }});
    }
    menu.items.push_back(return_row());
    return MENU_DisplayMenuWithHBA(&named.port, menu);
}

}  // namespace

int lun_names_page(SDMDevice& port, const SDMTarget& target, const SDMLun& lun) {
    const u16 id = target.DiscTargetProperty.TargetID;
    if (!IsSupportedUDevLunType(lun)) {
        say_and_wait(base::format(
            "Unable to set udev device name for LUN ID %d (TID=%d). Unsupported LUN type!", lun.LunID, id));
        return kToSecondLevel;
    }
    return main_menu_or_stay(until_way_back([&] { return show_once({port, id, lun}); }));
}

}  // namespace menus
