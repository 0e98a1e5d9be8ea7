// The pages on which one HBA parameter is changed. They only note the new value; the commit writes.
#pragma once
#include <span>

#include "core/board/board.h"
#include "fc/nvram/parameters/table.h"

namespace menus {

struct ParameterEdits {
    SDMDevice& port;
    HBAParameters record = {};  // as it was when the visit began
    UserParameters pending = UserParameters(hba_parameters());
};

struct ParameterEditor {
    const char* label;
    bool offered[kParameterMenus];       // in which of the chips' menus
    int (*open)(ParameterEdits& edits);  // kStay, or kToMainMenu
};
std::span<const ParameterEditor> parameter_editors();

int edit_loop_search(ParameterEdits& edits);  // in no chip's menu

int ConfigHBAParameters(SDMDevice& port);  // all that its chip's menu offers
int commit_and_leave(SDMDevice& port, const UserParameters& pending);

}  // namespace menus
