// What the pages about bindings, selective LUNs, boot devices and driver settings have in common.
#pragma once
#include "fc/persist/binding/list.h"
#include "fc/persist/refusals.h"
#include "menus/frame/notices.h"
#include "menus/frame/prompts.h"
#include "menus/pickers/ports.h"
#include "menus/pickers/target_rows.h"

namespace menus {

int say_and_wait(const std::string& text, int code);  // for Enter; returns the code

// True, and the user has been told, when the host's driver takes no bindings and LUN selections.
bool driver_refuses_changes();

// The targets with what the list says of each. kNoTargets when the port has none.
Picked<SDMTarget*> pick_with_bindings(SDMDevice& port, const BindingList& list, const std::string& title,
                                      const std::vector<MenuItem>& last_rows);

constexpr char kBindsByPortId[] =
    "Configuration not permitted. Current binding option\ndoes not support Selective LUN operation!\n";
std::string lun_label(const SDMTarget& target, const SDMLun& lun);

}  // namespace menus
