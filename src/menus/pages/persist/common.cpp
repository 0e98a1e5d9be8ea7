#include "menus/pages/persist/common.h"

#include "core/runtime/prompt.h"
#include "core/runtime/terminal.h"

namespace menus {
namespace {

std::string binding_lines(const SDMTarget& target, const TargetItem* binding) {
    std::string id;
    if (binding && binding->id <= kLastTargetId)
        id = std::to_string(binding->id);
    else if (binding && base::field_text(target.TargetVendorID).find("N/A") == std::string::npos)
        id = "0";
    return detail_line("Bind", binding ? "Yes" : "No") + detail_line("Target ID", id);
}

}  // namespace

int say_and_wait(const std::string& text, int code) {
    say_and_wait(text);
    return code;
}

bool driver_refuses_changes() {
    const int found = DetectFailOverConfigBySBMAllHBAs();
    if (found == 0) return false;
    say(found == 1
            ? "Feature is not support with failover driver!  \n\t\tHit <Enter> to continue: "
            : "Unable to read persistent data from persistent storage.  \n\t\tHit <Enter> to continue: ");
    DKMO_GetEnterKeystroke();
    if (input_ended()) throw EndOfInput{};
    return true;
}

Picked<SDMTarget*> pick_with_bindings(SDMDevice& port, const BindingList& list, const std::string& title,
                                      const std::vector<MenuItem>& last_rows) {
    if (port.Targets->empty()) return {kNoTargets};
    auto label = [&](const SDMTarget& target) {
        return type_word(target) + " " + identity_lines(target) +
               binding_lines(target, SearchTargetInTargetItemList(list, item_of(target)));
    };
    return pick_target(port, title, label, last_rows);
}

std::string lun_label(const SDMTarget& target, const SDMLun& lun) {
    return base::format("LUN %3d", lun.LunID) + identity_lines(target);
}

}  // namespace menus
