// The iSNS server at a port's `isns_server` knows all targets. The port asks it while `isns` is on, which the
// first option byte of its configuration decides. What servers do to the attributes of a target stands in the
// `isns` of its record: "unset" has no alias and no portal group tag, "cut" ends within the last one,
// "padded" goes on for some bytes, "nameless" lacks the name.
#pragma once
#include "sim/machine/iscsi/network.h"

namespace sim::iscsi {

IsnsServerRecord isns_server(Port& port);
u32 set_isns_server(Port& port, Exchange& exchange);

u32 tell_isns_targets(Port& port, Exchange& exchange);
// Each read takes the answer about one target; after the empty one they begin anew.
u32 tell_isns_answer(Port& port, Exchange& exchange);

}  // namespace sim::iscsi
