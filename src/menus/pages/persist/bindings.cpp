#include "menus/pages/persist/bindings.h"

#include "fc/persist/binding/change.h"
#include "fc/persist/binding/display.h"
#include "menus/frame/headers.h"
#include "menus/pages/pages.h"

namespace menus {
namespace {

constexpr char kNothingToBind[] = "No devices found. Skipping target persistent binding configuration!\n";

enum DoneRow { kSelectMore = 1, kCommit, kCancel };
const Menu kDoneSelecting = {"Target Persistent Binding - FC Port Configuration",
                             {{"Select More"}, {"Commit Changes"}, {"Cancel"}}};

// A port's bindings while a step changes them. Only the edits are committed, into the bindings as they are
// then: the page may have been open for long.
struct Pending {
    SDMDevice& port;
    int (*save)(const SDMDevice& port, const TargetItems& edits);
    BindingList list = {};  // as the page shows them
    TargetItems edits = {};

    bool begin() {
        if (driver_refuses_changes()) return false;
        return load_bindings(port, list) || say_and_wait(kStoreUnreadable + std::string("\n"), false);
    }
    void commit() {
        if (save(port, edits) == kSuccess) {
            edits.clear();
            load_bindings(port, list);
        }
        wait_for_enter();
    }
};

Picked<SDMTarget*> MENU_Display_Select_Targets_For_PersitentBinding_On_HBA(Pending& pending) {
    return pick_with_bindings(pending.port, pending.list, kBindingTitle,
                              {{"All Target(s)", gives(kAllChosen)}, return_row()});
}

// 0, kYes or kNo.
int offer_to_save(Pending& pending) {
    if (pending.edits.empty()) return kNo;
    for (;;) {
        const auto answer = ask_once(
            "\n\tDo you want to save the configuration ?\n\t1: Yes\n\t2: No\n\n\t\tEnter Selection:  ");
        if (answer == kYes) pending.commit();
        if (answer && *answer <= kNo) return *answer;
        complain(Complaint::kWithoutLineEnd);
    }
}

void ask_target_id(Pending& pending, const SDMTarget& target) {
    auto refusal = [&](i64 id) -> std::optional<std::string> {
        if (id < 0 || id > kLastTargetId) return "Valid target ID is from 0 - 254!\n";
        const TargetItem wanted = item_of(target, static_cast<u16>(id));
        if (AddNewEntryToTargetItemList(pending.port, pending.list, wanted) != kSuccess)
            return base::format("Duplicate target ID (%d)!%s\n", wanted.id,
                                away_holder(pending.port, pending.list, wanted.id).c_str());
        pending.edits.push_back(wanted);
        return {};
    };
    ask_number({"\nEnter Target ID: ", -1, 4, refusal});
}

int leave_for_main_menu(Pending& pending) {
    int answer = kNotAnswered;
    while (answer == kNotAnswered) answer = offer_to_save(pending);
    return answer == kYes ? kToPreviousMenu : kToMainMenu;
}

}  // namespace

// The older page has no use for its row "All Target(s)".
int SetTargetPersistentBinding(SDMDevice& port, bool binds_all) {
    if (port.Targets->empty()) return say_and_wait(kNothingToBind, kToPreviousMenu);
    Pending pending{port, bind_targets};
    if (!pending.begin()) return kToPreviousMenu;
    for (;;) {
        const auto [code, target] = MENU_Display_Select_Targets_For_PersitentBinding_On_HBA(pending);
        if (is_way_back(code)) {
            offer_to_save(pending);
            return code;
        }
        if (!target) {
            if (binds_all) AutoConfigureTargetPersistentBinding(port);
            binds_all ? wait_for_enter() : say(kNothingToBind);
            return kToPreviousMenu;
        }
        ask_target_id(pending, *target);
        const int row = MENU_Display(kDoneSelecting);
        if (row == kToMainMenu) return leave_for_main_menu(pending);
        if (row == kCommit) pending.commit();
        if (row != kSelectMore) return kToPreviousMenu;
    }
}

int UnbindAllTargets(SDMDevice* port) {
    if (driver_refuses_changes()) return kToPreviousMenu;
    port ? UnbindAllTargetsSpecificHBA(*port) : UnbindAllTargetsAllHBAs();
    wait_for_enter();
    return port ? kToSecondLevel : kToPreviousMenu;
}

int UnbindSingleTargetMenu(SDMDevice& port) {
    Pending pending{port, unbind_targets};
    if (!pending.begin()) return kToPreviousMenu;
    for (;;) {
        const auto [code, target] = MENU_Display_Select_Targets_For_PersitentBinding_On_HBA(pending);
        if (is_way_back(code)) {
            offer_to_save(pending);
            return code;
        }
        if (code == kNoTargets) return say_and_wait(kNothingToBind, kToSecondLevel);
        if (code == kAllChosen) {
            UnbindAllTargets(&port);
            return kStay;
        }
        if (DeleteEntryInTargetItemList(pending.list, item_of(*target)) != kSuccess) {
            say_and_wait("Configuration aborted. Selected target is not persistently bound!\n", kStay);
            continue;
        }
        pending.edits.push_back(item_of(*target));
        const int row = any_number_for(kDoneSelecting);
        if (row == 0) return kToMainMenu;
        if (row == kCancel) return kToPreviousMenu;
        if (row == kCommit) pending.commit();
    }
}

int bind_everything(SDMDevice* port) {
    if (refuse_failover_driver() == kSuccess)
        port ? AutoConfigureTargetPersistentBinding(*port) : AutoConfigureTargetPersistentBindingAllHBAs();
    wait_for_enter();
    return kStay;
}

namespace {

// The 0 of a step leads only to the choice of the port.
std::function<int()> step(std::function<int()> run) {
    return [run = std::move(run)] {
        const int code = run();
        return code == kToMainMenu || code == kToSecondLevel ? kToPreviousMenu : kStay;
    };
}

int page_of(SDMDevice* port) {
    const Menu menu = {
        kBindingTitle,
        {{"Display Configuration",
          shows([=] { port ? DisplayTargetPersistBinding(*port) : DisplayAllTargetPersistBindings(); })},
         {"Bind Target(s)",
          step([=] { return port ? SetTargetPersistentBinding(*port) : bind_everything(port); })},
         {"Unbind Target(s)",
          step([=] { return port ? UnbindSingleTargetMenu(*port) : UnbindAllTargets(port); })},
         return_row()}};
    return until_way_back([&] { return MENU_DisplayMenuWithHBA(port, menu); });
}

}  // namespace

int SET_HBA_TARGET_PERSIST_MENU_Display() {
    return for_each_picked([] { return MENU_Display_HBA_Optional(kBindingTitle, kNoEngines, true, true); },
                           page_of);
}

}  // namespace menus
