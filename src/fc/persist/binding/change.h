// Binding targets to ids and taking bindings away: `-p`. Callers have asked refuse_failover_driver(), except
// where it says so. A save keeps the bindings of discovered targets only.
#pragma once
#include "fc/persist/binding/list.h"
#include "fc/persist/change.h"

// Stores the list as the port's bindings; their LUN selections stay. 0, the status of a list that is refused,
// kPersistentDataReadFailed, or -1 when the log says why.
int saveTargetPersistentData(const SDMDevice& port, const BindingList& list);

// The same with a word to the user: after additions, and after removals.
int saveTargetData(const SDMDevice& port, const BindingList& list);
int UnbindTargetByNodeName(const SDMDevice& port, const BindingList& list);

// The commands.
int bind_targets(const SDMDevice& port, const TargetItems& requests);
int unbind_targets(const SDMDevice& port, const TargetItems& targets);  // those that are still bound
int AutoConfigureTargetPersistentBinding(const SDMDevice& port);        // these two refuse a failover driver
int AutoConfigureTargetPersistentBindingAllHBAs();
int UnbindSingleTarget(const SDMDevice& port, const base::Wwn& node_name);

// LUN selections go with the bindings. A driver that is to bind by port id has no way to select LUNs, and so
// is left with those that it uses now.
enum class LunsAfterwards { kNone, kAsTheyAre };
int UnbindAllTargetsSpecificHBA(const SDMDevice& port);
int UnbindAllTargetsAllHBAs(LunsAfterwards luns = LunsAfterwards::kNone);

// What is told when a removal has been stored, or has not.
Told removal_outcome(const SDMDevice& port, bool stored);
