// Binding targets to ids and taking bindings away: `-p`. Callers have asked refuse_failover_driver().
#pragma once
#include "fc/persist/binding/list.h"
#include "fc/persist/refusals.h"

// Stores the list as the port's bindings; their LUN selections stay. 0, the status of a list that is refused,
// kPersistentDataReadFailed, or -1 when the log says why.
int saveTargetPersistentData(const SDMDevice& port, const BindingList& list);

// The same with a word to the user: after additions, and after removals.
int saveTargetData(const SDMDevice& port, const BindingList& list);
int UnbindTargetByNodeName(const SDMDevice& port, const BindingList& list);

// The commands.
int bind_targets(const SDMDevice& port, const TargetItems& requests);
int unbind_targets(const SDMDevice& port, const TargetItems& targets);  // those that are still bound
int AutoConfigureTargetPersistentBinding(const SDMDevice& port);
int AutoConfigureTargetPersistentBindingAllHBAs();
int UnbindSingleTarget(const SDMDevice& port, const base::Wwn& node_name);

int UnbindAllTargetsSpecificHBA(const SDMDevice& port);
int UnbindAllTargetsAllHBAs();
int UnbindAllTargetsAbsentHBA(const base::Wwn& name);

// The same for all adapters that share the port's driver. LUN selections go with the bindings; but a driver
// that is to bind by port id has no way to select LUNs, and so can be left with those of the targets that
// were bound.
enum class LunsAfterwards { kNone, kAsTheyAre };
Tally unbind_driver(const SDMDevice& port, LunsAfterwards luns);

// What is told when a removal has been stored, or has not.
Told removal_outcome(const SDMDevice& port, bool stored);
